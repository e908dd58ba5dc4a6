// What lies under the mouse or pen: a bubble tells it, what would take a click lights up, and the legend marks
// the value. At most one look a frame, with one ray. A resting pointer is told of another day and another place, too.

import { afterQuiet } from '../../core/after-quiet.ts';
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { isChange } from '../../core/map-layers.ts';
import type { GroundHit } from '../../ground/ground-questions.ts';
import { type LegendScale, legendTick } from '../../look/legend.ts';
import type { LabelItem } from '../../map/ports/labels.ts';
import type { StationMark } from '../../map/ports/stations.ts';
import type { SpotHost } from '../host.ts';
import { markup } from '../markup.ts';
import type { OpenSpot } from '../spot.ts';
import { createSpotChanges } from '../spot-change.ts';
import { createSpotGround, drawnGround } from '../spot-ground.ts';
import { type SpotReading, valueAt } from '../spot-reading.ts';
import { createSpotSnow } from '../spot-snow.ts';
import { createBubble } from './bubble.ts';
import type { PagePoint } from './double-tap.ts';
import {
  coverBarTop,
  elevationPart,
  lacksForecast,
  type Part,
  snowPart,
  stationWords,
  terrainHover,
} from './hover-words.ts';

/** CSS pixels around a name. */
const LABEL_REACH = 5;
/** So long after their last move, map and pointer lie still. */
const STILL_MS = 150;

interface Target {
  /** Empty where the map says it already. */
  readonly content: readonly (Node | string)[];
  readonly click: boolean;
}

export interface HoverParts {
  /** While a value is told, the depth colours keep their scale. */
  holdDepthScale(on: boolean): void;
  /** Null beside the dot of the user's position. */
  groundOfDot(at: PagePoint): GroundHit | null;
}

const joined = (parts: readonly Part[]): (Node | string)[] =>
  parts.flatMap((part, i) => (i ? [' · ', ...part] : part));

function passWords({ place, pass }: LabelItem): readonly (Node | string)[] {
  if (!place || !pass) return [];
  const note = pass.note ? ` (${pass.note})` : '';
  return [h('b', '', place.name), ` · ${pass.text}${note}`];
}

export function installHover(
  host: SpotHost,
  spot: Pick<OpenSpot, 'reportingMap'>,
  { holdDepthScale, groundOfDot }: HoverParts,
): {
  /** What lies there may say something else now. */
  lookAgain(): void;
  /** Tells what the tour on the map is like there, until the next press. False where it isn't. */
  tellTour(at: PagePoint): boolean;
  /** The snow that was read, of which there is another now. */
  forget(): void;
} {
  const { $, S, env, map, neighbours, runtime } = host;
  const bubble = createBubble($('bubble'));
  const finestAt = createSpotGround(host, lookAgain);
  const finestSnow = createSpotSnow(host, lookAgain);
  const finestChange = createSpotChanges(host, lookAgain);
  /** Over the map, until it leaves or presses. */
  let pointer: PagePoint | null = null;
  let cancelFrame: (() => void) | undefined;
  let isTelling = false;
  /** Each move of a drag asks for it. */
  let isClear = true;
  /** The tour that was told of last. */
  let toldTour: symbol | null = null;
  let isMapMoving = false;
  let isResting = false;
  let seenDay = S.dateGen;

  function setHovering(on: boolean): void {
    if (on === isTelling) return;
    isTelling = on;
    holdDepthScale(on);
  }

  function tickLegend(main: number | null, terrain: number | null): void {
    const legend = $('legend');
    legendTick(legend, S.legend, S.layer === 'off' ? null : main);
    const bar = legend.querySelector<HTMLElement>('.lg-terrain');
    if (!bar) return;
    const vmax = coverBarTop(S.terrain);
    const scale: LegendScale | null = vmax ? { vmin: 0, vmax } : null;
    legendTick(bar, scale, terrain);
  }

  function clearHovers(): void {
    env.labels.setHover(null);
    neighbours.mapOv.clearHover();
    neighbours.skiAreas.hoverClear();
  }

  function say(at: PagePoint, ...what: [Part, ('' | 'says' | 'te-info')?]): void {
    bubble.show([at.clientX, at.clientY], ...what);
  }

  function saysNothing(): void {
    bubble.hide();
    tickLegend(null, null);
  }

  /** It covers the signs under it. */
  const isOnName = (x: number, y: number) => env.labels.hitTest(x, y, 0) !== null;

  /** Against what the last frame drew, so without a ray. */
  function hoverTarget(x: number, y: number): Target | null {
    const { mapOv, places } = neighbours;
    if (spot.reportingMap()) return null;
    const glyph = isOnName(x, y) ? null : mapOv.hoverHut(x, y);
    if (glyph) {
      env.labels.setHover(null);
      mapOv.clearLine();
      return { content: glyph, click: true };
    }
    const label = env.labels.hitTest(x, y, LABEL_REACH);
    env.labels.setHover(label);
    if (label) {
      mapOv.clearHover();
      const isSkiArea = label.kind === 'ski' && Boolean(label.place?.sid);
      const click = isSkiArea || places.labelPlaceAt(x, y, false) !== null;
      return { content: label.kind === 'ski' ? passWords(label) : [], click };
    }
    const line = mapOv.hoverLine(x, y);
    return line && { content: line, click: true };
  }

  /** True when a tour's line lies there; so below for a region of the danger map. */
  function tellTour(at: PagePoint): boolean {
    const { tourEd } = neighbours;
    const info = tourEd.hoverInfo(at.clientX, at.clientY);
    if (!info) return false;
    toldTour = tourEd.lineKey;
    isClear = false;
    clearHovers();
    map.setMapCursor('');
    setHovering(true);
    say(at, info, 'te-info');
    tickLegend(null, null);
    return true;
  }

  function tellDanger(at: PagePoint): boolean {
    const { avalanche } = neighbours;
    const region = avalanche.avyOvAt(at.clientX, at.clientY);
    if (!region) return false;
    clearHovers();
    setHovering(true);
    say(at, [markup(avalanche.avyRegionHTML(region, false))], 'says');
    tickLegend(null, null);
    return true;
  }

  function tellStation(at: PagePoint, { s }: StationMark): void {
    setHovering(false);
    say(at, stationWords(s));
    tickLegend(null, null);
  }

  // A resting pointer is told what the spot's card tells. That may have to be loaded: on a slow network only for the
  // danger, which coarse ground would make too small.
  const mayRead = () => isResting && !env.QUALITY.slowNet;
  const groundAt = (hit: GroundHit) => (mayRead() ? finestAt(hit) : drawnGround(S.ts, hit));
  const dangerAt = (hit: GroundHit) =>
    neighbours.avalanche.avalancheHover(hit, isResting ? finestAt(hit).read : null);

  function snowAt(hit: GroundHit): SpotReading | null {
    const drawn = valueAt(S, hit);
    const finest = drawn && mayRead() ? finestSnow.at(hit) : null;
    if (!finest || typeof finest === 'string') return drawn;
    if (!isChange(S.layer)) return finest;
    const change = finestChange.spotChange(finest);
    return typeof change === 'string' ? drawn : { ...finest, change: change.metres };
  }

  function tellGround(at: PagePoint, target: Target | null): void {
    const { skiAreas } = neighbours;
    const hit = target ? null : (groundOfDot(at) ?? map.pickAimed());
    if (hit) {
      skiAreas.hoverAt(hit.x, hit.z);
      if (skiAreas.hovering) map.setMapCursor('pointer');
    } else skiAreas.hoverClear();

    const parts: Part[] = target?.content.length ? [target.content] : [];
    let value: number | null = null;
    const terrain = hit && terrainHover(S, { groundAt, dangerAt }, hit);
    let isCoarse = terrain?.isCoarse ?? false;
    if (hit && S.layer !== 'off') {
      const snow = snowPart(S, snowAt(hit));
      value = snow.value;
      if (snow.part) parts.push(snow.part);
      else if (lacksForecast(S, hit)) parts.push([t('no forecast here')]);
    } else if (hit && !terrain?.card) {
      const ground = groundAt(hit);
      parts.push(elevationPart(ground.heightM));
      isCoarse ||= ground.isCoarse;
    }
    if (terrain?.part) parts.push(terrain.part);
    if (isCoarse) parts.push([t('coarse terrain')]);

    const card = terrain?.card;
    setHovering(parts.length > 0 || Boolean(card));
    if (card) {
      const top = parts.length ? [h('div', 'avc-top', ...joined(parts))] : [];
      say(at, [...top, markup(card)], 'says');
    } else if (parts.length) say(at, joined(parts));
    else {
      saysNothing();
      return;
    }
    tickLegend(value, terrain?.bar ?? null);
  }

  function look(): void {
    cancelFrame = undefined;
    const at = pointer;
    if (!at || !S.ts || isMapMoving || map.isDragging()) return;
    isClear = false;
    seenDay = S.dateGen;
    const { clientX: x, clientY: y } = at;
    map.aimRay(x, y);
    if (tellTour(at)) return;
    const mark = isOnName(x, y) ? null : neighbours.stations.pickStation(x, y, false);
    if (mark) clearHovers();
    const target = mark ? null : hoverTarget(x, y);
    const isClickable = mark || target?.click || neighbours.mapOv.hoverHit(x, y);
    map.setMapCursor(isClickable ? 'pointer' : '');
    if (mark) tellStation(at, mark);
    else if (target || !tellDanger(at)) tellGround(at, target);
  }

  function lookAgain(): void {
    if (pointer) cancelFrame ??= runtime.nextFrame(look);
  }

  function clear(): void {
    if (isClear) return;
    isClear = true;
    neighbours.tourEd.hoverClear();
    clearHovers();
    setHovering(false);
    saysNothing();
  }

  function rest(): void {
    pointer = null;
    cancelFrame?.();
    cancelFrame = undefined;
    clear();
  }

  map.onMapEvent('pointermove', (event) => {
    if (event.pointerType === 'touch' || !S.ts) return;
    if (map.isDragging() || event.buttons) {
      rest();
      return;
    }
    pointer = event;
    isResting = false;
    lookAgain();
    lookOnceResting();
  });
  map.onMapEvent('pointerleave', ({ pointerType }) => {
    if (pointerType !== 'touch') rest(); // a finger leaves as soon as it has tapped
  });
  // The camera keeps some presses from the map.
  window.addEventListener('pointerdown', rest, true);

  const lookOnceResting = afterQuiet(runtime, STILL_MS, () => {
    isResting = true;
    lookAgain();
  });
  const lookOnceStill = afterQuiet(runtime, STILL_MS, () => {
    isMapMoving = false;
    lookAgain();
  });
  map.view.onFrame(({ moved }) => {
    if (!pointer) {
      // What a tap has told of a tour goes with it.
      if (neighbours.tourEd.lineKey !== toldTour) clear();
      return;
    }
    if (moved) {
      isMapMoving = true;
      clear();
      lookOnceStill();
    } else if (S.dateGen !== seenDay) lookAgain();
  });
  return {
    lookAgain,
    tellTour,
    forget() {
      finestSnow.forget();
      finestChange.forget();
    },
  };
}
