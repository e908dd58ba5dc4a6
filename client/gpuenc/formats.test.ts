/*
 * Checks the sizes and offsets of mip levels, and the pixels of a halved picture, by plain
 * arithmetic without the compiled module.
 */
import { expect, test } from 'vitest';
import { boxDown, tileMipLayout } from './formats.ts';

test.each([
  [256, 256, 'bc1', 9, 43_704],
  [256, 256, 'astc-4x4', 9, 87_408],
  [256, 128, 'etc2-rgb', 9, 21_864],
  [4, 4, 'astc-4x4', 3, 48],
  [256, 256, 'raw', 0, 0],
  [0, 8, 'bc1', 0, 0],
])('%d x %d in %s: %d levels, %d bytes', (w, h, format, count, bytes) => {
  const levels = tileMipLayout(w, h, format);
  let end = 0;
  for (const { byteOffset, byteLength } of levels) {
    // Levels follow each other without gaps, so the last end is also the size of the buffer.
    expect(byteOffset).toBe(end);
    end += byteLength;
  }
  expect([levels.length, end]).toEqual([count, bytes]);
});

test('a smaller level holds rounded means, alpha too, without an odd last pixel', () => {
  const row = Uint8Array.of(10, 0, 255, 255, 13, 1, 254, 0, 99, 99, 99, 99);
  // With one row, each pixel counts twice: (10 + 13 + 10 + 13 + 2) >> 2 = 12.
  expect(boxDown(row, 3, 1)).toEqual({ rgba: Uint8Array.of(12, 1, 255, 128), w: 1, h: 1 });
  expect(boxDown(row.slice(0, 4), 1, 1).rgba).toEqual(row.slice(0, 4));
  const square = Uint8Array.of(0, 0, 0, 0, 1, 0, 0, 0, 2, 0, 0, 0, 3, 0, 0, 255);
  expect(boxDown(square, 2, 2).rgba).toEqual(Uint8Array.of(2, 0, 0, 64));
});
