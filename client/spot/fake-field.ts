// Snow fields for tests, from depths in metres.

import { halfAt } from '../core/raster/half-float.ts';
import type { FieldEntry } from '../forecast/records.ts';

const EVERY_HALF = Uint16Array.from({ length: 65_536 }, (_, bits) => bits);

/** The half float nearest to a depth of at least 0, by search; no data for anything less. */
function halfOf(metres: number): number {
  if (!(metres >= 0)) return 0xbc00;
  let [low, high] = [0, 0x7bff];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (halfAt(EVERY_HALF, middle) < metres) low = middle + 1;
    else high = middle;
  }
  const below = Math.max(0, low - 1);
  const isBelow = metres - halfAt(EVERY_HALF, below) < halfAt(EVERY_HALF, low) - metres;
  return isBelow ? below : low;
}

export function halfField(
  w: number,
  h: number,
  depthAt: (col: number, row: number) => number,
  product = 'dezorozer_30m',
): FieldEntry {
  const u16 = Uint16Array.from({ length: w * h }, (_, i) =>
    halfOf(depthAt(i % w, Math.floor(i / w))),
  );
  return { u16, w, h, product, stats: null };
}
