import { expect, test } from 'vitest';
import { coverageMask } from './coverage-mask.ts';

test('a bit a tile becomes a byte a tile', () => {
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
