// The room of the tour editor that draws the tour on the ground.
import type { LonLat } from '../../geo/lon-lat.ts';
import { Draped, type DrapedOptions } from '../../ground/draped/draped.ts';
import type { DrapedMark, DrapedPoly } from '../../ground/draped-line.ts';
import { lineBlocked } from '../../ground/readouts/line-of-sight.ts';
import type { RouteProfile } from '../../route/bends/route-profile.ts';
import { isRide } from '../../route/document/modes.ts';
import { path } from '../../route/document/path.ts';
import { legs, nodeById, strokes } from '../../route/document/read.ts';
import type { TourDocument, TourLeg } from '../../route/document/types.ts';
import { lineOf, lonsAndLats } from '../../route/line/polyline.ts';
import { MODE_COLORS } from '../../route/profile/colours.ts';
import { offsetOverlappingPolys } from '../../tour/parts/side-by-side.ts';
import { switchbacks } from '../../tour/switchbacks.ts';
import { BRUSH_HEX } from '../brush/paint-material.ts';
import { SWITCH_DEG, switchRuns } from '../legs/switch-runs.ts';
import type { EditorContext, RouteOnMap } from '../rooms.ts';
import { isLookedAt } from '../state.ts';
import { createDrawnGround } from './drawn-ground.ts';
import { EASE_MS, easeLine, type HeldLine, holdLine, holdProfile } from './held-line.ts';
import { colourOf, dashOf, dirOf, hex, type LegPoly, litLine, pointsOf } from './leg-look.ts';
import { createPlaneOutline } from './plane-box.ts';

const START = 0x34d399;
const END = 0xef4444;
const WHITE = 0xffffff;
/** Above the ground, in metres: over the lifts and runs that legs follow. */
const LIFT_M = 7;
/** A skin track is drawn with its turns where they go on for so long. */
const LEAST_TURNS_M = 80;
const SWITCH_HALF_M = 15;
const PULSE_MS = 650;
const SIGHT_SAMPLES = 40;

interface LayerLook extends DrapedOptions {
  readonly order: readonly [outline: number, core: number, dots: number];
  readonly liftM?: number;
  readonly alpha?: number;
}

const LOOKS = {
  glow: { color: 0xfef08a, width: 16, outlineAlpha: 0, order: [8.5, 8.5, 8.5], alpha: 0.26 },
  road: {
    color: WHITE,
    width: 12.5,
    outlineAlpha: 0,
    order: [8.4, 8.6, 8.6],
    liftM: 6.8,
    alpha: 0.9,
  },
  line: { width: 6.5, dots: [START, END], dotSize: 13, order: [9, 10, 11] },
  forks: { width: 1, dots: [BRUSH_HEX.B, BRUSH_HEX.C], dotSize: 15, order: [9, 10, 12] },
} as const satisfies Record<string, LayerLook>;

const isReduced = () =>
  typeof matchMedia === 'function' && matchMedia('(prefers-reduced-motion: reduce)').matches;

export function createRouteOnMap({ host, rooms, state, terrain }: EditorContext): RouteOnMap {
  const clock = host.runtime;
  const ground = createDrawnGround(host);
  const { heightAt } = ground;

  function makeLayer({ order, liftM = LIFT_M, alpha = 1, ...look }: LayerLook): Draped {
    const layer = new Draped(host.scene, { ...look, fog: { ts: host.ts, near: 1, far: 1.12 } });
    const [outline, core, dots] = order;
    layer.outline.renderOrder = outline;
    layer.core.renderOrder = core;
    layer.tunCore.renderOrder = core;
    layer.dots.renderOrder = dots;
    layer.shared.liftBase.value = liftM;
    layer.setAlpha(alpha);
    return layer;
  }
  const layers = {
    glow: makeLayer(LOOKS.glow),
    road: makeLayer(LOOKS.road),
    line: makeLayer(LOOKS.line),
    forks: makeLayer(LOOKS.forks),
  };
  const all = Object.values(layers);
  const plane = createPlaneOutline(host, heightAt);
  /** The tour that the camera was last squared to. */
  let squared: string | null = null;

  function show(layer: Draped, polys: readonly DrapedPoly[], marks: readonly DrapedMark[] = []) {
    if (!polys.length && !marks.length) {
      layer.clear();
      return;
    }
    layer.setData(polys, marks);
    const frame = host.frame();
    if (frame) layer.place(frame, heightAt);
  }

  const isByPart = () => isLookedAt(state);
  const colour = (leg: TourLeg) => colourOf(leg, rooms.legs.isDown(leg), isByPart());
  const lookOf = (leg: TourLeg) => ({ color: colour(leg), dash: dashOf(leg, true) });

  /** Turns that were walked over the ground once. */
  const turns = new WeakMap<object, readonly LegPoly[]>();

  function turnsOf(leg: TourLeg): readonly LegPoly[] {
    if (leg.properties.mode !== 'skin' || leg.properties.ref?.kind === 'road') return [];
    const sampled = rooms.legs.sample(leg);
    const known = turns.get(sampled);
    if (known) return known;
    const { lon, lat, s } = sampled;
    const walked = switchRuns(sampled)
      .filter(({ a, b, sw }) => sw && s[b] - s[a] >= LEAST_TURNS_M)
      .map(({ a, b }) => {
        const straight = lineOf({ lon: lon.slice(a, b + 1), lat: lat.slice(a, b + 1) });
        const wish = { ideal: SWITCH_DEG, halfWidth: SWITCH_HALF_M, step: 4 };
        const track = switchbacks(straight, terrain.heightAt, wish);
        return {
          ...lonsAndLats(track),
          color: hex(MODE_COLORS.switchbacks),
        };
      });
    turns.set(sampled, walked);
    return walked;
  }

  function polysOf(leg: TourLeg, isOnWay: boolean): LegPoly[] {
    const width = (isOnWay ? 1 : 0.6) * (leg.id === state.sel ? 1.5 : 1);
    const zigzags = isOnWay ? turnsOf(leg) : [];
    return [
      {
        ...pointsOf(leg),
        color: colour(leg),
        wmul: width,
        dir: isOnWay ? dirOf(leg) : undefined,
        dash: zigzags.length ? 0 : dashOf(leg, isOnWay),
      },
      ...zigzags.map((track) => ({ ...track, wmul: 0.4 * width })),
    ];
  }

  function markAt(id: string | null | undefined, kind: 0 | 1): DrapedMark[] {
    const node = nodeById(state.doc, id);
    if (!node) return [];
    const [lon, lat] = node.geometry.coordinates;
    return [{ lon, lat, kind }];
  }

  function ends(way: readonly TourLeg[]): DrapedMark[] {
    const route = moving ? null : bent;
    if (route) {
      const { n, lon, lat } = route;
      return [
        { lon: lon[0], lat: lat[0], kind: 0 },
        { lon: lon[n - 1], lat: lat[n - 1], kind: 1 },
      ];
    }
    const from = way[0]?.properties.from;
    const to = way.at(-1)?.properties.to;
    const begun = state.start
      ? [{ lon: state.start[0], lat: state.start[1], kind: 0 as const }]
      : [];
    return [...markAt(from, 0), ...(to === from ? [] : markAt(to, 1)), ...begun];
  }

  /** What a reading has just put on roads and stops; grows and shrinks once. */
  let pulsed: { readonly legs: ReadonlySet<string>; readonly startMs: number } | null = null;

  const swellNow = () =>
    pulsed ? Math.sin(Math.PI * Math.min(1, (clock.ticksMs() - pulsed.startMs) / PULSE_MS)) : 0;

  function drawRoads(way: readonly TourLeg[]): void {
    const swell = swellNow();
    // A hand may take the route off them.
    const isShown = (state.active || state.viewing) && (moving !== null || bent === null);
    const onRoads = way.filter(({ properties }) => isShown && properties.ref?.kind === 'road');
    const polys = onRoads.map((leg) => ({
      ...pointsOf(leg),
      wmul: (pulsed?.legs.has(leg.id) ? 1 + 0.55 * swell : 1) * (leg.id === state.sel ? 1.35 : 1),
    }));
    show(layers.road, polys);
  }

  function drawForks(): void {
    const isShown = state.active || state.viewing;
    const marks = state.doc.velmora.variants.slice(1).flatMap(({ id, brush, from, to }) => {
      if (!isShown || !legs(state.doc, id).length) return [];
      return [...new Set([from, to])].flatMap((end) => markAt(end, brush === 'C' ? 1 : 0));
    });
    show(layers.forks, [], marks);
  }

  let held: HeldLine | null = null;
  let bent: RouteProfile | null = null;
  /** The parts of the held line on their way into the new one, and the tour that this is the line of. */
  let moving: readonly LegPoly[] | null = null;
  let into: TourDocument | null = null;
  let endMove: (() => void) | null = null;
  /** The lift or the road that the held line was bent to, under it. */
  let lit: LegPoly | null = null;

  function drop(): void {
    held = null;
    bent = null;
    moving = null;
    lit = null;
    endMove?.();
    endMove = null;
  }

  function draw(): void {
    const { doc, vid } = state;
    const isGone = held && (moving ? into !== doc : held.docId !== doc.velmora.id);
    if (isGone) drop();
    const way = path(doc, vid);
    const onWay = new Set(way);
    const drawn = legs(doc).filter(({ properties }) => !held || properties.variant !== held.vid);
    const polys: LegPoly[] = [
      ...(lit && !moving ? [lit] : []),
      ...(moving ?? held?.parts ?? []),
      ...drawn.flatMap((leg) => polysOf(leg, onWay.has(leg))),
    ];
    show(layers.line, isByPart() ? offsetOverlappingPolys(polys) : polys, ends(way));
    const glowing = isByPart() && !held ? way : [];
    show(
      layers.glow,
      glowing.map((leg) => ({
        ...pointsOf(leg),
        color: colour(leg),
        dash: isRide(leg.properties) ? 1 : 0,
      })),
    );
    drawRoads(way);
    drawForks();
    if (!isByPart() || squared !== doc.velmora.id) forgetPlane();
    rooms.hand.drawWaypoints();
    host.poke();
  }

  function forgetPlane(): void {
    if (!squared) return;
    squared = null;
    plane.clear();
  }

  function drawPaint(): void {
    const frame = host.frame();
    if (!frame) return;
    const all = state.active ? strokes(state.doc) : [];
    const painted = all.filter(({ path: line }) => line?.length > 1);
    rooms.brush.setTrails(
      painted.map((stroke) => ({
        key: stroke,
        pts: stroke.path.map(([lon, lat]) => frame.toWorld(lon, lat)),
        radius: stroke.radius,
        brush: stroke.brush ?? 'A',
      })),
    );
  }

  return {
    draw,
    prepare: turnsOf,
    drawPaint,
    colourOf: colour,

    square(ring) {
      if (!isByPart()) return;
      squared = state.doc.velmora.id;
      plane.show(ring);
      host.poke();
    },

    hold(vid, stroke) {
      if (held && !moving) return;
      drop();
      held = holdLine(state.doc, vid, lookOf, stroke);
      draw();
    },

    bend(route, target) {
      endMove?.();
      moving = null;
      lit = target ? litLine(target) : null;
      bent = route;
      held = holdProfile(state.doc, 'main', lookOf, route);
      draw();
    },

    get bent() {
      return moving ? null : bent;
    },

    unbend() {
      drop();
      draw();
    },

    settle(vid) {
      if (!held || moving || (vid && vid !== held.vid)) return;
      const move = isReduced() ? null : easeLine(held, state.doc, lookOf);
      if (!move) {
        drop();
        return;
      }
      const startMs = clock.ticksMs();
      into = state.doc;
      const step = () => {
        const share = Math.min(1, (clock.ticksMs() - startMs) / EASE_MS);
        if (share < 1) {
          moving = move(share);
          endMove = clock.nextFrame(step);
        } else drop();
        draw();
      };
      step();
    },

    pulse(onRoads, stops) {
      if (isReduced()) return;
      const own = { legs: onRoads, startMs: clock.ticksMs() };
      pulsed = own;
      const step = () => {
        if (pulsed !== own) return;
        if (clock.ticksMs() - own.startMs >= PULSE_MS) pulsed = null;
        else clock.nextFrame(step);
        drawRoads(path(state.doc, state.vid));
        rooms.hand.swellStops(stops.size ? swellNow() : 0);
        host.poke();
      };
      step();
    },

    toScreen(lon, lat) {
      const frame = host.frame();
      return frame && ground.toScreen(frame.toWorld(lon, lat));
    },

    isSeen([lon, lat]: LonLat) {
      const [frame, ts] = [host.frame(), host.ts()];
      if (!frame || !ts) return true;
      const [x, z] = frame.toWorld(lon, lat);
      const y = heightAt(x, z) * host.exag();
      if (!Number.isFinite(y)) return true;
      const { position } = host.camera;
      return !lineBlocked(position, x, y, z, host.exag(), ts, SIGHT_SAMPLES).blocked;
    },

    frame(w, h, pixelRatio, exag) {
      for (const layer of [...all, plane]) layer.frame(w, h, pixelRatio, exag);
    },

    redrape() {
      const moved = [...all, plane].map((layer) => layer.redrape(heightAt));
      if (moved.includes(true)) host.poke();
    },

    relocate() {
      drop();
      forgetPlane();
      draw();
      // What lies on the ground has its place in the old range's metres.
      rooms.brush.setTrails([]);
      rooms.brush.setRoute([], '');
      drawPaint();
    },
  };
}
