// How much new snow fell on a cell: one walk over the shown day's snow beside that of the base day. Only
// gains count: where it snowed, not where the pack settled. Depths in metres; pure.
import { halfAt } from '../../core/raster/half-float.ts';
import type { SnowPair } from '../../ground/cells/snow-change.ts';
import type { FreshCell } from '../../map/ports/snow-ranking.ts';

export type FreshStats = Omit<FreshCell, 'tile'>;

/** One a millimetre. */
const FRESH_BINS = 6001;
const freshHist = new Uint32Array(FRESH_BINS);

/** Larger fields are sampled in every second row and column. */
const FULL_PX = 180;

/** Less is left over where one day was averaged to the other's squares. */
const LEAST_M = 0.0005;

/** NaN where either day has no data. */
export function gainAt({ fieldA, fieldB }: SnowPair, row: number, col: number): number {
  const at = row * fieldA.w + col;
  const depth = halfAt(fieldA.u16, at);
  const before = halfAt(fieldB.u16, at);
  if (!(depth >= 0 && before >= 0)) return Number.NaN;
  return Math.abs(depth - before) < LEAST_M ? 0 : depth - before;
}

/** The least value that nine tenths of the counted ones do not pass. */
function ninetieth(count: number): number {
  const wanted = Math.ceil(0.9 * count);
  let total = 0;
  for (let mm = 0; mm < FRESH_BINS; mm++) {
    total += freshHist[mm];
    if (total >= wanted) return mm / 1000;
  }
  return 0;
}

export function freshOf(days: SnowPair): FreshStats {
  const { w, h } = days.fieldA;
  const step = w > FULL_PX || h > FULL_PX ? 2 : 1;
  freshHist.fill(0);
  let n = 0;
  let sumMm = 0;
  let max = 0;
  let at: readonly [row: number, col: number] | null = null;

  for (let row = 0; row < h; row += step) {
    for (let col = 0; col < w; col += step) {
      const gain = gainAt(days, row, col);
      if (!(gain > 0)) continue;
      const mm = Math.min(FRESH_BINS - 1, Math.round(1000 * gain));
      freshHist[mm]++;
      sumMm += mm;
      n++;
      if (gain > max) {
        max = gain;
        at = [row, col];
      }
    }
  }

  // The best pixel may be one that was skipped.
  if (step > 1 && at) {
    const [midRow, midCol] = at;
    for (let row = Math.max(0, midRow - 1); row <= Math.min(h - 1, midRow + 1); row++) {
      for (let col = Math.max(0, midCol - 1); col <= Math.min(w - 1, midCol + 1); col++) {
        const gain = gainAt(days, row, col);
        if (!(gain > max)) continue;
        max = gain;
        at = [row, col];
      }
    }
  }

  return {
    n,
    mean: n ? sumMm / n / 1000 : 0,
    p90: n ? ninetieth(n) : 0,
    max,
    best: at && { u: (at[1] + 0.5) / w, v: (at[0] + 0.5) / h },
  };
}
