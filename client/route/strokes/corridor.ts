// Strokes joined into one line of samples, in the order in which they were drawn.
import type { LonLat } from '../../geo/lon-lat.ts';
import { densifyPoints } from '../line/densify.ts';
import { alongM, distM } from '../line/distance.ts';

/** First and last sample, both included. */
export interface SampleRange {
  readonly i0: number;
  readonly i1: number;
}

/** The samples of a stroke lie side by side; between two strokes a connector may bridge the gap. */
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
  /** One for each stroke, null where it has no samples. */
  readonly ranges: readonly (SampleRange | null)[];
}

/** A stroke as stored: files of others may lack its path. */
export interface PaintedStroke {
  readonly path?: readonly LonLat[] | null;
  /** Metres on the ground. */
  readonly radius: number;
}

/** Metres at the paint's ends that are the hand coming to rest. */
export const tailM = (radius: number): number => Math.max(150, 2 * radius);

/** Whether paint goes home in the end: to where it, or what was before it, has `begun`. */
export function comesBack(paint: PaintedCorridor, begun = paint): boolean {
  const awayM = ({ lon, lat }: PaintedCorridor, i: number) =>
    distM(lon[i]!, lat[i]!, begun.lon[0]!, begun.lat[0]!);
  const last = paint.n - 1;
  const hasLeft = (line: PaintedCorridor) =>
    line.rad.some((radius, i) => awayM(line, i) > tailM(radius));
  return awayM(paint, last) <= paint.rad[last]! && (hasLeft(begun) || hasLeft(paint));
}

/** Ends of strokes this close, in metres, are one place. */
const TOUCHING_M = 1;

/** Samples `step` metres apart, at most `maxN` a stroke. */
export function linkStrokes(
  strokes: readonly PaintedStroke[],
  { step = 25, maxN = 1500 }: { step?: number; maxN?: number } = {},
): PaintedCorridor {
  const lon: number[] = [];
  const lat: number[] = [];
  const rad: number[] = [];
  const seg: number[] = [];
  function add(x: number, y: number, radius: number, stroke: number): void {
    lon.push(x);
    lat.push(y);
    rad.push(radius);
    seg.push(stroke);
  }

  function connectTo(x: number, y: number, radius: number): void {
    const [x0, y0, radius0] = [lon.at(-1)!, lat.at(-1)!, rad.at(-1)!];
    const gap = distM(x0, y0, x, y);
    if (gap <= TOUCHING_M) return;
    const parts = Math.round(gap / step);
    for (let i = 1; i < parts; i++) {
      const t = i / parts;
      add(x0 + (x - x0) * t, y0 + (y - y0) * t, (radius0 + radius) / 2, -1);
    }
  }

  const ranges = strokes.map(({ path, radius }, index) => {
    if (!path || path.length < 2) return null;
    const line = densifyPoints(path, step, maxN);
    if (lon.length) connectTo(line.lon[0]!, line.lat[0]!, radius);
    const i0 = lon.length;
    for (const [i, each] of line.lon.entries()) add(each, line.lat[i]!, radius, index);
    return { i0, i1: lon.length - 1 };
  });

  return {
    n: lon.length,
    lon: Float64Array.from(lon),
    lat: Float64Array.from(lat),
    s: alongM({ lon, lat }),
    rad: Float64Array.from(rad),
    paint: Uint8Array.from(seg, (stroke) => (stroke < 0 ? 0 : 1)),
    seg: Int32Array.from(seg),
    ranges,
  };
}
