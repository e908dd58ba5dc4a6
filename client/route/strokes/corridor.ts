// Strokes joined into one line of samples, in the order in which they were drawn.
import type { LonLat } from '../../geo/lon-lat.ts';
import { densify } from '../line/densify.ts';
import { distM } from '../line/distance.ts';
import { type PaintSample, paintedOver } from './painted-over.ts';

/** First and last sample, both included. */
export interface SampleRange {
  readonly i0: number;
  readonly i1: number;
}

/**
 * The samples of a stroke lie side by side, but for those of a later one that was painted over it. Between two strokes a
 * connector may bridge the gap.
 */
export interface PaintedCorridor {
  readonly n: number;
  /** Degrees, in travel order. */
  readonly lon: Float64Array;
  readonly lat: Float64Array;
  /** Metres over the ground from the first sample. */
  readonly s: Float64Array;
  /** Metres: the brush's radius, on a connector the mean of its two strokes'. */
  readonly rad: Float64Array;
  /** 1 on a stroke, 0 on a connector. */
  readonly paint: Uint8Array;
  /** Which stroke the sample is of, -1 on a connector. */
  readonly seg: Int32Array;
  /** One for each stroke, null where it has no samples, or later ones have taken the place of all. */
  readonly ranges: readonly (SampleRange | null)[];
}

/** A stroke as stored: files of others may lack its path. */
export interface PaintedStroke {
  readonly path?: readonly LonLat[] | null;
  /** Metres on the ground. */
  readonly radius: number;
}

/** Ends of strokes this close, in metres, are one place. */
const TOUCHING_M = 1;

/** Samples `step` metres apart, at most `maxN` a stroke. */
export function linkStrokes(
  strokes: readonly PaintedStroke[],
  { step = 25, maxN = 1500 }: { step?: number; maxN?: number } = {},
): PaintedCorridor {
  const samples: (PaintSample & { readonly stroke: number })[] = [];

  function connectTo({ lon, lat, rad }: PaintSample): void {
    const last = samples.at(-1)!;
    const gap = distM(last.lon, last.lat, lon, lat);
    if (gap <= TOUCHING_M) return;
    const parts = Math.round(gap / step);
    for (let i = 1; i < parts; i++) {
      const t = i / parts;
      samples.push({
        lon: last.lon + (lon - last.lon) * t,
        lat: last.lat + (lat - last.lat) * t,
        rad: (last.rad + rad) / 2,
        stroke: -1,
      });
    }
  }

  for (const [stroke, { path, radius }] of strokes.entries()) {
    if (!path || path.length < 2) continue;
    const [lons, lats] = [path.map(([each]) => each), path.map(([, each]) => each)];
    const line = densify(lons, lats, step, maxN);
    const own = Array.from(line.lon, (lon, i) => ({ lon, lat: line.lat[i]!, rad: radius, stroke }));
    const under = paintedOver(samples, own);
    if (under) {
      samples.splice(under[0], under[1] - under[0] + 1, ...own);
      continue;
    }
    if (samples.length) connectTo(own[0]!);
    samples.push(...own);
  }

  const n = samples.length;
  const lon = Float64Array.from(samples, (each) => each.lon);
  const lat = Float64Array.from(samples, (each) => each.lat);
  const seg = Int32Array.from(samples, (each) => each.stroke);
  const s = new Float64Array(n);
  for (let i = 1; i < n; i++) s[i] = s[i - 1]! + distM(lon[i - 1]!, lat[i - 1]!, lon[i]!, lat[i]!);
  return {
    n,
    lon,
    lat,
    s,
    rad: Float64Array.from(samples, (each) => each.rad),
    paint: Uint8Array.from(seg, (stroke) => (stroke < 0 ? 0 : 1)),
    seg,
    ranges: strokes.map((_, stroke) => {
      const i0 = seg.indexOf(stroke);
      return i0 < 0 ? null : { i0, i1: seg.lastIndexOf(stroke) };
    }),
  };
}
