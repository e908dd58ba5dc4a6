// What a variant needs to know of the main line: where it turns, where it runs on the ground, and where
// it is reached without a climb.
import type { LonLat } from '../../geo/lon-lat.ts';
import { projectOnRoute, type RouteProfile, routeAt } from '../bends/route-profile.ts';
import { isRide, SKI_DOWN } from '../document/modes.ts';
import { distM } from '../line/distance.ts';
import { VAR } from './variant-rules.ts';

export interface RoutePlace {
  /** Metres along the main line. */
  readonly s: number;
  readonly ll: LonLat;
}

export const placeAt = ({ s, lon, lat }: RouteProfile, i: number): RoutePlace => ({
  s: s[i]!,
  ll: [lon[i]!, lat[i]!],
});

/** Metres along the route under which two tops are one. */
const SAME_TOP_M = 30;

/** Where climbs end, and summits, in travel order. */
export function routeTops(main: RouteProfile): RoutePlace[] {
  const { legs, stops } = main;
  const climbEnds = legs.flatMap(({ mode, i1 }, k) => {
    if (mode !== 'skin' && mode !== 'boot' && mode !== 'lift') return [];
    const next = legs.slice(k + 1).find((leg) => leg.mode !== 'walk');
    return !next || SKI_DOWN.has(next.mode) ? [placeAt(main, i1)] : [];
  });
  const summits = stops.flatMap(({ kind, b, at }) =>
    kind === 'summit' && at ? [{ s: b, ll: at }] : [],
  );
  const tops: RoutePlace[] = [];
  for (const top of [...climbEnds, ...summits]) {
    if (tops.every(({ s }) => Math.abs(s - top.s) > SAME_TOP_M)) tops.push(top);
  }
  return tops.sort((a, b) => a.s - b.s);
}

/** Metres along the main line; halfway where no height is known. */
export function highestPlace({ s, h, L }: RouteProfile): number {
  const top = Math.max(...h.filter(Number.isFinite));
  return s[h.indexOf(top)] ?? L / 2;
}

/** Distances on a flat map disagree by less than this share over the length of a tour. */
const SLACK = 0.05;

/** Answers metres to the main line's ground. A cable overhead is none, but its stations are. */
export function groundDistance(main: RouteProfile): (at: LonLat) => number {
  const rides = main.legs.filter(isRide);
  const stations = rides.flatMap(({ i0, i1 }) => [placeAt(main, i0).ll, placeAt(main, i1).ll]);
  const starts = [0, ...rides.map(({ i1 }) => i1)];
  const ends = [...rides.map(({ i0 }) => i0), main.n - 1];
  return (at) => {
    let nearest = Math.min(Infinity, ...stations.map((station) => distM(...station, ...at)));
    for (const [k, start] of starts.entries()) {
      for (let i = start; i < ends[k]!; ) {
        const { s, d } = projectOnRoute(main, at, [i, i + 1])!;
        nearest = Math.min(nearest, d);
        // From a place this far away the line needs a while to come nearer than it was.
        const next = s + (1 - SLACK) * (d - nearest);
        do i++;
        while (main.s[i + 1]! < next);
      }
    }
    return nearest;
  };
}

/**
 * Where a variant that arrived at a place joins the main line: the nearest point between two metres along
 * it that it needn't climb to.
 */
export function joinNear(
  main: RouteProfile,
  at: LonLat,
  height: number,
  [after, before]: readonly [number, number] = [Number.NEGATIVE_INFINITY, Infinity],
  maxM: number = VAR.JOIN_MAX_M,
  climb: number = VAR.JOIN_CLIMB_M,
): (RoutePlace & { d: number }) | null {
  let best: (RoutePlace & { d: number }) | null = null;
  for (let i = 0; i < main.n - 1; i++) {
    if (main.s[i + 1]! <= after) continue;
    const { s, ll, d } = projectOnRoute(main, at, [i, i + 1])!;
    if (s <= after || s > before || d > maxM || d >= (best?.d ?? Infinity)) continue;
    if (routeAt(main, s)[2] - height > climb) continue;
    best = { s, ll, d };
  }
  return best;
}
