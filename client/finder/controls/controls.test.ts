/*
 * Pins down the number work under the sliders and the aspect rose with small tables of input and
 * result, without touching a page.
 */
import { expect, test } from 'vitest';
import { binElevations, yFrac } from './band-rules.ts';
import { octantAt, petalPath } from './petals.ts';
import { keyValue, movePair, nearestThumb, snapTo, typedValue } from './range-rules.ts';

const METRES = { min: 0, max: 2400, step: 50 };
const HOURS = { min: 0, max: 12, step: 0.5 };

// Steps count from `min`, not from zero: 2170 is 20.8 steps of 50 above 1130, which rounds to 21
// and gives 2180.
test.each([
  [0.25, HOURS, 0.5],
  [1.6, { min: 0, max: 12, step: 0.1 }, 1.6],
  [-3, { min: 0, max: 10 }, 0],
  [2612, METRES, 2400],
  [2170, { min: 1130, max: 2870, step: 50 }, 2180],
  [7.6, { min: 0, max: 10, step: 0 }, 8],
])('%s on %o snaps to %s', (value, scale, snapped) => {
  expect(snapTo(value, scale)).toBe(snapped);
});

test('thumbs stop before each other', () => {
  expect(movePair([500, 1000], 0, 990, METRES)).toEqual([950, 1000]);
  expect(movePair([500, 1000], 1, 0, METRES)).toEqual([500, 550]);
  expect(movePair([500, 1000], 0, 1200, { ...METRES, gap: 0 })).toEqual([1000, 1000]);
});

// Where both thumbs share a value the side decides: a press below it takes the lower one, any
// other the upper.
test.each([
  [500, 500, 400, 0],
  [500, 500, 500, 1],
  [0, 1000, 500, 1],
  [0, 1000, 499, 0],
] as const)('of %s and %s, a press at %s takes thumb %s', (lo, hi, at, which) => {
  expect(nearestThumb([lo, hi], at)).toBe(which);
});

test.each([
  ['ArrowUp', false, 650],
  ['ArrowLeft', true, 100],
  ['PageDown', false, 100],
  ['End', false, 2400],
  ['a', false, null],
])('%s (shift: %s) moves 600 to %s', (key, shift, value) => {
  expect(keyValue(key, 600, METRES, shift)).toBe(value);
});

// The step tells what a separator means: "1,200" is 1200 in steps of 50 but 1.2 in steps of 0.5.
test.each([
  ['1,200 m', 50, 1200],
  ['1.200', 50, 1200],
  ['1,200', 0.5, 1.2],
  ['1,5', 0.5, 1.5],
  ['1850,5', 50, 1850.5],
  [' 2 150 m ', 50, 2150],
  ['12,00', 50, 12],
  ['abc', 1, null],
  ['1.2.3', 1, null],
  ['', 1, null],
])('"%s" typed for steps of %s is %s', (text, step, value) => {
  expect(typedValue(text, step)).toBe(value);
});

test('skiing is spread over the heights that it spans, and the fullest bin is whole', () => {
  const axis = { min: 1000, max: 2000 };
  const bins = binElevations(
    [
      [1250, 2250, 400],
      [1500, 1500, 50],
      [2000, 2000, 100],
    ],
    axis,
    4,
  );
  // Bins of 250 m collect 0, 100, 100 + 50 and 100 + 100, then are divided by 200. The first range
  // loses the quarter of its weight that lies above 2000 m.
  expect(bins).toEqual([0, 0.5, 0.75, 1]);
  expect(binElevations([], axis, 3)).toEqual([0, 0, 0]);
  expect([1000, 2000].map((heightM) => yFrac(heightM, axis))).toEqual([1, 0]);
});

test.each([
  [0, -1, 0],
  [1, -1, 1],
  [1, 0, 2],
  [0, 1, 4],
  [-1, 0, 6],
  [-0.01, -1, 0],
])('a point at %s, %s from the middle lies on petal %s', (dx, dy, octant) => {
  expect(octantAt(dx, dy)).toBe(octant);
});

test('a petal points its way, up the screen for north', () => {
  // A gap of 45 degrees leaves a petal no width, so both corners fall on its middle line and the
  // numbers stay round.
  expect(petalPath(2, 60, 60, 10, 20, 45)).toBe(
    'M80 60A20 20 0 0 1 80 60L70 60A10 10 0 0 0 70 60Z',
  );
  expect(petalPath(0, 12, 12, 4, 8, 45)).toMatch(/^M12 4A/);
});
