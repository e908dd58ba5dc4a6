// Lets water shape the ground: every place drains to a valley, and the more water a channel carries,
// the gentler it falls. Solved from the valleys upward, again and again, instead of through time.
import type { Grid } from './grid.ts';
import { grain } from './noise.ts';

export interface Carving {
  /** Heights of the floor at which water leaves; NaN elsewhere. */
  readonly outlets: Float32Array;
  /** Fall of a channel that drains one square kilometre, metres a metre. */
  readonly steepness: Float32Array;
  /** The steepest that the rock holds. */
  readonly firmness: Float32Array;
  readonly stepM: number;
}

const BUCKET_M = 0.5;
const HIGHEST_M = 5000;
const AREA_POWER = -0.42;
const FLATTEST = 0.004;
/** How far samples stand off their places, or all gullies would run in the grid's eight directions. */
const STRAY = 0.8;

const EAST = Int8Array.of(-1, 0, 1, -1, 1, -1, 0, 1);
const SOUTH = Int8Array.of(-1, -1, -1, 0, 0, 1, 1, 1);

const WAITING = 1;
const REACHED = 2;

/** One round: finds where the water goes over the present heights, and sets new ones along it. */
export function carve(grid: Grid, carving: Carving, seed: number): void {
  const { outlets, steepness, firmness, stepM } = carving;
  const { values, cols, rows } = grid;
  const count = cols * rows;
  const heads = new Int32Array(HIGHEST_M / BUCKET_M + 1).fill(-1);
  const next = new Int32Array(count);
  const level = new Float32Array(count);
  const state = new Uint8Array(count);
  const order = new Int32Array(count);
  const drain = new Int32Array(count).fill(-1);
  const reach = new Float32Array(count);
  const offX = new Float32Array(count);
  const offY = new Float32Array(count);
  for (let at = 0; at < count; at++) {
    const chance = grain(at, seed, 1) * 256;
    offX[at] = STRAY * (chance / 256 - 0.5);
    offY[at] = STRAY * (chance - Math.floor(chance) - 0.5);
  }

  const push = (at: number, heightM: number) => {
    const bucket = Math.min(heads.length - 1, Math.max(0, Math.floor(heightM / BUCKET_M)));
    level[at] = heightM;
    state[at] = WAITING;
    next[at] = heads[bucket];
    heads[bucket] = at;
  };
  for (let at = 0; at < count; at++) if (!Number.isNaN(outlets[at])) push(at, outlets[at]);

  // The water rises everywhere at once: what it reaches drains to a neighbour that it reached before.
  let reached = 0;
  for (let bucket = 0; bucket < heads.length; bucket++) {
    while (heads[bucket] >= 0) {
      const at = heads[bucket];
      heads[bucket] = next[at];
      state[at] = REACHED;
      order[reached++] = at;
      const col = at % cols;
      const row = (at - col) / cols;
      let steepest = -Infinity;
      for (let k = 0; k < 8; k++) {
        const east = EAST[k];
        const south = SOUTH[k];
        const x = col + east;
        const y = row + south;
        if (x < 0 || y < 0 || x >= cols || y >= rows) continue;
        const other = y * cols + x;
        const known = state[other];
        if (known === REACHED) {
          const dx = east + offX[other] - offX[at];
          const dy = south + offY[other] - offY[at];
          const away = stepM * Math.sqrt(dx * dx + dy * dy);
          const fall = (level[at] - level[other]) / away;
          if (fall > steepest) {
            steepest = fall;
            drain[at] = other;
            reach[at] = away;
          }
        } else if (known === 0) {
          push(other, Math.max(values[other], level[at] + 0.02));
        }
      }
    }
  }

  const area = new Float32Array(count).fill((stepM * stepM) / 1e6);
  for (let i = reached - 1; i >= 0; i--) {
    const at = order[i];
    if (drain[at] >= 0) area[drain[at]] += area[at];
  }
  for (let i = 0; i < reached; i++) {
    const at = order[i];
    const floor = outlets[at];
    if (!Number.isNaN(floor)) values[at] = floor;
    else if (drain[at] < 0) values[at] = level[at];
    else {
      const fall = steepness[at] * area[at] ** AREA_POWER;
      const held = Math.min(firmness[at], Math.max(FLATTEST, fall));
      values[at] = values[drain[at]] + reach[at] * held;
    }
  }
  settle(grid, carving);
}

/**
 * Where the slopes of two valleys meet, one side came out higher: what the rock does not hold falls,
 * until both meet in a ridge. Two sweeps each way carry a fall across any slope.
 */
function settle({ values, cols, rows }: Grid, { firmness, stepM }: Carving): void {
  const diagonal = Math.SQRT2;
  for (let sweep = 0; sweep < 4; sweep++) {
    const step = sweep % 2 ? -1 : 1;
    const [first, last] = step > 0 ? [0, rows * cols - 1] : [rows * cols - 1, 0];
    for (let at = first; at !== last; at += step) {
      const col = at % cols;
      if (col === 0 || col === cols - 1) continue;
      const above = at - step * cols;
      if (above < 1 || above > rows * cols - 2) continue;
      const held = stepM * firmness[at] * 1.5;
      const straight = Math.min(values[at - step], values[above]) + held;
      const across = Math.min(values[above - 1], values[above + 1]) + held * diagonal;
      values[at] = Math.min(values[at], straight, across);
    }
  }
}
