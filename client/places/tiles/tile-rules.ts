// Which squares of places a view needs, and which of their places it can show. Distances are metres. Pure.
import { clamp } from '../../core/clamp.ts';
import { METRES_PER_DEGREE, metresPerLon } from '../../geo/frame.ts';
import type { GeoBox } from '../../geo/rectangles.ts';

/** Around the look point, from a camera `d` away. */
export const loadDist = (d: number): number => Math.min(100_000, Math.max(15_000, 1.1 * d));

const deepest = (d: number, limits: readonly number[]) => {
  const tier = limits.findIndex((limit) => d >= limit);
  return tier < 0 ? limits.length + 1 : tier + 1;
};

/** Names of deeper tiers could not reach the screen. */
export const maxTierFor = (d: number): number => deepest(d, [100_000, 50_000, 35_000]);
/** The flat map judges every name by a fifth of the view's distance. */
export const maxTierFlat = (d: number): number => deepest(d, [200_000, 80_000, 40_000]);

/** 0 inside. */
export function boxDistance([w, s, e, n]: GeoBox, lon: number, lat: number): number {
  const kx = metresPerLon(lat);
  return Math.hypot((clamp(lon, w, e) - lon) * kx, (clamp(lat, s, n) - lat) * METRES_PER_DEGREE);
}

/** By a share of its width and height on every side. */
export const growBox = ([w, s, e, n]: GeoBox, share: number): GeoBox => [
  w - share * (e - w),
  s - share * (n - s),
  e + share * (e - w),
  n + share * (n - s),
];

export const overlap = (a: GeoBox, b: GeoBox): boolean =>
  a[0] <= b[2] && a[2] >= b[0] && a[1] <= b[3] && a[3] >= b[1];
