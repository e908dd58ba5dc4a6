import { halfAt } from '../core/raster/half-float.ts';
import type { FieldEntry } from './records.ts';

const pixel = (share: number, count: number) =>
  Math.min(count - 1, Math.max(0, Math.floor(share * count)));

/**
 * Metres, NaN for no data. `u` and `v` are shares of the cell from its west and its north edge. Also of a field
 * that the cache has let go: its pixels are still those of that day.
 */
export function fieldAtUV(field: FieldEntry | null | undefined, u: number, v: number): number {
  if (!field) return Number.NaN;
  const { u16, w, h } = field;
  const depth = halfAt(u16, pixel(v, h) * w + pixel(u, w));
  return depth >= 0 ? depth : Number.NaN;
}
