// Rivers and slopes that wear rising ground down, until it has the shape of mountains.
import { type Grid, METRES_PER_DEGREE } from './grid.ts';
import { grain, noise } from './noise.ts';

export interface Land {
  readonly grid: Grid;
  /** 1 where the ground stays: water, plains and the floors of known valleys. The outermost samples are such. */
  readonly isFixed: Uint8Array;
  /** How much the ground rises in a round, in metres. */
  readonly riseM: Float32Array;
}

/** How much faster a greater river cuts down, and the square kilometres from which on water gathers in one. */
const RIVER_POWER = 0.6;
const SLOPE_KM2 = 2;
/** No ground stays steeper than this, in metres a metre. */
const STEEPEST = 1.2;
/** The same rock is not everywhere as hard, over this length. */
const ROCK_KM = 3.1;

/** Heights are told apart in steps of these metres where water seeks its way, with so many steps of chance. */
const STEP_M = 2;
const STEPS = 4000;
const CHANCE = 25;
/** Metres by which water raises the ground of a hollow on its way out. */
const SILT_M = 0.5;

/**
 * Wears the land down for some rounds. Answers how high the water of each sample leaves the mountains.
 */
export function wearDown({ grid, isFixed, riseM }: Land, rounds: number): Float32Array {
  const { cols, values } = grid;
  const stepKm = (grid.stepLat * METRES_PER_DEGREE) / 1000;
  const around = [-cols, -1, 1, cols, -cols - 1, -cols + 1, cols - 1, cols + 1];
  const soft = values.map((_, at) => (isFixed[at] ? 0 : softness(at % cols, at / cols, stepKm)));
  const shores = shoresOf(isFixed, around);

  /** Samples from the shores upward, each with the one that its water runs to. */
  const order = new Int32Array(isFixed.length - isFixed.reduce((sum, is) => sum + is, 0));
  const runsTo = new Int32Array(values.length);
  const waiting = new Int32Array(STEPS);
  const next = new Int32Array(values.length);
  const isSeen = new Uint8Array(values.length);

  function wait(at: number, step: number): void {
    next[at] = waiting[step];
    waiting[step] = at;
  }

  /** Water rises from the shores: where it comes to a place first, that place drains. */
  function findWays(round: number): void {
    waiting.fill(-1);
    isSeen.set(isFixed);
    for (const at of shores) wait(at, Math.min(STEPS - 1, Math.floor(values[at] / STEP_M)));
    let found = 0;
    for (let step = 0; step < STEPS; step++) {
      for (let at = waiting[step]; at >= 0; at = waiting[step]) {
        waiting[step] = next[at];
        if (!isFixed[at]) order[found++] = at;
        const lowest = values[at] + SILT_M;
        for (let i = 0; i < 8; i++) {
          const to = at + around[i];
          if (isSeen[to] !== 0) continue;
          isSeen[to] = 1;
          runsTo[to] = at;
          if (values[to] < lowest) values[to] = lowest;
          const chance = CHANCE * grain(to, 0, round);
          wait(to, Math.min(STEPS - 1, Math.max(step, Math.floor(values[to] / STEP_M + chance))));
        }
      }
    }
  }

  const drainedKm2 = new Float32Array(values.length);
  for (let round = 0; round < rounds; round++) {
    findWays(round);
    drainedKm2.fill(0);
    for (let i = order.length - 1; i >= 0; i--) {
      const at = order[i];
      drainedKm2[at] += stepKm * stepKm;
      drainedKm2[runsTo[at]] += drainedKm2[at];
    }
    for (const at of order) {
      const below = runsTo[at];
      const aside = Math.abs(at - below);
      const awayKm = aside === 1 || aside === cols ? stepKm : Math.SQRT2 * stepKm;
      const cut = (soft[at] * (drainedKm2[at] + SLOPE_KM2) ** RIVER_POWER) / awayKm;
      const wornM = (values[at] + riseM[at] + cut * values[below]) / (1 + cut);
      values[at] = Math.min(wornM, values[below] + 1000 * STEEPEST * awayKm);
    }
  }

  const outletM = values.slice();
  for (const at of order) outletM[at] = outletM[runsTo[at]];
  return outletM;
}

const softness = (col: number, row: number, stepKm: number) =>
  0.75 +
  0.9 * noise((col * stepKm) / ROCK_KM, (Math.floor(row) * stepKm) / ROCK_KM, 9) +
  0.5 * grain(col, Math.floor(row), 8);

/** Ground that stays, beside ground that does not. */
function shoresOf(isFixed: Uint8Array, around: readonly number[]): number[] {
  const shores: number[] = [];
  for (let at = 0; at < isFixed.length; at++) {
    if (isFixed[at] && around.some((aside) => isFixed[at + aside] === 0)) shores.push(at);
  }
  return shores;
}
