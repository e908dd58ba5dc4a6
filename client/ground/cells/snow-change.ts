// Two days of a cell's snow on one grid. Most of what a slope holds is wind's work within 120 m: a square of
// 30 m less the mean of the 120 m around it would tell that, and not what fell.
import type { FieldEntry } from '../../core/forecast-data.ts';
import { halfAt } from '../../core/raster/half-float.ts';
import { toHalf } from '../../core/raster/to-half.ts';

export interface SnowPair {
  /** The shown day's snow, and that of the day a change is counted from. */
  readonly fieldA: FieldEntry;
  readonly fieldB: FieldEntry;
}

const NO_DATA = toHalf(-1);

/** By the finer field: whoever asks again gets the same one, and draws nothing anew. */
const averages = new WeakMap<FieldEntry, FieldEntry>();

/** The mean of the pixels whose middle lies in each larger one, as far as they have data. */
function averageOn(fine: FieldEntry, { w, h, product }: FieldEntry): FieldEntry {
  const known = averages.get(fine);
  if (known?.w === w && known.h === h) return known;
  const sums = new Float32Array(w * h);
  const counts = new Uint16Array(w * h);
  for (let row = 0, from = 0; row < fine.h; row++) {
    const line = Math.floor(((row + 0.5) / fine.h) * h) * w;
    for (let col = 0; col < fine.w; col++, from++) {
      const depth = halfAt(fine.u16, from);
      if (!(depth >= 0)) continue;
      const to = line + Math.floor(((col + 0.5) / fine.w) * w);
      sums[to] += depth;
      counts[to]++;
    }
  }
  const u16 = Uint16Array.from(sums, (sum, i) => (counts[i] ? toHalf(sum / counts[i]) : NO_DATA));
  const average = { u16, w, h, product, stats: null, dead: false, dispose: () => {} };
  averages.set(fine, average);
  return average;
}

export function onOneGrid(fieldA: FieldEntry, fieldB: FieldEntry): SnowPair {
  if (fieldA.w > fieldB.w) return { fieldA: averageOn(fieldA, fieldB), fieldB };
  if (fieldB.w > fieldA.w) return { fieldA, fieldB: averageOn(fieldB, fieldA) };
  return { fieldA, fieldB };
}
