// Makes smooth hollows look like weathered rock, and puts the summits where their names are.
import {
  bilinear,
  blur,
  EAST_M,
  forAround,
  type Grid,
  METRES_PER_DEGREE,
  pointsOn,
} from './grid.ts';
import type { NamedPoint } from './lines.ts';
import { fractal } from './noise.ts';

/** Ridges gain so much on what stands out of its surroundings, here more and there less. */
const SHARPER = 0.6;
const RIDGE_M = 180;
const RIDGE_CHANGE_M = 3000;
/** How far rock strays from smooth shapes, and over what length. */
const RAGGED_M = 260;
const RAGGED_LENGTH_M = 1300;
/** How far from its place a summit may have come out, and how far around it the ground moves along. */
const SEARCH_M = 600;
const PULL_M = 1100;

export function roughen(grid: Grid, summits: readonly NamedPoint[]): void {
  sharpen(grid);
  const { values, cols, rows, w, n, stepLon, stepLat } = grid;
  const stepM = stepLat * METRES_PER_DEGREE;
  const stray = (col: number, row: number, seed: number) => {
    const x = ((w + col * stepLon) * EAST_M) / RAGGED_LENGTH_M;
    const y = ((n - row * stepLat) * METRES_PER_DEGREE) / RAGGED_LENGTH_M;
    return (RAGGED_M / stepM) * fractal(x, y, 4, seed);
  };
  const eastward = new Float32Array(values.length);
  const southward = new Float32Array(values.length);
  for (let row = 0, at = 0; row < rows; row++) {
    for (let col = 0; col < cols; col++, at++) {
      eastward[at] = stray(col, row, 41);
      southward[at] = stray(col, row, 51);
    }
  }
  for (const { x, y } of pointsOn(grid, summits)) {
    let top = [x, y];
    let highest = bilinear(grid, x, y);
    forAround(grid, x, y, SEARCH_M / stepM, (at, col, row) => {
      if (values[at] <= highest) return;
      highest = values[at];
      top = [col, row];
    });
    const offX = top[0] - x - stray(x, y, 41);
    const offY = top[1] - y - stray(x, y, 51);
    forAround(grid, x, y, PULL_M / stepM, (at, _col, _row, away) => {
      const share = (1 - away * away) ** 2;
      eastward[at] += share * offX;
      southward[at] += share * offY;
    });
  }
  const before = { ...grid, values: values.slice() };
  for (let row = 0, at = 0; row < rows; row++) {
    for (let col = 0; col < cols; col++, at++) {
      values[at] = bilinear(before, col + eastward[at], row + southward[at]);
    }
  }
}

/** How far around a crest the ground rises or falls with it, and where its highest ground may be. */
const CREST_REACH_M = 240;
const CREST_SEARCH_M = 270;
/** Weight of the ground that stays as it is. */
const STAYS = 0.003;

/** Lifts and lowers the ground along the crests to their heights, so that summits stand out. */
export function levelCrests(grid: Grid, crests: readonly NamedPoint[]): void {
  const { values, cols } = grid;
  const stepM = grid.stepLat * METRES_PER_DEGREE;
  const weight = new Float32Array(values.length);
  const offM = new Float32Array(values.length);
  for (const { x, y, heightM } of pointsOn(grid, crests)) {
    const [col, row] = [Math.round(x), Math.round(y)];
    const at = row * cols + col;
    if (weight[at]) continue;
    let topM = 0;
    forAround(grid, col, row, CREST_SEARCH_M / stepM, (near) => {
      topM = Math.max(topM, values[near]);
    });
    weight[at] = 1;
    offM[at] = heightM - topM;
  }
  const radius = Math.round(CREST_REACH_M / stepM);
  blur({ ...grid, values: weight }, radius);
  blur({ ...grid, values: offM }, radius);
  for (let at = 0; at < values.length; at++) values[at] += offM[at] / (weight[at] + STAYS);
}

/** Around a summit, so far and with so much fall, hardly anything is left that stands higher. */
const ALONE_M = 750;
const ALONE_FALL = 0.12;
const HARDLY = 0.15;

export function standOut(grid: Grid, summits: readonly NamedPoint[]): void {
  const { values } = grid;
  const reach = ALONE_M / (grid.stepLat * METRES_PER_DEGREE);
  for (const { x, y } of pointsOn(grid, summits)) {
    const topM = bilinear(grid, x, y);
    forAround(grid, x, y, reach, (at, _col, _row, away) => {
      const overM = values[at] - (topM - ALONE_FALL * away * ALONE_M);
      if (overM > 0) values[at] -= overM * (1 - HARDLY) * Math.min(1, 4 * (1 - away));
    });
  }
}

function sharpen(grid: Grid): void {
  const { values, cols, w, n, stepLon, stepLat } = grid;
  const soft = values.slice();
  blur({ ...grid, values: soft }, Math.round(RIDGE_M / (stepLat * METRES_PER_DEGREE)), 3);
  for (let at = 0; at < values.length; at++) {
    const above = values[at] - soft[at] - 15;
    if (above <= 0) continue;
    const x = ((w + (at % cols) * stepLon) * EAST_M) / RIDGE_CHANGE_M;
    const y = ((n - Math.floor(at / cols) * stepLat) * METRES_PER_DEGREE) / RIDGE_CHANGE_M;
    values[at] += SHARPER * (1 + 1.3 * fractal(x, y, 2, 61)) * above;
  }
}
