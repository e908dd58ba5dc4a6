/*
 * Pins the split: 3.95 itself goes east, and NaN, failing both comparisons, falls back to the
 * first row.
 */
import { expect, test } from 'vitest';
import { regionOfLon } from './regions.ts';

test.each([
  [11.4, 'alps'],
  [3.95, 'alps'],
  [3.949, 'pyrenees'],
  [Number.NaN, 'alps'],
])('longitude %d lies in the %s', (lon, region) => {
  expect(regionOfLon(lon)).toBe(region);
});
