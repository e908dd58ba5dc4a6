/*
 * Computes the distances to the shore once, for the whole Earth at two texels a degree, and checks
 * them at chosen places to within one texel.
 */
import { expect, test } from 'vitest';
import type { GeoBox } from '../../client/geo/rectangles.ts';
import { shoreDistances } from './shores.ts';

const WORLD: GeoBox = [-180, -90, 180, 90];
const PER_DEGREE = 2;
const distances = shoreDistances(WORLD, PER_DEGREE, 4);

test.each([
  ['Prague', 14.4, 50, 4],
  ['the Bay of Biscay', -5, 45.5, -4],
  ['a shore in Liguria', 8.9, 44.4, 0],
  ['Chukotka beyond the date line', -175.5, 66.5, 1],
  ['the south pole', 0, -89.9, 4],
  ['the north pole', 0, 89.9, -4],
  ['Lake Superior', -88, 47.7, -1],
])('%s lies inland or at sea', (_, lon, lat, texels) => {
  // Rows count from the north and hold 360 * 2 = 720 texels each.
  const at = Math.floor((90 - lat) * PER_DEGREE) * 720 + Math.floor((lon + 180) * PER_DEGREE);
  expect(Math.abs(distances[at] - texels)).toBeLessThanOrEqual(1);
});
