// Ribs and gullies that run down the slopes, each set branching off the larger one above it.
import { blur, EAST_M, type Grid, METRES_PER_DEGREE } from './grid.ts';
import { scatter } from './noise.ts';

/** How far apart the ribs stand, and how high they are on a steep slope. */
const SETS: readonly (readonly [lengthM: number, heightM: number])[] = [
  [620, 34],
  [290, 16],
  [140, 7],
];
/** Slopes below the first value have none, above the second all. Metres a metre. */
const FROM_RISE = 0.25;
const TO_RISE = 0.95;
/** Ribs follow the slope as it is over this distance. */
const SMOOTH_M = 100;

/** How far each cell's waves reach, squared; its middle strays by up to a quarter. */
const REACH = 1.56;
const TURN = 2 * Math.PI;

/** Waves across a slope, one set for each cell around the place, blended. Tells height and rise. */
function wave(x: number, y: number, acrossX: number, acrossY: number, answer: Float64Array): void {
  const x0 = Math.round(x);
  const y0 = Math.round(y);
  let weights = 0;
  let height = 0;
  let rise = 0;
  for (let j = -1; j <= 1; j++) {
    for (let i = -1; i <= 1; i++) {
      const at = scatter.at(x0 + i, y0 + j);
      const dx = x - x0 - i - 0.5 * scatter.values[at] + 0.25;
      const dy = y - y0 - j - 0.5 * scatter.values[at + 1] + 0.25;
      const near = 1 - (dx * dx + dy * dy) / REACH;
      if (near <= 0) continue;
      const weight = near * near * near;
      const phase = TURN * (dx * acrossX + dy * acrossY);
      weights += weight;
      height += weight * Math.cos(phase);
      rise -= weight * Math.sin(phase);
    }
  }
  answer[0] = height / weights;
  answer[1] = (TURN * rise) / weights;
}

export function addGullies(relief: Grid): void {
  const { cols, rows, values, w, n, stepLon, stepLat } = relief;
  const stepM = stepLat * METRES_PER_DEGREE;
  const soft = values.slice();
  blur({ ...relief, values: soft }, Math.round(SMOOTH_M / stepM), 2);
  const answer = new Float64Array(2);
  for (let row = 1; row < rows - 1; row++) {
    const southM = (n - row * stepLat) * -METRES_PER_DEGREE;
    for (let col = 1; col < cols - 1; col++) {
      const at = row * cols + col;
      const eastM = (w + col * stepLon) * EAST_M;
      let eastward = (soft[at + 1] - soft[at - 1]) / (2 * stepM);
      let southward = (soft[at + cols] - soft[at - cols]) / (2 * stepM);
      for (const [lengthM, heightM] of SETS) {
        const steepness = Math.hypot(eastward, southward);
        if (steepness <= FROM_RISE) break;
        const acrossX = -southward / steepness;
        const acrossY = eastward / steepness;
        wave(eastM / lengthM, southM / lengthM, acrossX, acrossY, answer);
        const strength = Math.min(1.5, (steepness - FROM_RISE) / (TO_RISE - FROM_RISE)) * heightM;
        values[at] += strength * answer[0];
        eastward += (strength / lengthM) * answer[1] * acrossX;
        southward += (strength / lengthM) * answer[1] * acrossY;
      }
    }
  }
}
