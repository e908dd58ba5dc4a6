/*
 * Checks how packed bits unfold into a mask and how its border fades.
 */
import { expect, test } from 'vitest';
import { coverageMask, softBorder } from './coverage-mask.ts';

test('a bit a tile becomes a byte a tile', () => {
  // 0xa4 is 10100100, read from the highest bit: 1, 0, 1, then 0, 0, 1.
  const bits = btoa('\xa4');
  expect(coverageMask({ nx: 3, ny: 2, bits })).toEqual({
    w: 3,
    h: 2,
    mask: Uint8Array.of(255, 0, 255, 0, 0, 255),
  });
  for (const malformed of [{ nx: 0, bits }, {}, { bits: '<html>' }]) {
    expect(coverageMask({ nx: 3, ny: 2, ...malformed })).toBeNull();
  }
});

test('the winter look falls off toward tiles without pictures', () => {
  const side = 9;
  const mask = new Uint8Array(side * side).fill(255);
  mask[0] = 0;
  const soft = softBorder(mask, side, side);
  const row = (y: number) => [...soft.subarray(y * side, (y + 1) * side)];
  // Column 0 lies 1 from the outside: 255 * 1 / 4 = 63.75, cut to 63.
  expect(row(4)).toEqual([63, 127, 191, 255, 255, 255, 191, 127, 63]);
  expect(row(0).slice(0, 2)).toEqual([0, 63]);
});
