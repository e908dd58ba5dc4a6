/*
 * Runs the search and the smoothing together on a tilted plane, where the right answer is known:
 * straight up if gentle, winding if steep. Both ends must come through unchanged.
 */
import { expect, test } from 'vitest';
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { METRES_PER_DEGREE } from '../ground/grid.ts';
import { boundsAround, findWay, type Manner, readTerrain } from './find-way.ts';
import { lengthM, smooth } from './smooth.ts';

const FOOT: LonLat = [11, 47];
const HEAD: LonLat = [11, 47.012];

/** A plane that rises to the north. */
function wayUp(riseAM: number, manner: Manner) {
  const heightM = (_lon: number, lat: number) => riseAM * (lat - FOOT[1]) * METRES_PER_DEGREE;
  const bounds = boundsAround([FOOT, HEAD], 900);
  const terrain = readTerrain({ heightM, isWater: () => false }, bounds, 40);
  const line = smooth(findWay(terrain, FOOT, HEAD, manner), 40);
  expect([line[0], line[line.length - 1]]).toEqual([FOOT, HEAD]);
  return { meanRise: heightM(...HEAD) / lengthM(line), lengthM: lengthM(line) };
}

const road: Manner = {
  // Rises up to 0.1 cost nothing extra; going straight up at 0.25 adds 40 × 0.15 = 6 a metre.
  grade: (rise) => 40 * Math.max(0, Math.abs(rise) - 0.1),
  slope: () => 0,
  turnM: 8,
};

test('a road goes straight where it is flat, and in hairpins where it is steep', () => {
  expect(wayUp(0.08, road).lengthM).toBeLessThan(1.1 * lengthM([FOOT, HEAD]));
  // Climbing at under 0.13 takes a line almost twice as long as the direct one.
  expect(wayUp(0.25, road).meanRise).toBeLessThan(0.13);
});
