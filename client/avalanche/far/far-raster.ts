// Packs the regions' raster for the far painting's texture, which also holds their colours. Runs in the
// worker, so it knows no textures.
import { LUT_ROWS } from '../../shading/avy-far.ts';
import type { OverviewRaster } from './region-raster.ts';

const MOST_THINNED = 64;

export interface FarRaster {
  /** w x h texels of four bytes; the colours' rows are still empty. */
  readonly data: Uint8Array<ArrayBuffer>;
  readonly w: number;
  readonly h: number;
  readonly rasW: number;
  readonly rasH: number;
  /** Regions plus 1. */
  readonly nCols: number;
}

/** Many phones take no wider texture than `maxW`. */
export function packFar(
  { idx, w: from, h }: Pick<OverviewRaster, 'idx' | 'w' | 'h'>,
  nReg: number,
  maxW = 4096,
): FarRaster {
  let k = 1;
  while (Math.max(Math.ceil(from / k), nReg + 1) > maxW && k < MOST_THINNED) k *= 2;
  const [rasW, rasH, nCols] = [Math.ceil(from / k), Math.ceil(h / k), nReg + 1];
  const w = Math.max(rasW, nCols);
  const data = new Uint8Array(w * (rasH + LUT_ROWS) * 4);
  // The one in its middle stands for all that a texel covers.
  const middle = (place: number, count: number) => Math.min(count - 1, place * k + (k >> 1));
  for (let row = 0; row < rasH; row++) {
    for (let column = 0; column < rasW; column++) {
      const region = idx[middle(row, h) * from + middle(column, from)];
      const to = (row * w + column) * 4;
      data[to] = region & 255;
      data[to + 1] = region >> 8;
    }
  }
  return { data, w, h: rasH + LUT_ROWS, rasW, rasH, nCols };
}
