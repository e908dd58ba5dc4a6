// Two days of a cell's snow on one grid. Most of what a slope holds is wind's work within 120 m: a square of
// 30 m less the mean of the 120 m around it would tell that, and not what fell.

import { halfAt } from '../../core/raster/half-float.ts';
import { toHalf } from '../../core/raster/to-half.ts';
import type { FieldEntry } from '../../forecast/records.ts';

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
  const average = { u16, w, h, product, stats: null };
  averages.set(fine, average);
  return average;
}

const hasData = (half: number) => half < 0x8000;

function haveSameData(a: Uint16Array, b: Uint16Array): boolean {
  for (let i = 0; i < a.length; i++) if (hasData(a[i]) !== hasData(b[i])) return false;
  return true;
}

function onGroundOf(other: FieldEntry, field: FieldEntry): FieldEntry {
  const u16 = field.u16.map((half, i) => (hasData(other.u16[i]) ? half : NO_DATA));
  return { ...field, u16, stats: null };
}

/** Averages drawn from afar are to tell of the same ground on both days: squares that one lacks are left out. */
function onSharedGround(fieldA: FieldEntry, fieldB: FieldEntry): SnowPair {
  if (haveSameData(fieldA.u16, fieldB.u16)) return { fieldA, fieldB };
  return { fieldA: onGroundOf(fieldB, fieldA), fieldB: onGroundOf(fieldA, fieldB) };
}

/** Stations may correct a day by more than has fallen: only another corrected one tells of a change. */
export const areAlike = (a: FieldEntry, b: FieldEntry) => !a.isCorrected === !b.isCorrected;

/** Of two days' fields: a line asks for each of its points. */
const pairs = new WeakMap<FieldEntry, WeakMap<FieldEntry, SnowPair>>();

function makePair(fieldA: FieldEntry, fieldB: FieldEntry): SnowPair {
  if (!areAlike(fieldA, fieldB)) {
    const nothing = { ...fieldA, u16: fieldA.u16.map(() => NO_DATA), stats: null };
    return { fieldA: nothing, fieldB: nothing };
  }
  if (fieldA.w > fieldB.w) return onSharedGround(averageOn(fieldA, fieldB), fieldB);
  if (fieldB.w > fieldA.w) return onSharedGround(fieldA, averageOn(fieldB, fieldA));
  return onSharedGround(fieldA, fieldB);
}

export function onOneGrid(fieldA: FieldEntry, fieldB: FieldEntry): SnowPair {
  const known = pairs.get(fieldA)?.get(fieldB);
  if (known) return known;
  const pair = makePair(fieldA, fieldB);
  pairs.set(fieldA, (pairs.get(fieldA) ?? new WeakMap()).set(fieldB, pair));
  return pair;
}
