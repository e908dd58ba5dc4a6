// The ground between the samples of a relief, and how a relief is made to pass through given points.
import { bicubic, bilinear, EAST_M, type Grid, METRES_PER_DEGREE } from './grid.ts';
import type { NamedPoint } from './lines.ts';
import { noise } from './noise.ts';
import { forAround } from './roughen.ts';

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
  const rough = Math.min(1, Math.max(0, (rise - 0.12) / 0.6));
  const ribs = 0.35 - Math.abs(noise(eastM / 95, northM / 95, 71));
  const blocks = noise(eastM / 41, northM / 41, 72) + 0.5 * noise(eastM / 17, northM / 17, 73);
  return rough * (5 * ribs + 2 * blocks) + 0.25 * blocks;
}

const ROUNDS = 10;

/** Bell-shaped corrections, the wider the larger they are, until every point has its height. */
export function passThrough(grid: Grid, points: readonly NamedPoint[]): void {
  const { cols, rows, w, n, stepLon, stepLat, values } = grid;
  const stepM = stepLat * METRES_PER_DEGREE;
  const within = points.filter(({ lon, lat }) => {
    const x = (lon - w) / stepLon;
    const y = (n - lat) / stepLat;
    return x > 2 && y > 2 && x < cols - 3 && y < rows - 3;
  });
  for (let round = 0; round < ROUNDS; round++) {
    for (const { lon, lat, heightM } of within) {
      const offM = heightM - surfaceM(grid, lon, lat);
      const reach = Math.max(2.5, (60 + 5 * Math.abs(offM)) / stepM);
      forAround(grid, (lon - w) / stepLon, (n - lat) / stepLat, reach, (at, _col, _row, away) => {
        values[at] += offM * (1 - away * away) ** 2;
      });
    }
  }
}
