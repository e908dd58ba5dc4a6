import { expect, test } from 'vitest';
import { halfAt } from '../../core/raster/half-float.ts';
import { toHalf } from '../../core/raster/to-half.ts';
import type { FieldEntry } from '../../forecast/records.ts';
import { onOneGrid } from './snow-change.ts';

/** A square field of depths in metres, row by row from the north. */
const field = (depths: readonly number[]): FieldEntry => {
  const side = Math.sqrt(depths.length);
  const u16 = Uint16Array.from(depths, toHalf);
  const rest = { product: '', stats: null };
  return { u16, w: side, h: side, ...rest };
};

const depthsOf = ({ u16 }: FieldEntry) => Array.from(u16, (_, i) => halfAt(u16, i));

test('the finer day is averaged onto the squares of the coarser one, whichever it is', () => {
  // Wind has filled one of each four squares; one has no data, and so has a whole quarter.
  const fine = field([4, 0, 1, 1, 0, 0, 1, -1, 2, 2, -1, -1, 2, 2, -1, -1]);
  const coarse = field([0.5, 0.5, 0.5, -1]);
  const later = onOneGrid(fine, coarse);
  expect([depthsOf(later.fieldA), later.fieldB]).toEqual([[1, 1, 2, -1], coarse]);
  // What is drawn is told apart by the object, so it stays the same one.
  expect(onOneGrid(coarse, fine)).toEqual({ fieldA: coarse, fieldB: later.fieldA });
  expect(onOneGrid(coarse, fine).fieldB).toBe(later.fieldA);
  expect(onOneGrid(fine, fine).fieldA).toBe(fine);
});

test('a square without data on one day is left out of both', () => {
  const [day, before] = [field([3, 3, -1, 3]), field([1, -1, 1, 1])];
  const pair = onOneGrid(day, before);
  expect([depthsOf(pair.fieldA), depthsOf(pair.fieldB)]).toEqual([
    [3, -1, -1, 3],
    [1, -1, -1, 1],
  ]);
  expect(onOneGrid(day, before)).toBe(pair);
});

test('no square tells of a change from a plain day to one that stations have corrected', () => {
  const corrected = { ...field([1.6]), isCorrected: true };
  const { fieldA, fieldB } = onOneGrid(field([2]), corrected);
  expect([depthsOf(fieldA), depthsOf(fieldB)]).toEqual([[-1], [-1]]);
});
