import { expect, test } from 'vitest';
import { SAMPLES, SEG } from '../../geo/mercator.ts';
import { heightTexture } from '../../ground/data-textures.ts';
import { joinTiles } from './beyond-edges.ts';

/** Codes tell tile, row and column. */
function tile(x: number, first: number) {
  const pairs = new Uint16Array(2 * SAMPLES * SAMPLES);
  for (let i = 0; i < SAMPLES * SAMPLES; i++) {
    pairs[2 * i] = first + 2 * i;
    pairs[2 * i + 1] = i % 2;
  }
  const tex = heightTexture(pairs, SAMPLES, SAMPLES);
  return { z: 10, x, y: 5, tex, scale: 0.1, offset: 0, pairs };
}

test('edges hold what lies beyond them, and their own water', () => {
  const [west, east] = [tile(7, 0), tile(8, 10)];
  joinTiles(east, (_, x, y) => (x === 7 && y === 5 ? west : null));
  const second = ({ pairs }: typeof west, row: number, column: number) =>
    pairs[2 * (row * SAMPLES + column) + 1];
  const code = (first: number, row: number, column: number) => first + 2 * (row * SAMPLES + column);
  expect(second(west, 3, SEG)).toBe(code(10, 3, 1) | ((3 * SAMPLES + SEG) % 2));
  expect(second(east, 4, 0)).toBe(code(0, 4, SEG - 1) | ((4 * SAMPLES) % 2));
  // Corners are left to the north and south, where no tile is.
  expect(second(east, 0, 0)).toBe(0);
});
