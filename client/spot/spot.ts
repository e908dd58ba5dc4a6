// The spot: the one point of the ground that somebody picked. It lives in one of three forms, a card beside
// the pointer, the desktop's drawer, or the phone's sheet, low or full, and its square of the forecast stays
// outlined for as long.
import './spot.css';
import { copyText } from '../core/clipboard.ts';
import { h } from '../core/dom.ts';
import { t } from '../core/language/i18n.ts';
import { onChange as onUnits } from '../core/language/units.ts';
import type { WorldCorners } from '../geo/rectangles.ts';
import type { GroundHit } from '../ground/ground-questions.ts';
import { slopeAspectAt } from '../ground/slope-readout.ts';
import { NO_MEASURE_TOOL } from '../map/ports/measure.ts';
import { NO_REPORTS } from '../map/ports/reports.ts';
import type { SkiAreaPick } from '../map/ports/ski-areas.ts';
import type { Spot } from '../map/ports/spot.ts';
import { NO_TOUR_EDITOR } from '../map/ports/tour-editor.ts';
import type { PositionFix } from '../map/position-fix.ts';
import { fallbackPlaces } from '../places/fallback-places.ts';
import { createCellReader } from './cell-reader.ts';
import type { SpotHost } from './host.ts';
import { markup } from './markup.ts';
import { createSquareMarker, type SquareMarker } from './model-square.ts';
import { createSpotChanges } from './spot-change.ts';
import { createSpotFacts } from './spot-facts.ts';
import { aimBeside, cardPlace, type FreeStrip, isCovered } from './spot-places.ts';
import { valueAt } from './spot-reading.ts';
import { coordsButton, lineCell, lineRow, spotActions, spotLines } from './spot-words.ts';

type SkiArea = SkiAreaPick['area'];
type PagePoint = Pick<MouseEvent, 'clientX' | 'clientY'>;

export interface SpotParts {
  /** Where the device was last; null when it has not told. */
  lastFix(): PositionFix | null;
  /** Into the sheet; nothing happens for the same point. */
  showWeather(hit: GroundHit): void;
  clearWeather(): void;
  /** What lines have read along their way. */
  forgetLines(): void;
}

export interface OpenSpot extends Spot, SquareMarker {
  openReadout(at: PagePoint, hit: GroundHit, resort?: SkiArea | null): void;
  /** The floating card, or the sheet in any form. */
  readonly isCardOpen: boolean;
}

/** Metres around the spot on which the outline's ring is drawn. */
const RING_M = 3;
/** A coarser fix may be kilometres off. */
const WORST_FIX_M = 200;
const NEAR_FIX_M = 25;
const GPS_ACCURACY_M = 8;
/** CSS pixels that a point in view keeps from an edge, from the top, and from a panel. */
const FROM_EDGE = 20;
const FROM_TOP = 10;
const FROM_PANEL = 30;

/** A button that is being pressed must not be put anew under the pointer. */
function fill(host: HTMLElement, ...children: readonly (Node | string)[]): void {
  const box = h('div', '', ...children);
  if (box.innerHTML !== host.innerHTML) host.replaceChildren(...box.childNodes);
}

export function createSpot(host: SpotHost, parts: SpotParts): OpenSpot {
  const { $, S, env, map, mqPhone, neighbours, overlays, runtime } = host;
  const square = createSquareMarker(host);
  const card = $('readout');
  const sheet = $('sheetSpot');

  let pinned: GroundHit | null = null;
  let pinnedResort: SkiArea | null = null;
  let readoutAt: readonly [x: number, y: number] | null = null;
  /** The outline on the ground is the spot's. */
  let spotMark = false;

  const spotChanges = createSpotChanges(host, createCellReader(host), () => refreshReadout());
  const spotFacts = createSpotFacts({
    places: () => S.places ?? fallbackPlaces(),
    stationRow: () =>
      S.rows.slice(0, S.dateIdx + 1).findLast(({ stations }) => Boolean(stations)) ?? null,
    loadStations: host.loadStations,
    clock: runtime,
    onReady: () => refreshReadout(),
  });

  const isCardOpen = () => card.classList.contains('open');
  const spotOpen = () => sheet.classList.contains('open');
  const isPeek = () => sheet.classList.contains('peek');

  // Contents.

  function contents(hit: GroundHit) {
    const reading = valueAt(S, hit);
    const [lon, lat] = S.frame?.toGeo(hit.x, hit.z) ?? [Number.NaN, Number.NaN];
    return {
      coords: coordsButton(lon, lat),
      lines: spotLines({
        row: env.row(),
        base: env.prevRowOf(S.dateIdx, S.since),
        layer: S.layer,
        reading,
        change: spotChanges.spotChange(hit, reading),
        height: hit.h,
        slope: S.ts && slopeAspectAt(S.ts, hit.x, hit.z),
      }),
      near: spotFacts.html(lon, lat, hit.h),
      avalanche: markup(neighbours.avalanche.avySpotAll(hit)),
    };
  }

  const canMeasure = () => neighbours.measure !== NO_MEASURE_TOOL;

  function fillCard(hit: GroundHit): void {
    const { coords, lines, near, avalanche } = contents(hit);
    const close = h('button', 'round', h('i', 'i i-close'));
    close.type = 'button';
    close.ariaLabel = t('close');
    close.dataset.spot = 'close';
    fill(
      card,
      h('header', 'card-head', coords, close),
      ...lines.map(lineRow),
      avalanche,
      h('div', 'nums', ...near),
      h('div', 'actions', ...spotActions(canMeasure())),
    );
  }

  function renderSpot(): void {
    if (!pinned) return;
    const { coords, lines, near, avalanche } = contents(pinned);
    const grid = h('div', 'nums', ...lines.map(lineCell), ...near);
    fill($('spotBody'), grid, avalanche);
    fill($('spotTtl'), coords);
    fill($('spotAct'), ...spotActions(canMeasure()));
    $('spotResort').hidden = !pinnedResort;
    $('spotResort').textContent = pinnedResort?.name ?? '';
    const isThere = {
      spotReport: neighbours.reportsCtl !== NO_REPORTS,
      spotTour: neighbours.tourEd !== NO_TOUR_EDITOR,
      spotMeasure: canMeasure(),
    };
    for (const [id, is] of Object.entries(isThere)) $(id as keyof typeof isThere).hidden = !is;
    $('spotActions').hidden = !Object.values(isThere).some(Boolean);
    showSpotWeather();
  }

  /** Half a megabyte, so only where it is seen. */
  function showSpotWeather(): void {
    if (pinned && spotOpen() && !(mqPhone.matches && isPeek())) parts.showWeather(pinned);
  }

  function refreshReadout(): void {
    if (!pinned) return;
    if (isCardOpen()) {
      fillCard(pinned);
      floatReadout();
    }
    if (spotOpen()) renderSpot();
  }

  // Placing.

  const topPx = () => $('top').getBoundingClientRect().bottom;

  function floatReadout(): void {
    const { innerWidth: w, innerHeight: height } = window;
    const box = $('layerMenu').getBoundingClientRect();
    const { x, y } = cardPlace(
      readoutAt ?? [w / 2, height / 2],
      { w: card.offsetWidth, h: card.offsetHeight },
      {
        window: { w, h: height },
        topPx: topPx(),
        barPx: $('bar').getBoundingClientRect().top,
        layers: box.height ? box : null,
      },
    );
    Object.assign(card.style, { left: `${x}px`, top: `${y}px` });
  }

  /** The sheet may still be sliding in, so its place comes from its styles. */
  function freeStrip(form: 'peek' | 'panel'): FreeStrip {
    const { innerWidth: w, innerHeight: height } = window;
    const bottom = Number.parseFloat(getComputedStyle(sheet).bottom);
    const peekTop = height - (Number.isFinite(bottom) ? bottom : 10) - sheet.offsetHeight;
    return {
      left: form === 'panel' ? sheet.offsetWidth + FROM_PANEL : FROM_EDGE,
      top: topPx() + FROM_TOP,
      right: w - FROM_EDGE,
      bottom: form === 'peek' ? peekTop - FROM_PANEL : height - FROM_EDGE,
    };
  }

  function flyBeside({ x, z, h: height }: GroundHit, strip: FreeStrip): void {
    if (!S.frame) return;
    const dist = map.viewDistance();
    const phi = map.polarAngle(dist);
    const window = { w: innerWidth, h: innerHeight };
    const fov = (map.cameraFov() * Math.PI) / 180;
    const { right, ahead } = aimBeside(strip, { window, dist, phi, fov });
    const az = (map.cameraPose().az * Math.PI) / 180;
    const east = right * Math.cos(az) + ahead * Math.sin(az);
    const south = right * Math.sin(az) - ahead * Math.cos(az);
    const y = Number.isFinite(height) ? height : undefined;
    map.flyTo(...S.frame.toGeo(x + east, z + south), { dist, phi, y });
  }

  /** A point in view stays where the user put it. */
  function revealSpot(form: 'peek' | 'panel'): void {
    const hit = pinned;
    runtime.nextFrame(() => {
      if (!hit || pinned !== hit || !spotOpen() || !S.ts || !S.frame) return;
      const height = Number.isFinite(hit.h) ? hit.h : 0;
      const at = map.projectPoint(hit.x, height * S.exag, hit.z);
      const [x, y] = [((at.x + 1) / 2) * innerWidth, ((1 - at.y) / 2) * innerHeight];
      const strip = freeStrip(form);
      if (at.z > 1 || isCovered(x, y, strip)) flyBeside(hit, strip);
    });
  }

  // The life of the spot.

  function hideCard(): void {
    if (!isCardOpen()) return;
    card.classList.remove('open');
    overlays.closed('readout');
  }

  function openReadout({ clientX, clientY }: PagePoint, hit: GroundHit, resort?: SkiArea | null) {
    pinned = hit;
    pinnedResort = resort ?? null;
    readoutAt = [clientX, clientY];
    neighbours.mapOv.closeCard();
    neighbours.avalanche.ensureAvalancheForSpot(hit);
    if (!square.reportingMap()) {
      const found: WorldCorners | null = square.squareAt(hit.x, hit.z)?.rect ?? null;
      square.setHighlight(found, found && { x: hit.x, z: hit.z, r: RING_M });
      spotMark = found !== null;
    }
    if (mqPhone.matches) presentSpot('peek');
    else if (spotOpen()) presentSpot('panel');
    else {
      fillCard(hit);
      if (!isCardOpen()) {
        card.classList.add('open');
        overlays.opened('readout');
      }
      floatReadout();
    }
  }

  function presentSpot(form: 'peek' | 'panel'): void {
    if (!pinned) return;
    const hasSheet = spotOpen();
    sheet.classList.toggle('peek', form === 'peek');
    syncSpotUp();
    if (hasSheet) host.syncScrim();
    else host.openSheet('sheetSpot');
    // After the sheet is noted as open, so that the history keeps its entry.
    hideCard();
    readoutAt = null;
    renderSpot();
    if (form === 'peek' || !mqPhone.matches) revealSpot(form);
  }

  function syncSpotUp(): void {
    const isBig = !isPeek();
    $('spotUp').ariaExpanded = String(isBig);
    $('spotUp').ariaLabel = t(isBig ? 'lower spot details' : 'show all spot details');
  }

  function setSpotBig(big: boolean): void {
    if (!mqPhone.matches || !spotOpen()) return;
    sheet.classList.toggle('peek', !big);
    syncSpotUp();
    host.syncScrim();
    if (big) showSpotWeather();
    else revealSpot('peek');
  }

  function clearSpot(): void {
    pinned = null;
    pinnedResort = null;
    readoutAt = null;
    $('spotResort').hidden = true;
    parts.clearWeather();
    if (spotMark && !square.reportingMap()) square.setHighlight(null, null);
    spotMark = false;
  }

  function closeReadout(): void {
    hideCard();
    if (spotOpen()) host.closeSheet('sheetSpot');
    clearSpot();
  }

  // What its buttons do.

  async function copyCoords(text: string): Promise<void> {
    const isCopied = await copyText(text);
    env.toast(isCopied ? t('copied {text}', { text }) : t('Copy failed'));
  }

  /** At the device's own place where that is the spot's, as well as the device can tell. */
  function reportAt({ x, z }: GroundHit): void {
    const { frame } = S;
    closeReadout();
    if (!frame) return;
    const fix = parts.lastFix();
    if (fix && !(fix.acc > WORST_FIX_M)) {
      const [fixX, fixZ] = frame.toWorld(fix.lon, fix.lat);
      if (Math.hypot(fixX - x, fixZ - z) <= Math.max(fix.acc || 0, NEAR_FIX_M)) {
        const own = { ...fix, acc: fix.acc || GPS_ACCURACY_M, source: 'gps' } as const;
        openReport(own, { x: fixX, z: fixZ });
        return;
      }
    }
    const [lon, lat] = frame.toGeo(x, z);
    const unknown = { acc: null, alt: null, altAcc: null, heading: null, speed: null, fixAt: null };
    openReport({ lon, lat, ...unknown, source: 'map' }, { x, z });
  }

  function openReport(...report: Parameters<typeof neighbours.reportsCtl.open>): void {
    if (!neighbours.reportsCtl.open(...report)) env.toast(t('the map has no square here yet'));
  }

  function drawTour({ x, z }: GroundHit): void {
    const { tourView } = neighbours;
    if (tourView.tv.link) tourView.editTour();
    else if (S.frame) void neighbours.tourEd.startTourAt(...S.frame.toGeo(x, z));
  }

  function openNear(near: string | undefined): void {
    const { peak, station } = spotFacts.last;
    if (near === 'peak' && peak) {
      neighbours.placeNav.push(peak);
      void neighbours.places.showPlace(peak);
    } else if (near === 'station' && station) {
      neighbours.stations.openStation({ s: station, i: -1 });
    }
  }

  function act(event: MouseEvent): void {
    const button = (event.target as Element).closest('button');
    if (!button || !pinned) return;
    const { spot, near } = button.dataset;
    if (button.matches('.coords')) void copyCoords((button.textContent ?? '').trim());
    else if (near) openNear(near);
    else if (spot === 'close') closeReadout();
    else if (spot === 'open') presentSpot('panel');
    else if (spot === 'measure' || button.id === 'spotMeasure') neighbours.measure.start(pinned);
    else if (button.id === 'spotReport') reportAt(pinned);
    else if (button.id === 'spotTour') drawTour(pinned);
    else if (button.id === 'spotResort' && pinnedResort) {
      neighbours.skiAreas.openSkiAreaSummary(pinnedResort.slug);
    } else return;
    event.stopPropagation();
  }

  card.addEventListener('click', act);
  sheet.addEventListener('click', act);
  onUnits(refreshReadout);

  return {
    ...square,
    get pinned() {
      return pinned;
    },
    get isCardOpen() {
      return isCardOpen();
    },
    spotOpen,
    openReadout,
    presentSpot,
    setSpotBig,
    floatReadout,
    refreshReadout,
    forgetAnswers() {
      spotChanges.forget();
      parts.forgetLines();
    },
    closeReadout,
    clearSpot,
  };
}
