// Hollows the valleys out of a range: bowls where ice lay, troughs where it flowed, and between them
// what stood, as sharp ridges.
import type { Channel } from './channels.ts';
import { bilinear, blur, type Grid, METRES_PER_DEGREE, placeIn } from './grid.ts';
import type { NamedPoint } from './lines.ts';
import { fractal } from './noise.ts';
import { NONE, spreadParabolas } from './parabolas.ts';
import { findNearest, floorHalfWidthM } from './skeleton.ts';
import { holdSlopes } from './slopes.ts';

export interface Plan {
  readonly crests: readonly NamedPoint[];
  readonly valleys: readonly NamedPoint[];
  /** Their places are samples of `firmness`. */
  readonly channels: readonly Channel[];
  /** The steepest that the rock holds, metres a metre. */
  readonly firmness: Grid;
}

/** Below the ice only larger brooks cut in; ice left bowls, the wider the more sources it had. */
const BOWLS = [
  { fromM: 0, load: 0, radiusM: 1000 },
  { fromM: 0, load: 3, radiusM: 500 },
  { fromM: 2100, load: 0, radiusM: 700 },
  { fromM: 2100, load: 3, radiusM: 1100 },
  { fromM: 2100, load: 8, radiusM: 1800 },
];
const TROUGH_RADIUS_M = 250;
const FLOOR_SMOOTH_M = 90;
/** Where a floor lies above the ground beside it, it ends in a rounded step. */
const STEP_RADIUS_M = 700;

/** Fills the grid, which may be any part of the range. */
export function hollowOut(plan: Plan, grid: Grid): Grid {
  const { values, cols, rows } = grid;
  const stepM = grid.stepLat * METRES_PER_DEGREE;
  const place = placeIn(plan.firmness, grid);

  const bowls = BOWLS.map(() => new Float32Array(values.length).fill(NONE));
  for (const { x, y, load, bedM } of plan.channels) {
    for (let i = 0; i < x.length; i++) {
      // Smooth channels would leave smooth walls.
      const bentX = x[i] + 0.9 * fractal(x[i] / 4, y[i] / 4, 2, 21);
      const bentY = y[i] + 0.9 * fractal(x[i] / 4, y[i] / 4, 2, 22);
      const col = Math.round((bentX - place.x) / place.stepX);
      const row = Math.round((bentY - place.y) / place.stepY);
      if (col < 0 || row < 0 || col >= cols || row >= rows) continue;
      const kind = BOWLS.findLastIndex((bowl) => bedM[i] >= bowl.fromM && load[i] >= bowl.load);
      const bowl = bowls[kind];
      bowl[row * cols + col] = Math.min(bowl[row * cols + col], bedM[i]);
    }
  }
  values.fill(NONE);
  bowls.forEach((bowl, i) => {
    spreadParabolas(bowl, grid, (stepM * stepM) / (2 * BOWLS[i].radiusM));
    for (let at = 0; at < values.length; at++) values[at] = Math.min(values[at], bowl[at]);
  });

  const valley = findNearest(plan.valleys, grid);
  blur({ ...grid, values: valley.heightM }, Math.round(FLOOR_SMOOTH_M / stepM), 2);
  const rise = new Float32Array(values.length);
  for (let row = 0, at = 0; row < rows; row++) {
    for (let col = 0; col < cols; col++, at++) {
      const floorM = valley.heightM[at];
      const awayM = Math.max(0, valley.distanceM[at] - floorHalfWidthM(floorM));
      const most = floorM + (awayM * awayM) / (2 * TROUGH_RADIUS_M);
      const least = floorM - (awayM * awayM) / (2 * STEP_RADIUS_M);
      values[at] = Math.min(most, Math.max(least, values[at]));
      const x = place.x + col * place.stepX;
      rise[at] = stepM * bilinear(plan.firmness, x, place.y + row * place.stepY);
    }
  }
  // What the rock does not hold falls.
  holdSlopes(values, grid, rise);
  return grid;
}
