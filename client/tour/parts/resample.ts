// A line in even steps, and its heights without the ground's small bumps.
import type { LonLat } from '../../geo/lon-lat.ts';
import { distM } from '../../route/line/distance.ts';

/** Closer points are one. Metres. */
const SAME_M = 0.1;

export interface SteppedLine {
  readonly points: readonly LonLat[];
  /** Metres from the first. */
  readonly s: readonly number[];
}

export function densifyCoords(line: readonly LonLat[], stepM: number): SteppedLine {
  const points = line.slice(0, 1);
  const s = points.map(() => 0);
  for (const [lon, lat] of line.slice(1)) {
    const [fromLon, fromLat] = points.at(-1)!;
    const metres = distM(fromLon, fromLat, lon, lat);
    if (!(metres > SAME_M)) continue;
    const steps = Math.max(1, Math.ceil(metres / stepM));
    for (let i = 1; i <= steps; i++) {
      const share = i / steps;
      points.push([fromLon + share * (lon - fromLon), fromLat + share * (lat - fromLat)]);
      s.push(s.at(-1)! + metres / steps);
    }
  }
  return { points, s };
}

/** Means over the known heights `halfWinM` before and after. */
export function smoothHeights(
  h: ArrayLike<number>,
  s: ArrayLike<number>,
  halfWinM: number,
): number[] {
  let [from, to] = [0, 0];
  let [sum, n] = [0, 0];
  const count = (i: number, sign: 1 | -1) => {
    if (!Number.isFinite(h[i])) return;
    sum += sign * h[i]!;
    n += sign;
  };
  return Array.from({ length: h.length }, (_, i) => {
    while (to < h.length && s[to]! - s[i]! <= halfWinM) count(to++, 1);
    while (s[i]! - s[from]! > halfWinM) count(from++, -1);
    return Number.isFinite(h[i]) ? sum / n : Number.NaN;
  });
}
