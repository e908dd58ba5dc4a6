import { expect, test } from 'vitest';
import { displacementMap } from './displacement-map.ts';

/** Pixels by which the map's point at x, y is moved, right and down. */
function shiftAt(
  { pixels, width, scale }: ReturnType<typeof displacementMap>,
  x: number,
  y: number,
) {
  const at = 4 * (y * width + x);
  return [0, 1].map((channel) => ((pixels[at + channel] - 128) / 127) * (scale / 2));
}

test('a button bends its rim inward, ever less, and leaves its middle and what lies around it', () => {
  const map = displacementMap(44, 44, 22, 1);
  expect(map.scale).toBeCloseTo(20.52, 1);
  const rightward = [0, 1, 2, 5, 9, 14, 21].map((x) => Math.round(shiftAt(map, x, 22)[0]));
  expect(rightward).toEqual([10, 7, 6, 4, 2, 0, 0]);
  // The mirrored rim, then the bend, alike from all sides.
  expect(shiftAt(map, 43 - 5, 22)[0]).toBeCloseTo(-shiftAt(map, 5, 22)[0], 0);
  expect(shiftAt(map, 22, 5)[1]).toBeCloseTo(shiftAt(map, 5, 22)[0], 0);
  expect(shiftAt(map, 1, 1)).toEqual([0, 0]);
});

test('finer screens get a finer map of the same bend', () => {
  const [coarse, fine] = [1, 3].map((k) => displacementMap(100, 40, 12, 0.5, k));
  expect([fine.width, fine.height, fine.scale]).toEqual([300, 120, coarse.scale]);
  expect(shiftAt(fine, 13, 60)[0]).toBeCloseTo(shiftAt(coarse, 4, 20)[0], 0);
});
