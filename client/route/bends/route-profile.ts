// The drawn route as samples that can be bent.
import type { LonLat } from '../../geo/lon-lat.ts';
import { isRide } from '../document/modes.ts';
import { legs, nodeById } from '../document/read.ts';
import type { Mode, NodeKind, TourDocument } from '../document/types.ts';
import { densifyPoints } from '../line/densify.ts';
import { alongM, distM, nearestOnSegment } from '../line/distance.ts';
import { WP } from './waypoint-rules.ts';

/** Where people want to go: a bend never crosses one. */
export const OBJECTIVES = new Set<NodeKind>(['summit', 'hut', 'bus', 'train']);

/** Ground that a bend may not cross, in metres along the route; a place when `a` is `b`. */
export interface ProfileStop {
  readonly a: number;
  readonly b: number;
  readonly kind: 'fixed' | 'waypoint' | NodeKind;
  /** An objective's place. */
  readonly at?: LonLat;
}

export interface ProfileLeg {
  readonly id: string;
  /** First and last sample; legs that meet share one. */
  readonly i0: number;
  readonly i1: number;
  /** Metres along the route. */
  readonly a: number;
  readonly b: number;
  /** Follows a lift, a run or a road, or goes there and back. */
  readonly fixed: boolean;
  readonly to: string;
  readonly mode: Mode;
}

export interface RouteProfile {
  readonly n: number;
  readonly lon: Float64Array;
  readonly lat: Float64Array;
  /** Metres from the first sample, along the route before it was bent. */
  readonly s: Float64Array;
  /** Metres; NaN where unknown. */
  readonly h: Float64Array;
  readonly L: number;
  readonly stops: readonly ProfileStop[];
  readonly legs: readonly ProfileLeg[];
}

export interface RouteProjection {
  /** Metres along the route, and to it. */
  readonly s: number;
  readonly d: number;
  /** The sample before. */
  readonly i: number;
  readonly ll: LonLat;
}

/** Closer ends of two legs are one sample. */
const JOINT_M = 2;

/** Of a variant's own legs; `heightAt` answers metres. */
export function routeProfile(
  doc: TourDocument,
  heightAt: (lon: number, lat: number) => number = () => Number.NaN,
  { vid = 'main', step = WP.STEP_M }: { vid?: string; step?: number } = {},
): RouteProfile {
  const lon: number[] = [];
  const lat: number[] = [];
  const ranges = legs(doc, vid).map(({ id, geometry, properties }) => {
    const line = densifyPoints(geometry.coordinates, step);
    const isJoined =
      lon.length > 0 && distM(lon.at(-1)!, lat.at(-1)!, line.lon[0]!, line.lat[0]!) < JOINT_M;
    const i0 = lon.length - (isJoined ? 1 : 0);
    lon.push(...line.lon.subarray(isJoined ? 1 : 0));
    lat.push(...line.lat.subarray(isJoined ? 1 : 0));
    const { ref, back, mode, from, to } = properties;
    const fixed = Boolean(ref || back) || isRide(properties);
    return { id, i0, i1: lon.length - 1, fixed, from, to, mode };
  });
  const n = lon.length;
  const s = alongM({ lon, lat });

  const stops: ProfileStop[] = [];
  const stopAt = (metres: number, nodeId: string) => {
    const node = nodeById(doc, nodeId);
    if (!node || !OBJECTIVES.has(node.properties.kind)) return;
    const { geometry, properties } = node;
    stops.push({ a: metres, b: metres, kind: properties.kind, at: geometry.coordinates });
  };
  const profileLegs = ranges.map(({ from: _, ...leg }): ProfileLeg => {
    const [a, b] = [s[leg.i0]!, s[leg.i1]!];
    if (leg.fixed) stops.push({ a, b, kind: 'fixed' });
    stopAt(b, leg.to);
    return { ...leg, a, b };
  });
  if (ranges[0]) stopAt(0, ranges[0].from);
  return {
    n,
    lon: Float64Array.from(lon),
    lat: Float64Array.from(lat),
    s,
    h: Float64Array.from(lon, (each, i) => heightAt(each, lat[i]!)),
    L: s[n - 1] ?? 0,
    stops,
    legs: profileLegs,
  };
}

type Line = Pick<RouteProfile, 'n' | 'lon' | 'lat' | 's'>;

/** `range` keeps a leg's own place apart from another pass of the route over the same ground. */
export function projectOnRoute(
  { n, lon, lat, s }: Line,
  [x, y]: LonLat,
  [first, last]: readonly [number, number] = [0, n - 1],
): RouteProjection | null {
  let best: RouteProjection | null = null;
  for (let i = Math.max(0, first); i < Math.min(n - 1, last); i++) {
    const foot = nearestOnSegment(x, y, lon[i]!, lat[i]!, lon[i + 1]!, lat[i + 1]!);
    const d = distM(x, y, foot.lon, foot.lat);
    if (best && d >= best.d) continue;
    best = { s: s[i]! + foot.t * (s[i + 1]! - s[i]!), d, i, ll: [foot.lon, foot.lat] };
  }
  return best;
}

/** The last sample that lies at most `metres` along. */
export function sampleBefore(s: ArrayLike<number>, metres: number): number {
  let low = 0;
  let high = s.length - 1;
  while (low < high) {
    const middle = (low + high + 1) >> 1;
    if (s[middle]! <= metres) low = middle;
    else high = middle - 1;
  }
  return low;
}

export function routeAt(
  { n, lon, lat, s, h }: Pick<RouteProfile, 'n' | 'lon' | 'lat' | 's' | 'h'>,
  metres: number,
): [lon: number, lat: number, h: number] {
  const i = n > 1 && metres > 0 ? sampleBefore(s, metres) : 0;
  if (i >= n - 1 || !(metres > 0)) return [lon[i]!, lat[i]!, h[i]!];
  const t = (metres - s[i]!) / (s[i + 1]! - s[i]! || 1);
  const between = (values: Float64Array) => values[i]! + t * (values[i + 1]! - values[i]!);
  return [between(lon), between(lat), between(h)];
}
