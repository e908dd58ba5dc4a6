// Which legs change with a circle on the route: they are read again, and no others. Pure.
import {
  projectOnRoute,
  type RouteProfile,
  routeProfile,
} from '../../route/bends/route-profile.ts';
import { WP } from '../../route/bends/waypoint-rules.ts';
import { legs } from '../../route/document/read.ts';
import type { TourDocument, TourLeg, TourWaypoint } from '../../route/document/types.ts';
import { metresApart, project } from '../../route/line/polyline.ts';

/** It is as near as a drag that bends nothing. */
export const runsThrough = ({ geometry }: TourLeg, { to }: TourWaypoint): boolean =>
  project(geometry.coordinates, to)!.d <= WP.BEND_MIN_M;

/** Ids. Metres along the route: the circle, and how far the route may move before and after it, up to a stop. */
export function legsAround(
  { legs: all, stops }: Pick<RouteProfile, 'legs' | 'stops'>,
  s0: number,
  back = 0,
  fwd = 0,
): string[] {
  const from = Math.max(s0 - back, ...stops.flatMap(({ b }) => (b <= s0 ? [b] : [])));
  const to = Math.min(s0 + fwd, ...stops.flatMap(({ a }) => (a >= s0 ? [a] : [])));
  return all.filter(({ a, b }) => (a <= s0 && b >= s0) || (a < to && b > from)).map(({ id }) => id);
}

/** Of a circle that the route runs through, and that is taken away; with the tour's start where that may change. */
export function legsThrough(doc: TourDocument, waypoint: TourWaypoint): string[] {
  const { at, to, span, lift, road } = waypoint;
  const profile = routeProfile(doc);
  const id = (lift ?? road)?.id;
  const through = legs(doc, 'main').filter((leg) => {
    const { ref } = leg.properties;
    const isAlong = id !== undefined && ref && 'id' in ref && ref.id === id;
    return isAlong || runsThrough(leg, waypoint);
  });
  const place = projectOnRoute(profile, to);
  const dragM = metresApart(at, to);
  const { back = 0, fwd = 0 } = span ?? {};
  // The tour's own start or end: its road may begin elsewhere without it.
  const isTip = span !== undefined && (back === 0 || fwd === 0);
  const stops = profile.stops.filter(
    (stop) => !isTip && (!stop.at || metresApart(stop.at, at) > WP.UNBAG_M),
  );
  const around = place ? legsAround({ ...profile, stops }, place.s, back + dragM, fwd + dragM) : [];
  const [first] = legs(doc, 'main');
  // With the stop that it was dragged onto.
  const start = isTip && first ? [first.properties.from] : [];
  return [...start, ...around, ...through.map((leg) => leg.id)];
}
