// The way that a slide would take from a point, always to the steepest lower neighbour: over what
// cliffs, and whether it ends on flat ground.
import type { HeightFunction } from '../../ground/ground-questions.ts';

/** Longest way that is followed. */
const BELOW_M = 300;
/** Steps from this steep on are cliff; shorter falls than this are not told. */
const CLIFF_DEG = 50;
const CLIFF_MIN_M = 10;
/** Less steep steps are flat; a slide ends after so much of them. */
const FLAT_DEG = 10;
const FLAT_RUN_M = 30;

const MOST_STEPS = 4000;
const DEGREES = 180 / Math.PI;

/** The spacing that a point's surroundings are read at, between these, in metres. */
const SPOT_N = 32;
const STEP_M = BELOW_M / SPOT_N;
const FINEST_STEP_M = 1.5;

/** Samples by rows from the north; metres. */
export interface FallGrid {
  readonly w: number;
  readonly h: number;
  readonly dx: number;
  readonly dz: number;
}

export interface FallLine {
  /** The largest height lost in one go over cliffs, 0 for none worth telling. */
  readonly drop: number;
  /** Degrees of the steepest step. */
  readonly steep: number;
  readonly flatEnd: boolean;
  readonly len: number;
  /** Along the way: where that cliff begins and ends. */
  readonly at: number;
  readonly end: number;
}

/** Columns east and rows south, from the north-west by rows: at equal slopes the first wins. */
const NEIGHBOURS = [
  [-1, -1],
  [0, -1],
  [1, -1],
  [-1, 0],
  [1, 0],
  [-1, 1],
  [0, 1],
  [1, 1],
] as const;

interface Step {
  readonly to: number;
  readonly run: number;
  readonly fall: number;
}

/** From sample `k`; `height` answers metres by sample, NaN for no data. */
export function fallLine(grid: FallGrid, k: number, height: (k: number) => number): FallLine {
  let [here, len, steep, flatRun] = [k, 0, 0, 0];
  let flatEnd = false;
  let band = { drop: 0, at: 0 };
  let worst = { drop: 0, at: 0, end: 0 };
  for (let steps = 0; steps < MOST_STEPS && len < BELOW_M; steps++) {
    if (Number.isNaN(height(here))) break;
    const { step, isWhole } = steepestStep(grid, here, height);
    if (!step) {
      // Beside ground that nobody has read, it may go on falling.
      flatEnd = isWhole;
      break;
    }
    const { run, fall, to } = step;
    const angle = Math.atan(fall / run) * DEGREES;
    steep = Math.max(steep, angle);
    if (angle >= CLIFF_DEG) {
      band = { drop: band.drop + fall, at: band.drop > 0 ? band.at : len };
      if (band.drop > worst.drop) worst = { ...band, end: len + run };
    } else {
      band = { drop: 0, at: 0 };
    }
    flatRun = angle < FLAT_DEG ? flatRun + run : 0;
    if (flatRun >= FLAT_RUN_M) {
      flatEnd = true;
      break;
    }
    len += run;
    here = to;
  }
  return { ...worst, drop: worst.drop >= CLIFF_MIN_M ? worst.drop : 0, steep, flatEnd, len };
}

function steepestStep(
  { w, h, dx, dz }: FallGrid,
  k: number,
  height: (k: number) => number,
): { step: Step | null; isWhole: boolean } {
  const [x, y, z] = [k % w, Math.floor(k / w), height(k)];
  let step: Step | null = null;
  let steepest = 0;
  let isWhole = true;
  for (const [east, south] of NEIGHBOURS) {
    const [column, row] = [x + east, y + south];
    if (column < 0 || column >= w || row < 0 || row >= h) continue;
    const to = row * w + column;
    const fall = z - height(to);
    if (Number.isNaN(fall)) {
      isWhole = false;
      continue;
    }
    const run = Math.hypot(east * dx, south * dz);
    if (fall / run <= steepest) continue;
    steepest = fall / run;
    step = { to, run, fall };
  }
  return { step, isWhole };
}

export interface SpotFallLine extends FallLine {
  /** Spacing that the ground was read at. */
  readonly sx: number;
  readonly sz: number;
}

/** On ground whose own samples stand `dx` and `dz` apart. */
export function spotFallLine(
  heightAt: HeightFunction,
  x: number,
  z: number,
  dx: number,
  dz: number,
): SpotFallLine | null {
  if (!(dx > 0 && dz > 0)) return null;
  const [sx, sz] = [spotStep(dx), spotStep(dz)];
  const [nx, nz] = [Math.ceil(BELOW_M / sx), Math.ceil(BELOW_M / sz)];
  const grid = { w: 2 * nx + 1, h: 2 * nz + 1, dx: sx, dz: sz };
  const read = new Map<number, number>();
  const height = (k: number) => {
    let metres = read.get(k);
    if (metres === undefined) {
      const column = (k % grid.w) - nx;
      const row = Math.floor(k / grid.w) - nz;
      metres = Math.fround(heightAt(x + column * sx, z + row * sz));
      read.set(k, metres);
    }
    return metres;
  };
  const middle = nz * grid.w + nx;
  if (!Number.isFinite(height(middle))) return null;
  return { ...fallLine(grid, middle, height), sx, sz };
}

/** Every second sample, but neither needlessly fine nor too coarse for a cliff. */
const spotStep = (spacing: number) =>
  Math.max(spacing, Math.min(STEP_M, Math.max(FINEST_STEP_M, 2 * spacing)));

/** What is told of the cliff below, in rounded metres. */
export interface CliffFacts {
  readonly deg: number;
  /** Along the fall line: where the cliff begins, and how long it is. */
  readonly at: number;
  readonly run: number;
  readonly drop: number;
  /** Where the ground is flat again, 0 for nowhere near. */
  readonly flatAt: number;
}

export function cliffFacts(line: FallLine | null): CliffFacts | null {
  if (!line || !(line.drop > 0)) return null;
  return {
    deg: CLIFF_DEG,
    at: tens(line.at),
    run: tens(line.end - line.at),
    drop: Math.max(5, 5 * Math.round(line.drop / 5)),
    flatAt: line.flatEnd ? tens(line.len) : 0,
  };
}

const tens = (metres: number) => Math.max(10, 10 * Math.round(metres / 10));
