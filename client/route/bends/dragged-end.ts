// What a drag of the tour's own start or end does to the paint: it begins, or ends, where the hand lets go. The paint
// tells, and not the route, which may have been dragged there and back.
import type { LonLat } from '../../geo/lon-lat.ts';
import { isRide } from '../document/modes.ts';
import { removeWaypoint } from '../document/paint.ts';
import { rounded } from '../document/position.ts';
import { legs, nodeById, waypoints } from '../document/read.ts';
import type { TourDocument, TourWaypoint, WaypointSpan } from '../document/types.ts';
import { distM, metresAlong } from '../line/distance.ts';
import { lineOf, lonsAndLats, pointAt } from '../line/polyline.ts';
import { liveLegs, liveStrokes, ownCount } from '../strokes/anchors.ts';
import { linkStrokes } from '../strokes/corridor.ts';
import { legSpans } from '../strokes/stroke-legs.ts';
import {
  OBJECTIVES,
  projectOnRoute,
  type RouteProfile,
  type RouteProjection,
} from './route-profile.ts';
import { WP } from './waypoint-rules.ts';
import { attachWaypoints, bendPaint, paintToEnds, wpBands } from './waypoints-in-corridor.ts';

/**
 * Of a metre of paint that goes. A start that is dropped farther along the tour makes it shorter, but by no more than
 * twice the drag: it may as well lie beside the tour's last metres.
 */
const CUT_WEIGHT = 0.5;

export interface MovedEnd {
  readonly span: WaypointSpan;
  /** The route as it follows the hand. */
  readonly route: RouteProfile;
  /** Ids of the legs that have to be read again, and of the tour's start or end as it was. */
  readonly touched: readonly string[];
  /** Circles on the part that the tour has lost. */
  readonly gone: readonly TourWaypoint[];
}

export type MoveEnd = (to: LonLat) => MovedEnd;

/** Null where no paint has been read that far. `own`: that end's circle, if it has one. */
export function holdEnd(
  doc: TourDocument,
  profile: RouteProfile,
  isStart: boolean,
  own: TourWaypoint | null,
): MoveEnd | null {
  const [tip, main] = [isStart ? 0 : -1, legs(doc, 'main')];
  const count = ownCount(doc);
  const live = liveStrokes(doc, count);
  const drawn = liveLegs(doc, count);
  if (!live.at(tip)?.pieces || !drawn.length || drawn.at(tip) !== main.at(tip)) return null;

  const corridor = linkStrokes(live);
  const others = waypoints(doc).filter((waypoint) => waypoint !== own);
  const bentBy = (circles: readonly TourWaypoint[]) =>
    bendPaint(corridor, circles.flatMap(wpBands)).points;
  const bent = bentBy(others);
  /** All samples count from the held end. */
  const line = isStart ? bent : bent.toReversed();
  const along = metresAlong(line);
  const last = line.length - 1;
  const fromTip = (i: number) => (isStart ? i : last - i);
  const circles = attachWaypoints(corridor, others).map(({ wp, i }) => ({ wp, i: fromTip(i) }));
  const spans = legSpans(
    drawn.map(({ geometry }) => geometry.coordinates),
    lonsAndLats(bentBy(waypoints(doc))),
  );
  /** Its own bend so far, from the held end: that goes, with all that the route came to on it. */
  const { back = 0, fwd = 0 } = own?.span ?? {};
  const bentTo = along.findIndex((metres) => metres >= back + fwd);
  const kept = bentTo < 0 ? last : bentTo;
  /** Where a leg begins, seen from the held end. */
  const nearOf = (k: number) => fromTip(isStart ? spans[k]!.a : spans[k]!.b);
  /** Where other circles lie, and what the tour goes to, up and down: the paint moves no farther. */
  const walls = [
    ...circles.map(({ i }) => i),
    ...drawn.flatMap(({ properties }, k) => {
      const { ref, back, from, to } = properties;
      const isFixed = back || isRide(properties) || (ref && ref.kind !== 'road');
      const isGoal = OBJECTIVES.has(nodeById(doc, isStart ? to : from)!.properties.kind);
      const far = fromTip(isStart ? spans[k]!.b : spans[k]!.a);
      const found = [...(isFixed ? [nearOf(k)] : []), ...(isFixed || isGoal ? [far] : [])];
      return found.filter((i) => i >= kept);
    }),
  ].sort((a, b) => a - b);

  const fromTipM = (s: number) => (isStart ? s : profile.L - s);

  /** The route's place nearest to a sample, on the leg that was read from there. */
  function onRoute(i: number): RouteProjection {
    const sample = fromTip(i);
    const legHere = drawn.at(spans.findIndex(({ b }) => sample <= b))!;
    const leg = profile.legs.find(({ id }) => id === legHere.id);
    const range = leg && ([leg.i0, leg.i1] as const);
    return (projectOnRoute(profile, line[i]!, range) ?? projectOnRoute(profile, line[i]!))!;
  }

  /** Along the band, and into the route as it was. */
  function routeTo(band: readonly LonLat[], joint: RouteProjection, movedM: number): RouteProfile {
    const along = metresAlong(band);
    const [x, y] = band.at(-1)!;
    const [lon, lat] = [profile.lon.slice(), profile.lat.slice()];
    for (let i = 0; i < profile.n; i++) {
      const share = fromTipM(profile.s[i]!) / movedM;
      if (share >= 1) continue;
      const at = pointAt(band, along, share * along.at(-1)!);
      lon[i] = at[0] + share * (joint.ll[0] - x);
      lat[i] = at[1] + share * (joint.ll[1] - y);
    }
    return { ...profile, lon, lat };
  }

  /** Metres of the route that its own bend has moved so far, with the leg that it led onto. */
  const beforeM = own?.span ? fromTipM(onRoute(kept).s) + WP.STEP_M : 0;

  return (to) => {
    let cut = 0;
    let least = Infinity;
    for (let i = 0; i < last; i++) {
      const cost = distM(...line[i]!, ...to) + CUT_WEIGHT * along[i]!;
      if (cost < least) [cut, least] = [i, cost];
    }
    const [x, y] = line[cut]!;
    // Not a wall there: two strokes that meet at a place have a sample there each.
    const wall = walls.find((i) => along[i]! > along[cut]!) ?? last;
    const wantedM = Math.max(WP.SPAN_MIN_M, WP.DRAG_FACTOR * distM(x, y, ...to));
    const reachM = along[cut]! + Math.min(WP.SPAN_MAX_M, wantedM);
    let end = cut + 1;
    while (end < wall && along[end]! < reachM) end++;
    const band = line.slice(cut, end + 1).map(([lon, lat], i): LonLat => {
      const share = (along[end]! - along[cut + i]!) / (along[end]! - along[cut]!);
      return rounded([lon + share * (to[0] - x), lat + share * (to[1] - y)]);
    });
    const length = Math.round(along[end]!);
    const joint = onRoute(end);
    // The route may begin farther along than that, from where the end was dragged before.
    const movedM = Math.max(fromTipM(joint.s), WP.STEP_M);
    return {
      span: {
        r: live.at(tip)!.radius,
        back: isStart ? 0 : length,
        fwd: isStart ? length : 0,
        bands: [isStart ? band : band.toReversed()],
      },
      route: routeTo(band, joint, movedM),
      touched: [
        drawn.at(tip)!.properties[isStart ? 'from' : 'to'],
        ...profile.legs
          .filter(({ a, b }) => fromTipM(isStart ? a : b) <= Math.max(movedM, beforeM))
          .map(({ id }) => id),
      ],
      gone: circles.filter(({ i }) => i < cut).map(({ wp }) => wp),
    };
  };
}

/** For further paint: a tour that goes on from where its end was dragged to doesn't go to where that was before. */
export function endPaintThere(doc: TourDocument): void {
  const live = liveStrokes(doc, ownCount(doc));
  const painted = linkStrokes(live);
  const { corridor, end, ended } = paintToEnds(painted, waypoints(doc));
  if (!end) return;
  const line = [...lineOf(painted).slice(0, ended), ...lineOf(corridor).slice(ended)].map(rounded);
  for (const [k, range] of painted.ranges.entries()) {
    if (range && range.i1 >= ended) live[k]!.path = line.slice(range.i0, range.i1 + 1);
  }
  removeWaypoint(doc, end.id);
}
