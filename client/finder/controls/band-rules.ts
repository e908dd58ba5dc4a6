// Heights on a column, and how much skiing lies at each. Pure.
import { fracOf, type Scale } from './range-rules.ts';

export interface HeightAxis {
  readonly min: number;
  readonly max: number;
}

/** A range of heights in metres, and how much lies in it. */
export type WeighedHeights = readonly [lo: number, hi: number, weight: number];

/** Where a height stands, as a fraction of the column from its top. */
export const yFrac = (heightM: number, scale: Scale): number => 1 - fracOf(heightM, scale);

/**
 * How much lies at each height, bottom bin first, of the fullest bin. A range's weight is spread evenly over its
 * heights; what lies outside the axis counts nowhere.
 */
export function binElevations(
  entries: readonly WeighedHeights[],
  { min, max }: HeightAxis,
  bins: number,
): number[] {
  const sums = new Array<number>(bins).fill(0);
  const binM = (max - min) / bins;
  if (!(binM > 0)) return sums;
  const binOf = (heightM: number) => Math.floor((heightM - min) / binM);
  for (const [lo, hi, weight] of entries) {
    if (hi === lo) {
      // The top of the axis belongs to the highest bin.
      const bin = lo === max ? bins - 1 : binOf(lo);
      if (bin >= 0 && bin < bins) sums[bin] += weight;
      continue;
    }
    for (let bin = Math.max(0, binOf(lo)); bin < bins && min + bin * binM < hi; bin++) {
      const from = min + bin * binM;
      sums[bin] += (weight * (Math.min(hi, from + binM) - Math.max(lo, from))) / (hi - lo);
    }
  }
  const most = Math.max(...sums);
  return most > 0 ? sums.map((sum) => sum / most) : sums;
}
