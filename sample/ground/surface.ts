// The ground between the samples of a relief.
import { bicubic, bilinear, EAST_M, type Grid, METRES_PER_DEGREE } from './grid.ts';
import { noise } from './noise.ts';

export function surfaceM(grid: Grid, lon: number, lat: number): number {
  const x = (lon - grid.w) / grid.stepLon;
  const y = (grid.n - lat) / grid.stepLat;
  return bicubic(grid, x, y) + finestM(grid, x, y, lon * EAST_M, lat * METRES_PER_DEGREE);
}

/** Ribs and boulders smaller than the samples: the rougher, the steeper the ground. */
function finestM(grid: Grid, x: number, y: number, eastM: number, northM: number): number {
  const stepM = grid.stepLat * METRES_PER_DEGREE;
  const here = bilinear(grid, x, y);
  const rise = Math.hypot(bilinear(grid, x + 1, y) - here, bilinear(grid, x, y + 1) - here) / stepM;
  const rough = Math.min(1, Math.max(0, (rise - 0.25) / 0.55)) ** 2;
  const ribs = 0.35 - Math.abs(noise(eastM / 95, northM / 95, 71));
  const blocks = noise(eastM / 41, northM / 41, 72) + 0.5 * noise(eastM / 17, northM / 17, 73);
  return rough * (6 * ribs + 2.5 * blocks) + 0.15 * blocks;
}
