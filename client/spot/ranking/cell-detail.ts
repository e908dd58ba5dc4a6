// A cell's snow above and below 2000 m, and its best pixel. Heights are the cell's own coarse ones, about
// 120 m apart. Depths in metres; pure.

import { halfAt } from '../../core/raster/half-float.ts';
import type { FieldEntry } from '../../forecast/records.ts';
import type { HeightEntry } from '../../ground/cells/cell-rasters.ts';
import type { SnowPair } from '../../ground/cells/snow-change.ts';
import { gainAt } from './fresh-snow.ts';

export interface Band {
  readonly mean: number;
  readonly n: number;
}

export interface CellDetail {
  readonly best: { readonly u: number; readonly v: number };
  /** Whether heights were there to tell above from below. */
  readonly hasHv: boolean;
  readonly above: Band | null;
  readonly below: Band | null;
}

const SPLIT_DM = 20_000;
/** Pixels from one sample to the next in the finest fields. */
const SAMPLES = 180;

interface Sum {
  n: number;
  total: number;
}

const band = ({ n, total }: Sum): Band | null => (n ? { mean: total / n, n } : null);

/** With a base day only gains count, as in the ranking; else all depths. Null without any. */
export function cellDetail(
  { fieldA, fieldB }: SnowPair | { readonly fieldA: FieldEntry; readonly fieldB: null },
  heights: Pick<HeightEntry, 'u16' | 'N'> | null,
): CellDetail | null {
  const { u16, w, h } = fieldA;
  const step = Math.max(1, Math.floor(Math.max(w, h) / SAMPLES));
  const above: Sum = { n: 0, total: 0 };
  const below: Sum = { n: 0, total: 0 };
  let most = -1;
  let best = { u: 0.5, v: 0.5 };
  for (let row = 0; row < h; row += step) {
    const v = (row + 0.5) / h;
    for (let col = 0; col < w; col += step) {
      const u = (col + 0.5) / w;
      const value = fieldB ? gainAt({ fieldA, fieldB }, row, col) : halfAt(u16, row * w + col);
      if (!(fieldB ? value > 0 : value >= 0)) continue;
      if (value > most) {
        most = value;
        best = { u, v };
      }
      if (!heights) continue;
      const { N } = heights;
      const dm = heights.u16[Math.round(v * N) * (N + 1) + Math.round(u * N)];
      if (!dm) continue;
      const side = dm >= SPLIT_DM ? above : below;
      side.n++;
      side.total += value;
    }
  }
  if (most < 0) return null;
  return { best, hasHv: heights !== null, above: band(above), below: band(below) };
}
