// Which elevations a band or a zone of a bulletin speaks of.
import type { ElevationBound } from './day-file.ts';

export interface ElevationRange {
  readonly lo?: ElevationBound;
  readonly hi?: ElevationBound;
}

export const hasBound = ({ lo, hi }: ElevationRange) => lo != null || hi != null;

/** Metres; nothing for no bound. */
export const boundM = (bound: ElevationBound | undefined, treelineM: number) =>
  bound === 'treeline' ? treelineM : (bound ?? undefined);

/**
 * From `lo` up to, but not at, `hi`. A range with a bound holds no place of unknown elevation, and
 * one that ends at an unknown treeline (NaN) holds nothing.
 */
export function holdsElevation(range: ElevationRange, zM: number, treelineM: number): boolean {
  if (!hasBound(range)) return true;
  const low = boundM(range.lo, treelineM) ?? Number.NEGATIVE_INFINITY;
  const high = boundM(range.hi, treelineM) ?? Number.POSITIVE_INFINITY;
  return zM >= low && zM < high;
}

/** Whether some height lies in both. */
export function overlap(a: ElevationRange, b: ElevationRange, treelineM: number): boolean {
  const low = ({ lo }: ElevationRange) => boundM(lo, treelineM) ?? Number.NEGATIVE_INFINITY;
  const high = ({ hi }: ElevationRange) => boundM(hi, treelineM) ?? Number.POSITIVE_INFINITY;
  return low(a) < high(b) && low(b) < high(a);
}
