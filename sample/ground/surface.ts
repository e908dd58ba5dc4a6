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
  const rough = Math.min(1, Math.max(0, (rise - 0.25) / 0.55)) ** 2;
  const ribs = 0.35 - Math.abs(noise(eastM / 95, northM / 95, 71));
  const blocks = noise(eastM / 41, northM / 41, 72) + 0.5 * noise(eastM / 17, northM / 17, 73);
  return rough * (6 * ribs + 2.5 * blocks) + 0.15 * blocks;
}

/** How far around each point the ground moves along: widely at first, then only what is left. */
const REACHES_M = [1200, 800, 500, 300, 150, 90, 90, 90, 90, 90];
/** Weight of the ground that stays as it is. */
const STAYS = 0.08;

/** Lifts and lowers the ground until it passes through every point. */
export function passThrough(grid: Grid, points: readonly NamedPoint[]): void {
  const { cols, rows, w, n, stepLon, stepLat, values } = grid;
  const stepM = stepLat * METRES_PER_DEGREE;
  const within = points
    .map((point) => ({ ...point, x: (point.lon - w) / stepLon, y: (n - point.lat) / stepLat }))
    .filter(({ x, y }) => x > 2 && y > 2 && x < cols - 3 && y < rows - 3);
  const weight = new Float32Array(values.length);
  const change = new Float32Array(values.length);
  for (const reachM of REACHES_M) {
    const reach = Math.max(2.5, reachM / stepM);
    weight.fill(STAYS);
    change.fill(0);
    for (const { x, y, lon, lat, heightM } of within) {
      const offM = heightM - surfaceM(grid, lon, lat);
      forAround(grid, x, y, reach, (at, _col, _row, away) => {
        const share = (1 - away * away) ** 3;
        weight[at] += share;
        change[at] += share * offM;
      });
    }
    for (let at = 0; at < values.length; at++) values[at] += change[at] / weight[at];
  }
}
