// Places on a drawn line, and the parts of it between them. Pure.
import type { LonLat } from '../../geo/lon-lat.ts';
import { distM, nearestOnSegment } from './distance.ts';

export interface OnLine {
  /** The segment, and the share of it that lies before the place. */
  readonly i: number;
  readonly t: number;
  readonly at: LonLat;
  /** Metres from the point that was asked about. */
  readonly d: number;
}

/** The nearest place; null for a line of less than two points. */
export function project(line: readonly LonLat[], [lon, lat]: LonLat): OnLine | null {
  let best: OnLine | null = null;
  for (let i = 0; i + 1 < line.length; i++) {
    const near = nearestOnSegment(lon, lat, ...line[i], ...line[i + 1]);
    const d = distM(lon, lat, near.lon, near.lat);
    if (!best || d < best.d) best = { i, t: near.t, at: [near.lon, near.lat], d };
  }
  return best;
}

/** In the direction of travel, both places included. */
export function between(line: readonly LonLat[], from: OnLine, to: OnLine): LonLat[] {
  const isForward = from.i + from.t <= to.i + to.t;
  const [near, far] = isForward ? [from, to] : [to, from];
  const part = [near.at, ...line.slice(near.i + 1, far.i + 1), far.at];
  return isForward ? part : part.reverse();
}

export function pointAt(line: readonly LonLat[], metres: readonly number[], s: number): LonLat {
  if (s <= 0) return line[0];
  const i = metres.findIndex((m) => m >= s);
  if (i < 1) return line[line.length - 1];
  const t = (s - metres[i - 1]) / (metres[i] - metres[i - 1]);
  const [[lonA, latA], [lonB, latB]] = [line[i - 1], line[i]];
  return [lonA + (lonB - lonA) * t, latA + (latB - latA) * t];
}

const SAME_M = 0.01;

/** The part from `s0` to `s1` metres. */
export function sliceLine(
  line: readonly LonLat[],
  metres: readonly number[],
  s0: number,
  s1: number,
): LonLat[] {
  const inner = line.filter((_, i) => metres[i] > s0 + 1e-6 && metres[i] < s1 - 1e-6);
  const part = [pointAt(line, metres, s0), ...inner];
  const end = pointAt(line, metres, s1);
  if (distM(...part[part.length - 1], ...end) > SAME_M) part.push(end);
  return part;
}

export const metresApart = (a: LonLat, b: LonLat) => distM(...a, ...b);

export const lineOf = (drawn: {
  readonly lon: ArrayLike<number>;
  readonly lat: ArrayLike<number>;
}): LonLat[] => Array.from(drawn.lon, (lon, i): LonLat => [lon, drawn.lat[i]]);

export const lonsAndLats = (line: readonly LonLat[]) => ({
  lon: line.map(([lon]) => lon),
  lat: line.map(([, lat]) => lat),
});
