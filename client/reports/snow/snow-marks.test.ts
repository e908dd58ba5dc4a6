/*
 * Pins down how the four depths are seeded from a forecast, pushed about by a change, and stepped
 * from blank. Each table row is a compact tuple that a small helper turns into named marks before
 * comparing. The expected values hold the limits of 400 cm for depth and 150 cm for pow, so
 * changing those breaks rows here.
 */
import { expect, test } from 'vitest';
import { type Mark, markOr, type SnowMarks, seedSnow, setMark } from './snow-marks.ts';

type Row = readonly [you: number | null, lo: number | null, hi: number | null, pow: number | null];
const marks = ([you, lo, hi, pow]: Row): SnowMarks => ({ you, lo, hi, pow });

// The forecast is bounded before the spread is added: 420 becomes 400, so the minimum is 390 and
// not 400.
test.each<[cm: number | null, marks: Row]>([
  [187.6, [188, 178, 198, null]],
  [4, [4, 0, 14, null]],
  [420, [400, 390, 400, null]],
  [0, [0, 0, 10, null]],
  [null, [null, null, null, null]],
])('a forecast of %s cm starts at %j', (cm, start) => {
  expect(seedSnow(cm)).toEqual(marks(start));
});

// The changed mark wins and the others give way: pow set to 60 lifts here from 40 and the maximum
// from 50.
test.each<[before: Row, mark: Mark, cm: number, after: Row]>([
  [[120, 110, 130, null], 'lo', 150, [150, 150, 150, null]],
  [[120, 110, 130, 20], 'hi', 0, [0, 0, 0, 0]],
  [[40, 30, 50, null], 'pow', 60, [60, 30, 60, 60]],
  [[40, null, null, 30], 'you', 10, [10, null, null, 10]],
  [[120, 110, 130, null], 'you', 90, [90, 90, 130, null]],
  [[null, 100, 120, null], 'hi', 80, [null, 80, 80, null]],
  [[null, 100, 120, null], 'lo', 140, [null, 140, 140, null]],
  [[300, null, null, null], 'pow', 300, [300, null, null, 150]],
  [[300, null, null, null], 'you', 401, [400, null, null, null]],
])('%j with %s at %i becomes %j', (before, mark, cm, after) => {
  expect(setMark(marks(before), mark, cm)).toEqual(marks(after));
});

test('a blank mark steps from a usual depth', () => {
  const blank = seedSnow(null);
  expect([markOr(blank, 'you'), markOr(blank, 'pow')]).toEqual([50, 25]);
  expect(markOr({ ...blank, you: 8 }, 'pow')).toBe(8);
});
