// Makes a relief pass through given points.
import { forAround, type Grid, METRES_PER_DEGREE, pointsOn } from './grid.ts';
import type { NamedPoint } from './lines.ts';
import { surfaceM } from './surface.ts';

/** How far around each point the ground moves along: widely at first, then only what is left. */
const REACHES_M = [1200, 800, 500, 300, 150, 90, 90, 90, 90, 90];
/** Weight of the ground that stays as it is. */
const STAYS = 0.08;

/** Lifts and lowers the ground until it passes through every point. */
export function passThrough(grid: Grid, points: readonly NamedPoint[]): void {
  const { values } = grid;
  const stepM = grid.stepLat * METRES_PER_DEGREE;
  const within = pointsOn(grid, points);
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
