// The run of the warning regions' borders: no ruler drew them.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import type { GeoBox } from '../../client/geo/rectangles.ts';
import { smoothstep } from '../../client/geo/smoothstep.ts';
import { fractal } from '../ground/noise.ts';

/** Degrees between the points that a border is bent at. */
const STEP = 0.05;
const BEND = 0.07;
const BEND_LENGTH = 0.5;
const SEED = 91;

/** What the detailed regions fill. Their borders follow crests, and from a little way inside they stay there. */
export const DETAILED: readonly GeoBox[] = [
  [10.4, 46.5, 11.9, 47.5],
  [0.2, 42.4, 1.1, 43],
];
const KEPT_FROM = 0.06;

export const isDetailed = ([lon, lat]: LonLat) =>
  DETAILED.some(([w, s, e, n]) => lon > w && lon < e && lat > s && lat < n);

/** Cuts off where `beyond` is above 0, along a straight line. */
export function without(outline: readonly LonLat[], beyond: (at: LonLat) => number): LonLat[] {
  return outline.flatMap((to, i) => {
    const from = outline.at(i - 1) as LonLat;
    const [before, after] = [beyond(from), beyond(to)];
    const share = before / (before - after);
    const edge: LonLat = [from[0] + share * (to[0] - from[0]), from[1] + share * (to[1] - from[1])];
    return [...(before > 0 !== after > 0 ? [edge] : []), ...(after > 0 ? [] : [to])];
  });
}

function bent([lon, lat]: LonLat): number[] {
  const inside = Math.max(
    0,
    ...DETAILED.map(([w, s, e, n]) => Math.min(lon - w, e - lon, lat - s, n - lat)),
  );
  const bend = BEND * (1 - smoothstep(inside, 0, KEPT_FROM));
  const [x, y] = [lon / BEND_LENGTH, (1.46 * lat) / BEND_LENGTH];
  const moved = [
    lon + 1.46 * bend * fractal(x, y, 3, SEED),
    lat + bend * fractal(x, y, 3, SEED + 9),
  ];
  return moved.map((degrees) => Math.round(1e4 * degrees) / 1e4);
}

/** Closes a ring and bends it. Neighbours agree, as a point's place alone tells where it goes. */
export function roughen(outline: readonly LonLat[], stepDeg = STEP): number[][] {
  const ring = outline.flatMap((to, i) => {
    const from = outline.at(i - 1) as LonLat;
    const shares = [0, 1].flatMap((axis) => crossings(from[axis], to[axis], stepDeg));
    return [...shares.sort((a, b) => a - b), 1].map(
      (share): LonLat => [from[0] + share * (to[0] - from[0]), from[1] + share * (to[1] - from[1])],
    );
  });
  return [...ring, ring[0]].map(bent);
}

/** Shares of the way at which it meets a line of the lattice: two lines along one border bend alike. */
function crossings(from: number, to: number, stepDeg: number): number[] {
  const [low, high] = from < to ? [from, to] : [to, from];
  const first = Math.floor(low / stepDeg + 1e-6) + 1;
  const last = Math.ceil(high / stepDeg - 1e-6) - 1;
  return Array.from({ length: Math.max(0, last - first + 1) }, (_, i) => {
    return ((first + i) * stepDeg - from) / (to - from);
  });
}
