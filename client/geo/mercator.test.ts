/*
 * Checks tile numbering, family relations, shared height samples and ground resolution, mostly
 * around one Alpine tile at level 13.
 */
import { expect, test } from 'vitest';
import {
  ancestorAt,
  childrenOf,
  gridResM,
  groundResM,
  nid,
  parentOf,
  roundGroundRes,
  sampleLonLat,
  sourceResM,
  subRect,
  tileBounds,
  tileOf,
} from './mercator.ts';

test('tile numbers stay inside the pyramid', () => {
  // Longitude 180 would give column 32 and the pole a negative row; both are clamped into 0 to 31.
  expect(tileOf(180, 90, 5)).toEqual([31, 0]);
  expect(tileOf(-180, -90, 5)).toEqual([0, 31]);
  expect(tileBounds(0, 0, 0).n).toBeCloseTo(85.0511, 4);
  expect(tileOf(11.1195, 46.9963, 13)).toEqual([4349, 2881]);
});

test('children find their parent and their place in it', () => {
  for (const child of childrenOf(13, 4349, 2881))
    expect(parentOf(...child)).toEqual([13, 4349, 2881]);
  expect(parentOf(0, 0, 0)).toBeNull();
  expect(subRect(14, 8701, 5763, 13)).toEqual([0.5, 0.5, 0.5, 0.5]);
  expect(ancestorAt(18, 139168, 92204, 13)).toEqual([13, 4349, 2881]);
  // 262,143 is 2^18 − 1, the highest index at level 18, where the number's fields are full.
  expect(nid(18, 262143, 262143)).not.toBe(nid(17, 0, 0));
});

test('neighbouring height tiles sample the same points on their common edge', () => {
  // Sample 128 of one tile and sample 0 of the next reduce to the same lattice integer, so
  // equality is exact, without tolerance.
  expect(sampleLonLat(13, 4349, 2881, 128, 40)).toEqual(sampleLonLat(13, 4350, 2881, 0, 40));
  expect(sampleLonLat(13, 4349, 2881, 40, 128)).toEqual(sampleLonLat(13, 4349, 2882, 40, 0));
});

// Rounding goes by ratio: 1.63 is nearer to 2 (1.23 times) than to 1 (1.63 times).
test.each([
  [12, 26.06, 52.12, 52.12, 30],
  [13, 13.03, 26.07, 30, 10],
  [16, 1.63, 3.26, 5, 2],
  [18, 0.41, 0.81, 0.81, 0.5],
])('resolution at 47 degrees north, level %d', (z, picture, grid, source, rounded) => {
  expect(groundResM(z, 47)).toBeCloseTo(picture, 1);
  expect(gridResM(z, 47)).toBeCloseTo(grid, 1);
  expect(sourceResM(z, gridResM(z, 47))).toBeCloseTo(source, 1);
  expect(roundGroundRes(groundResM(z, 47))).toBe(rounded);
});
