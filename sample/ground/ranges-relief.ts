// Heights of the land around the mountain ranges about every 9 km, surveyed point by point: a ridge here, a
// valley there.
import { readGreys } from './greys.ts';
import type { Grid } from './grid.ts';
import picture from './ranges-relief.png?inline';

// As `scripts/world-relief.mjs` writes them.
const PER_DEGREE = 12;
const [WEST, SOUTH, EAST, NORTH] = [-7, 39, 19, 52];
const STEP_M = 16;

export function readRangesRelief(): Grid {
  const cols = (EAST - WEST) * PER_DEGREE + 1;
  const rows = (NORTH - SOUTH) * PER_DEGREE + 1;
  const values = Float32Array.from(readGreys(picture, cols), (code) => STEP_M * code);
  const [stepLon, stepLat] = [1 / PER_DEGREE, 1 / PER_DEGREE];
  return { w: WEST, n: NORTH, stepLon, stepLat, cols, rows, values };
}
