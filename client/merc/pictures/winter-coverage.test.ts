/*
 * Compiles one small winter index, then asks it about nodes at the listed levels, above them and
 * finer than them.
 */
import { expect, test } from 'vitest';
import { compileWinterCoverage, winterCoversNode } from './winter-coverage.ts';

const SOURCE = { id: 'winter', url: 'https://winter/{z}/{x}/{y}' };

test('winter pictures are known by lists and bitmaps; a damaged level has none', () => {
  const index = {
    tiles: {
      10: [[540, 360], '541/360'] as const,
      // Bits 0 and 9 of 3 x 4 tiles.
      17: { x0: 69_000, y0: 46_000, nx: 3, ny: 4, bits: btoa('\x80\x40') },
      12: { x0: 0, y0: 0, nx: 1, ny: 1, bits: 'not base64!' },
    },
  };
  const coverage = compileWinterCoverage(index);
  expect(compileWinterCoverage(index)).toBe(coverage);
  const covers = (z: number, x: number, y: number) => winterCoversNode(SOURCE, coverage, z, x, y);
  expect([covers(10, 540, 360), covers(10, 541, 360), covers(10, 542, 360)]).toEqual([
    true,
    true,
    false,
  ]);
  // The grid is three wide, so row 3, column 0 is index 3 * 3 + 0 = 9, a set bit; column 1 of row
  // 0 is index 1, a clear one.
  expect([
    covers(17, 69_000, 46_000),
    covers(17, 69_000, 46_003),
    covers(17, 69_001, 46_000),
  ]).toEqual([true, true, false]);
  // A finer node shows a part of the finest file.
  expect([covers(18, 138_001, 92_001), covers(18, 138_002, 92_001)]).toEqual([true, false]);
  // Level 12 cannot be decoded and so gets no test; 9 lies under the default lowest level of 10.
  expect([covers(12, 0, 0), covers(9, 270, 180)]).toEqual([false, false]);
});
