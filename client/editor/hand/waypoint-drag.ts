// Takes hold of the route, or of a circle on it, and bends it to where the hand goes.
import { t } from '../../core/language/i18n.ts';
import type { LineFeature } from '../../extras/lines/line-feature.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import {
  type BendOptions,
  type BendSpan,
  bendBand,
  bendSpan,
  displaceProfile,
} from '../../route/bends/bend.ts';
import { holdEnd, type MovedEnd } from '../../route/bends/dragged-end.ts';
import {
  projectOnRoute,
  type RouteProfile,
  routeProfile,
} from '../../route/bends/route-profile.ts';
import { WP } from '../../route/bends/waypoint-rules.ts';
import { spanOf, strokeRadiusNear, tubeRadius } from '../../route/bends/waypoint-span.ts';
import { bentPart } from '../../route/bends/waypoints-in-corridor.ts';
import { SKI_DOWN } from '../../route/document/modes.ts';
import { addWaypoint, removeWaypoint } from '../../route/document/paint.ts';
import { rounded } from '../../route/document/position.ts';
import { legs, pointsAlong, unsnappedRoads, waypoints } from '../../route/document/read.ts';
import type { TourLeg, TourWaypoint } from '../../route/document/types.ts';
import { metresAlong } from '../../route/line/distance.ts';
import { lineOf, lonsAndLats, metresApart, project } from '../../route/line/polyline.ts';
import { liveStrokes, ownCount } from '../../route/strokes/anchors.ts';
import { routeTops } from '../../route/variants/main-line.ts';
import { isRoutable, type NearRoad } from '../legs/roads-near.ts';
import type { EditorContext, MapLine, Step } from '../rooms.ts';
import type { Dot, RouteHits } from './route-hits.ts';
import { type Input, REACH } from './touch-rules.ts';
import { legsAround } from './touched-legs.ts';

const MOVED_PX = 5;
const ROAD_SNAP_M = 35;
const ROADS_M = 600;
const ON_ROUTE_M = 40;
const SAME_ROAD_M = 50;
const LIFT_PX = { mouse: 14, touch: 22, pen: 22 };
/** After so long a drag does without the roads around it, and without heights. */
const PATIENCE_MS = 1200;
const TOLD_MS = 2200;
const LOST_LIFT_MS = 2600;

interface OnMap {
  readonly id: string | number;
  readonly name: string;
}

/** Where the hand points, and what lies there. */
interface Aim {
  readonly to: LonLat;
  readonly lift?: LineFeature;
  readonly road?: OnMap;
  readonly isOffRoad?: boolean;
  /** The lift or the road that it would follow. */
  readonly lit?: MapLine;
  readonly span: BendSpan | null;
  /** The tour's own start or end goes to the place alone, and follows nothing. */
  readonly moved?: MovedEnd;
}

export interface WaypointDrag extends Dot {
  readonly aim: LonLat | null;
  move(x: number, y: number): void;
  release(): Promise<void>;
  /** As if it had never begun. */
  giveUp(): void;
}

export interface DragParts {
  readonly ctx: EditorContext;
  readonly hits: RouteHits;
  readonly input: Input;
  drawn(): void;
  /** It was a mere press on a circle. */
  chosen(dot: Dot): void;
}

const roadOf = (leg?: TourLeg) => {
  const ref = leg?.properties.ref;
  return ref?.kind === 'road' ? ref : null;
};

/** Null where nothing can be taken hold of. */
export function startDrag(x0: number, y0: number, parts: DragParts): WaypointDrag | null {
  const { ctx, hits, input } = parts;
  const { host, rooms, state, terrain } = ctx;
  const reach = REACH[input];
  const { waypoint, stop } = hits.dotAt(x0, y0, reach.dot);
  const hit = waypoint?.lift || stop ? null : hits.bendAt(x0, y0, reach.line);
  const begun = waypoint?.to ?? stop?.geometry.coordinates ?? hit?.at;
  if (!begun) return null;
  const from: LonLat = begun;
  const ownRoad = roadOf(hit?.leg);
  const isWayDown = hit !== null && SKI_DOWN.has(hit.leg.properties.mode);
  const { doc } = state;
  const wasReading = rooms.reading.isRunning;
  /** Of a drag that is still being read: this one goes on from there. */
  const { bent: before } = rooms.route;
  const step: Step = rooms.history.record();
  state.handBusy = true;

  let pointer = [x0, y0] as const;
  let hasMoved = false;
  let aim: Aim | null = null;
  let cancelFrame: (() => void) | null = null;
  let bent: Awaited<ReturnType<typeof prepare>> | null = null;
  const prepared = prepare().then((ready) => {
    bent = ready;
    return ready;
  });

  async function prepare() {
    const main = pointsAlong(legs(doc, 'main'));
    let found: readonly NearRoad[] = [];
    const near = rooms.legs.near(main.length ? main : [from], ROADS_M).then((roads) => {
      found = roads;
    });
    const patience = new Promise<void>((resolve) => host.runtime.after(PATIENCE_MS, resolve));
    await Promise.race([Promise.all([near, terrain.ensure(main)]), patience]);
    const roads = found.filter(isRoutable);
    const profile = before ?? routeProfile(doc, terrain.heightAt);
    const ownLeg = hit && profile.legs.find(({ id }) => id === hit.leg.id);
    const bend = bentBefore(profile);
    const range = bend ?? (ownLeg ? ([ownLeg.i0, ownLeg.i1] as const) : undefined);
    const held = projectOnRoute(profile, from, range)?.s ?? 0;
    // Nobody hits the very end of a line.
    const tip =
      movedTip(profile) ?? [0, profile.L].find((end) => Math.abs(end - held) < WP.BEND_MIN_M);
    const s0 = tip ?? held;
    const at = waypoint?.at ?? (tip === undefined ? from : lineOf(profile).at(tip ? -1 : 0)!);
    const others = waypoints(doc).flatMap((other) => {
      const place = other === waypoint ? null : projectOnRoute(profile, other.to);
      return place && place.d <= ON_ROUTE_M
        ? [{ a: place.s, b: place.s, kind: 'waypoint' as const }]
        : [];
    });
    // Also a top without a name: up and down beside each other, the bend would lead across below it.
    const tops = routeTops(profile).flatMap(({ s, ll }) =>
      metresApart(ll, at) > WP.UNBAG_M ? [{ a: s, b: s, kind: 'waypoint' as const }] : [],
    );
    const own = profile.stops.filter(({ kind, at: place, a, b }) => {
      if (kind !== 'fixed') return !place || metresApart(place, at) > WP.UNBAG_M;
      return !(ownRoad && a <= s0 + 1 && b >= s0 - 1);
    });
    const radius = strokeRadiusNear(liveStrokes(doc, ownCount(doc)), at);
    const options: BendOptions = {
      stops: [...own, ...others, ...tops],
      // A waypoint takes its whole bend along, however little it moves.
      ...(waypoint && { minM: 0 }),
      ...(bend && { minBack: s0 - profile.s[bend[0]], minFwd: profile.s[bend[1]] - s0 }),
    };
    const isEnd = tip !== undefined && !waypoint?.lift;
    const moveEnd = isEnd ? holdEnd(doc, profile, tip === 0, waypoint) : null;
    return { roads, profile, s0, at, options, radius, moveEnd };
  }

  /** Metres along to the tour's own start or end, where the circle has moved it: the tour may pass there twice. */
  function movedTip(profile: RouteProfile): number | undefined {
    if (!waypoint?.span || !profile.n) return undefined;
    const { to, span } = waypoint;
    const isAt = (tip: 0 | -1) => metresApart(lineOf(profile).at(tip)!, to) < WP.BEND_MIN_M;
    if (span.back === 0 && isAt(0)) return 0;
    return span.fwd === 0 && isAt(-1) ? profile.L : undefined;
  }

  /** First and last sample of what a waypoint that is dragged again has bent. */
  function bentBefore(profile: RouteProfile) {
    const pts = waypoint?.span?.bands.at(-1);
    return pts && bentPart(lineOf(profile), { pts, length: metresAlong(pts).at(-1)! });
  }

  function nearRoad(roads: readonly NearRoad[], to: LonLat, except?: unknown) {
    let best: { readonly road: NearRoad; readonly to: LonLat; readonly d: number } | null = null;
    for (const road of roads) {
      const place = road.id === except ? null : project(lineOf(road), to);
      if (place && place.d <= ROAD_SNAP_M && place.d < (best?.d ?? Infinity)) {
        best = { road, to: place.at, d: place.d };
      }
    }
    return best;
  }

  /** A way down is only bent towards a lift that the tour rides already. */
  function liftAimedAt(): LineFeature | null {
    const lift = hits.liftAt(...pointer, LIFT_PX[input]);
    const isRidden = ({ properties: { ref } }: TourLeg) =>
      ref?.kind === 'lift' && 'id' in ref && String(ref.id) === String(lift?.id);
    return isWayDown && legs(doc, 'main').some(isRidden) ? null : lift;
  }

  function aimAt(): Aim | null {
    const frame = host.frame();
    const ground = host.pick(...pointer);
    if (!bent || !frame || !ground) return null;
    const { roads, profile, s0, options, moveEnd } = bent;
    const to = frame.toGeo(ground.x, ground.z);
    if (moveEnd) {
      const end =
        hits.placeAt(...pointer, input) ??
        hits.wayAt(...pointer, reach.line) ??
        nearRoad(roads, to)?.to ??
        to;
      return { to: end, span: null, moved: moveEnd(end) };
    }
    const lift = liftAimedAt();
    if (lift) return { to: project(lineOf(lift), to)?.at ?? to, lift, lit: lift, span: null };
    const kept = ownRoad && hit && project(hit.leg.geometry.coordinates, to);
    if (kept && kept.d <= ROAD_SNAP_M) {
      return { to: kept.at, lit: lonsAndLats(hit.leg.geometry.coordinates), span: null };
    }
    const near = nearRoad(roads, to, ownRoad?.id);
    if (near) {
      const { road } = near;
      return { to: near.to, road, lit: road, isOffRoad: ownRoad !== null, span: null };
    }
    const span = bendSpan(profile, s0, to, options);
    return { to, isOffRoad: ownRoad !== null, span };
  }

  function follow(): void {
    cancelFrame = null;
    aim = aimAt() ?? aim;
    if (!aim || !bent) return;
    rooms.route.bend(aim.moved?.route ?? displaceProfile(bent.profile, aim.span), aim.lit);
    parts.drawn();
  }

  function end(): void {
    state.handBusy = false;
    cancelFrame?.();
    cancelFrame = null;
  }

  function nothingCameOfIt(): void {
    rooms.history.withdraw(step);
    if (hasMoved && before) rooms.route.bend(before);
    else if (hasMoved) rooms.route.unbend();
    if (wasReading) void rooms.reading.rebuild();
    parts.drawn();
  }

  function leaveRoad(target: Aim, at: LonLat): void {
    const { velmora } = doc;
    const left = unsnappedRoads(doc);
    if (target.isOffRoad && ownRoad) {
      const isKnown = left.some(
        (road) => road.id === ownRoad.id && (!road.at || metresApart(road.at, at) <= SAME_ROAD_M),
      );
      if (!isKnown) velmora.unsnappedRoads = [...left, { id: ownRoad.id, at: rounded(at) }];
    }
    if (target.road) {
      const isHeldOff = waypoints(doc).some(
        (other) => other !== waypoint && other.offRoad && other.roadId === target.road!.id,
      );
      const rest = unsnappedRoads(doc).filter(({ id }) => isHeldOff || id !== target.road!.id);
      if (rest.length) velmora.unsnappedRoads = rest;
      else delete velmora.unsnappedRoads;
    }
  }

  function touchedBy(
    { lift, span, moved }: Aim,
    { profile, s0, options }: NonNullable<typeof bent>,
  ): readonly string[] {
    if (moved) return moved.touched;
    const { stops = [], minBack = 0, minFwd = 0 } = options;
    const stations = lift ? lineOf(lift) : [];
    const ends = [stations[0], stations.at(-1)].flatMap((at) => {
      return (at && projectOnRoute(profile, at)?.s) ?? [];
    });
    const back = Math.max(minBack, span?.back ?? 0, ...ends.map((s) => s0 - s));
    const fwd = Math.max(minFwd, span?.fwd ?? 0, ...ends.map((s) => s - s0));
    return legsAround({ ...profile, stops }, s0, back, fwd);
  }

  function keep(
    target: Aim,
    { profile, s0, at, options, radius }: NonNullable<typeof bent>,
  ): TourWaypoint {
    const { lift, road, isOffRoad, moved } = target;
    const to = rounded(target.to);
    const awayM = metresApart(to, at);
    const isBend = awayM >= WP.BEND_MIN_M && !lift && !road;
    const band =
      isBend &&
      !moved &&
      bendBand(profile, s0, to, { ...options, radius: tubeRadius(awayM, radius) });
    const span = band ? spanOf(band, waypoint?.span, options) : isBend && moved ? moved.span : null;
    for (const { id } of moved?.gone ?? []) removeWaypoint(doc, id);
    const left =
      isOffRoad && !road && ownRoad ? { offRoad: true as const, roadId: ownRoad.id } : {};
    if (!waypoint) return addWaypoint(doc, { at, to, lift, road, span, ...left });
    // Bends lie on the line in the order in which they were made.
    doc.velmora.waypoints = [...waypoints(doc).filter((other) => other !== waypoint), waypoint];
    for (const name of ['lift', 'road', 'span'] as const) delete waypoint[name];
    // On open ground it still holds the route off the road that it once left.
    if (lift || road) for (const name of ['offRoad', 'roadId'] as const) delete waypoint[name];
    Object.assign(waypoint, { to, ...(span && { span }), ...left });
    if (lift) waypoint.lift = { id: lift.id, name: lift.name };
    else if (road) waypoint.road = { id: road.id, name: road.name };
    return waypoint;
  }

  return {
    waypoint,
    stop,

    get aim() {
      return hasMoved ? (aim?.to ?? null) : null;
    },

    move(x, y) {
      pointer = [x, y];
      hasMoved ||= Math.hypot(x - x0, y - y0) >= MOVED_PX;
      if (!hasMoved) return;
      cancelFrame ??= host.runtime.nextFrame(follow);
    },

    giveUp() {
      end();
      nothingCameOfIt();
    },

    async release() {
      end();
      if (!hasMoved) {
        if (waypoint || stop || state.tool !== 'paint') {
          nothingCameOfIt();
          if (input !== 'mouse') parts.chosen({ waypoint, stop });
          return;
        }
        addWaypoint(doc, { at: rounded(from) });
        ctx.changed();
        if (wasReading) void rooms.reading.rebuild();
        return;
      }
      const ready = await prepared;
      if (state.doc !== doc) return;
      const target = aimAt() ?? aim;
      const isBackOnRoad = ownRoad !== null && target?.isOffRoad === undefined && !target?.lift;
      if (!target || (isBackOnRoad && !target.moved)) {
        nothingCameOfIt();
        return;
      }
      if (waypoint?.lift && !target.lift) {
        nothingCameOfIt();
        host.toast(t('Drop it on a lift, or delete it with the ×'), LOST_LIFT_MS);
        return;
      }
      const leftM = target.moved ? metresAlong(lineOf(target.moved.route)).at(-1)! : Infinity;
      if (leftM < WP.BEND_MIN_M) {
        nothingCameOfIt();
        host.toast(t('Nothing would be left of the tour'), TOLD_MS);
        return;
      }
      leaveRoad(target, ready.at);
      const touched = touchedBy(target, ready);
      const { id } = keep(target, ready);
      const { lift, road } = target;
      if (lift) host.toast(t('Rides {name}', { name: lift.name || t('the lift') }), TOLD_MS);
      else if (road)
        host.toast(t('Snaps to {name}', { name: road.name || t('the road') }), TOLD_MS);
      ctx.changed();
      void rooms.reading.rebuild('main', [...touched, id]);
    },
  };
}
