// Which elevations a band or a zone of a bulletin speaks of.
import { TREELINE_BAND_M } from './danger/danger-scale.ts';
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

/** Where a region's forest may end: the lowest height and the highest. What holds by either may hold at a place. */
export const treelinesAround = (treelineM: number): readonly number[] => [
  treelineM - TREELINE_BAND_M,
  treelineM + TREELINE_BAND_M,
];

export const mayHold = (range: ElevationRange, zM: number, treelineM: number): boolean =>
  treelinesAround(treelineM).some((edgeM) => holdsElevation(range, zM, edgeM));

/** Whether it holds there hangs on where the forest ends. */
export const isOpenAt = (range: ElevationRange, zM: number, treelineM: number): boolean =>
  new Set(treelinesAround(treelineM).map((edgeM) => holdsElevation(range, zM, edgeM))).size > 1;

/** Metres, from the valley's 0: what is said of a height changes at these alone. */
export function edgesOf(ranges: readonly ElevationRange[], treelineM: number): readonly number[] {
  const bounds = new Set(ranges.flatMap(({ lo, hi }) => [lo ?? 0, hi ?? 0]));
  const edges = [...bounds].flatMap((bound) =>
    bound === 'treeline' ? treelinesAround(treelineM) : [bound],
  );
  return [0, ...edges];
}

/** Whether some height lies in both. */
export function overlap(a: ElevationRange, b: ElevationRange, treelineM: number): boolean {
  const low = ({ lo }: ElevationRange) => boundM(lo, treelineM) ?? Number.NEGATIVE_INFINITY;
  const high = ({ hi }: ElevationRange) => boundM(hi, treelineM) ?? Number.POSITIVE_INFINITY;
  return low(a) < high(b) && low(b) < high(a);
}
