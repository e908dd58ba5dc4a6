/*
 * Checks the arithmetic both ways, from column and row to corners and from a point back to its
 * square.
 */
import { expect, test } from 'vitest';
import { pixelAtWorld, pixelSquare } from './model-square.ts';

/**
 * Squares are 7200 / 360 = 20 wide and 10 800 / 360 = 30 deep.
 */
const CELL = [1000, 2000, 7200, 10_800] as const;

test('a point lies in the square of its column and row', () => {
  expect(pixelSquare(2, 3, CELL)).toEqual([1040, 2090, 1060, 2120]);
  expect(pixelAtWorld(1059.9, 2119.9, CELL)).toEqual({ col: 2, row: 3 });
  expect(pixelAtWorld(1000, 2000, CELL)).toEqual({ col: 0, row: 0 });
});

test.each([
  [8200, 3000],
  [999, 3000],
  [2000, 12_800],
  [2000, 1999],
])('%i, %i lies in no square', (x, z) => {
  expect(pixelAtWorld(x, z, CELL)).toBeNull();
});
