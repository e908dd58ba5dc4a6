import type { ProductIndex } from '../../forecast/records.ts';

/** The 30 m snow close by and the 120 m snow farther out, or whichever of them has the cell. */
export function pickField(
  fine: ProductIndex | null,
  coarse: ProductIndex | null,
  nearEnough: boolean,
  cell: string,
): ProductIndex | null {
  const [first, second] = nearEnough ? [fine, coarse] : [coarse, fine];
  if (first?.cellSet?.has(cell)) return first;
  return second?.cellSet?.has(cell) ? second : null;
}
