// A drawn line as evenly spaced samples that keep its shape.
import type { LonLat } from '../../geo/lon-lat.ts';
import { alongM, distM, lengthM } from './distance.ts';
import { lonsAndLats } from './polyline.ts';

export interface DenseLine {
  /** Degrees, one entry a sample. */
  readonly lon: Float64Array;
  readonly lat: Float64Array;
  /** Horizontal metres from the first sample. */
  readonly s: Float64Array;
  /** The whole length in metres. */
  readonly L: number;
}

/**
 * Spacing for a line of `length` metres and `n` vertices that leaves room for all of them. A line
 * recorded as densely as `maxN` keeps only the vertices that lie far enough apart.
 */
function stepFor(length: number, n: number, step: number, maxN: number): number {
  const thinned = (2 * length) / Math.max(1, maxN - 2);
  return Math.max(step, n < maxN ? Math.min(length / (maxN - n), thinned) : thinned);
}

/** Samples about `step` metres apart, at most `maxN` of them. */
export function densify(
  lon: ArrayLike<number>,
  lat: ArrayLike<number>,
  step: number,
  maxN = 4000,
): DenseLine {
  const n = lon.length;
  const lons: number[] = [];
  const lats: number[] = [];
  if (n > 0) {
    const spacing = stepFor(lengthM({ lon, lat }), n, step, maxN);
    let keptLon = lon[0]!;
    let keptLat = lat[0]!;
    lons.push(keptLon);
    lats.push(keptLat);
    for (let i = 1; i < n; i++) {
      const nextLon = lon[i]!;
      const nextLat = lat[i]!;
      const gap = distM(keptLon, keptLat, nextLon, nextLat);
      if (gap < 0.5 * spacing && i < n - 1) continue;
      const pieces = gap >= 1.5 * spacing ? Math.ceil(gap / spacing) : 1;
      for (let j = 1; j < pieces; j++) {
        lons.push(keptLon + ((nextLon - keptLon) * j) / pieces);
        lats.push(keptLat + ((nextLat - keptLat) * j) / pieces);
      }
      lons.push(nextLon);
      lats.push(nextLat);
      keptLon = nextLon;
      keptLat = nextLat;
    }
  }
  const s = alongM({ lon: lons, lat: lats });
  return { lon: Float64Array.from(lons), lat: Float64Array.from(lats), s, L: s.at(-1) ?? 0 };
}

export function densifyPoints(line: readonly LonLat[], step: number, maxN?: number): DenseLine {
  const { lon, lat } = lonsAndLats(line);
  return densify(lon, lat, step, maxN);
}
