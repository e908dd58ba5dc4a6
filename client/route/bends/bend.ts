// What a drag does to a route: its displacement fades out to both sides like a bell.
import type { LonLat } from '../../geo/lon-lat.ts';
import { rounded } from '../document/position.ts';
import { distM } from '../line/distance.ts';
import { type ProfileStop, type RouteProfile, routeAt, sampleBefore } from './route-profile.ts';
import { despur } from './spurs.ts';
import { WP } from './waypoint-rules.ts';

export interface BendSpan {
  /** Metres along the route, and its reach behind and ahead. */
  readonly s0: number;
  readonly back: number;
  readonly fwd: number;
  /** Degrees from the route to the target. */
  readonly dx: number;
  readonly dy: number;
  readonly to: LonLat;
  /** Metres. */
  readonly drag: number;
}

export interface BendBand {
  /** Whole metres. */
  readonly s0: number;
  readonly back: number;
  readonly fwd: number;
  readonly r: number;
  /** The bent paint; its ends lie on the route as it was. */
  readonly band: readonly LonLat[];
}

export interface BendOptions {
  readonly stops?: readonly ProfileStop[];
  readonly minM?: number;
  /** Metres that the bend reaches at least, where nothing stops it. */
  readonly minBack?: number;
  readonly minFwd?: number;
}

const CLOSE_M = 1e-6;
/** The route has a sample where it was taken hold of, or gets one. */
const ON_SAMPLE_M = 0.5;

function room(L: number, stops: readonly ProfileStop[], s0: number, ahead: boolean): number {
  let limit = ahead ? L - s0 : s0;
  for (const { a, b } of stops) {
    const isBehind = b <= s0 + CLOSE_M;
    const isAhead = a >= s0 - CLOSE_M;
    if (!isBehind && !isAhead) return 0;
    if (ahead && isAhead) limit = Math.min(limit, a - s0);
    if (!ahead && isBehind) limit = Math.min(limit, s0 - b);
  }
  return Math.max(0, limit);
}

/** Metres to one side; `direction` is -1 behind and 1 ahead. */
export function bendReach(
  profile: RouteProfile,
  s0: number,
  direction: -1 | 1,
  drag: number,
  stops: readonly ProfileStop[] = profile.stops,
  atLeast = 0,
): number {
  const { n, s, h, L } = profile;
  const here = routeAt(profile, s0)[2];
  let toOtherHeight = Number.isFinite(here) ? Infinity : 0;
  for (let i = 0; i < n && toOtherHeight > 0; i++) {
    const away = (s[i]! - s0) * direction;
    if (away <= 0 || away > WP.SPAN_MAX_M || away >= toOtherHeight) continue;
    if (Math.abs(h[i]! - here) >= WP.HEIGHT_DIFF_M) toOtherHeight = away;
  }
  const wanted = Math.max(toOtherHeight, WP.DRAG_FACTOR * drag, WP.SPAN_MIN_M);
  const reach = Math.max(atLeast, Math.min(wanted, WP.SPAN_MAX_M));
  return Math.min(reach, room(L, stops, s0, direction > 0));
}

/** Null when there is nothing to bend. */
export function bendSpan(
  profile: RouteProfile,
  s0: number,
  to: LonLat,
  { stops, minM = WP.BEND_MIN_M, minBack, minFwd }: BendOptions = {},
): BendSpan | null {
  if (profile.n < 2) return null;
  const [lon, lat] = routeAt(profile, s0);
  const drag = distM(lon, lat, ...to);
  if (drag < minM) return null;
  return {
    s0,
    back: bendReach(profile, s0, -1, drag, stops, minBack),
    fwd: bendReach(profile, s0, 1, drag, stops, minFwd),
    dx: to[0] - lon,
    dy: to[1] - lat,
    to,
    drag,
  };
}

/** Share of the drag that moves the route `metres` along. */
export function bendWeight({ s0, back, fwd }: BendSpan, metres: number): number {
  if (metres === s0) return 1;
  const away = Math.abs(metres - s0);
  const end = metres < s0 ? back : fwd;
  return away < end ? 0.5 * (1 + Math.cos((Math.PI * away) / end)) : 0;
}

export function bendBand(
  profile: RouteProfile,
  s0: number,
  to: LonLat,
  {
    radius = 60,
    step = WP.STEP_M,
    ...options
  }: BendOptions & { radius?: number; step?: number } = {},
): BendBand | null {
  const span = bendSpan(profile, s0, to, options);
  if (!span) return null;
  const { back, fwd, dx, dy } = span;
  const places: number[] = [];
  for (let at = s0 - back; at < s0 - CLOSE_M; at += step) places.push(at);
  const held = places.length;
  for (let at = s0; at < s0 + fwd - CLOSE_M || at === s0; at += step) places.push(at);
  if (fwd > CLOSE_M) places.push(s0 + fwd);
  const points = places.map((at, i) => {
    if (i === held) return rounded(to);
    const [lon, lat] = routeAt(profile, at);
    const weight = bendWeight(span, at);
    return rounded([lon + dx * weight, lat + dy * weight]);
  });
  // Beside what stops the bend, the route comes from where it was, or goes on there. Only its own ends move.
  const [lon, lat] = routeAt(profile, s0);
  if (fwd > CLOSE_M && back <= CLOSE_M && s0 > CLOSE_M) points.unshift(rounded([lon, lat]));
  if (back > CLOSE_M && fwd <= CLOSE_M && s0 < profile.L - CLOSE_M)
    points.push(rounded([lon, lat]));
  return {
    s0: Math.round(s0),
    back: Math.round(back),
    fwd: Math.round(fwd),
    r: Math.round(10 * radius) / 10,
    band: despur(points, radius, held),
  };
}

/** The route as it follows the hand; `s` and the stops stay those of the route before. */
export function displaceProfile(profile: RouteProfile, span: BendSpan | null): RouteProfile {
  const { n, s } = profile;
  const bent = { ...profile, lon: profile.lon.slice(), lat: profile.lat.slice() };
  if (!span || n === 0) return { ...bent, s: s.slice(), h: profile.h.slice() };
  for (let i = 0; i < n; i++) {
    const weight = bendWeight(span, s[i]!);
    bent.lon[i]! += span.dx * weight;
    bent.lat[i]! += span.dy * weight;
  }
  const before = sampleBefore(s, span.s0 - CLOSE_M);
  const next = s[before]! >= span.s0 - CLOSE_M ? before : before + 1;
  if (next === 0 || next >= n || s[next]! - span.s0 <= ON_SAMPLE_M) {
    return { ...bent, s: s.slice(), h: profile.h.slice() };
  }
  const insert = (values: Float64Array, value: number) => {
    const longer = new Float64Array(n + 1);
    longer.set(values.subarray(0, next));
    longer[next] = value;
    longer.set(values.subarray(next), next + 1);
    return longer;
  };
  const moved = (i: number) => (i >= next ? i + 1 : i);
  return {
    ...bent,
    n: n + 1,
    lon: insert(bent.lon, span.to[0]),
    lat: insert(bent.lat, span.to[1]),
    s: insert(s, span.s0),
    h: insert(profile.h, routeAt(profile, span.s0)[2]),
    legs: profile.legs.map((leg) => ({ ...leg, i0: moved(leg.i0), i1: moved(leg.i1) })),
  };
}
