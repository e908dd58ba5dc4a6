// Which way the ground falls, as thin white streaks: moving under the brush, still along the tour. Pure.
import type { GroundPoint } from '../map/drawn-ground.ts';

export interface FallLine {
  /** Downhill: x, height and z in turns. */
  readonly points: readonly number[];
  /** 0 to 1, the same for the same place. */
  readonly phase: number;
  /** Mean rise over run. */
  readonly steepness: number;
  /** 1 near the tour, 0 at the edge of its band. */
  readonly fade: number;
}

type HeightAt = (x: number, z: number) => number;

/** Flatter ground, about 2 degrees, leads nowhere. */
const LEVEL = 0.035;
const LEAST_STEPS = 3;
const MOST_STEPS = 11;

/** Numbers from 0 to 1 that belong to a square of the ground. */
function randomOf(i: number, j: number): () => number {
  let seed = (Math.imul(i, 73_856_093) ^ Math.imul(j, 19_349_663)) >>> 0 || 1;
  return () => {
    seed = (Math.imul(seed, 1_664_525) + 1_013_904_223) >>> 0;
    return seed / 2 ** 32;
  };
}

function walkDown(
  [x0, z0]: GroundPoint,
  heightAt: HeightAt,
  { step, reach }: Pick<FallBand, 'step' | 'reach'>,
): Pick<FallLine, 'points' | 'steepness'> | null {
  const points: number[] = [];
  let [x, z, sum] = [x0, z0, 0];
  for (let k = 0; k <= MOST_STEPS; k++) {
    const height = heightAt(x, z);
    const east = (heightAt(x + reach, z) - heightAt(x - reach, z)) / (2 * reach);
    const south = (heightAt(x, z + reach) - heightAt(x, z - reach)) / (2 * reach);
    const slope = Math.hypot(east, south);
    if (!Number.isFinite(height + slope)) break;
    points.push(x, height, z);
    if (slope <= LEVEL) break;
    sum += slope;
    x -= (step * east) / slope;
    z -= (step * south) / slope;
  }
  const count = points.length / 3 - 1;
  return count < LEAST_STEPS ? null : { points, steepness: sum / count };
}

export interface FallBand {
  readonly cells: readonly (readonly [i: number, j: number, fade: number])[];
  /** Metres of a cell's side. */
  readonly grid: number;
  readonly step: number;
  /** Metres to either side over which the slope is read. */
  readonly reach: number;
}

/** One line from each cell, from where the cell itself says; those from `from` to before `to`. */
export function fallLines(
  { cells, grid, ...walk }: FallBand,
  heightAt: HeightAt,
  from = 0,
  to = cells.length,
): FallLine[] {
  return cells.slice(from, to).flatMap(([i, j, fade]) => {
    const random = randomOf(i, j);
    const seed: GroundPoint = [(i + random()) * grid, (j + random()) * grid];
    const line = walkDown(seed, heightAt, walk);
    return line ? [{ ...line, phase: random(), fade }] : [];
  });
}

/** Heights around a place, each read once: the streaks ask for tens of thousands. */
export function heightsAround([x, z]: GroundPoint, radius: number, heightAt: HeightAt): HeightAt {
  const step = radius / 16;
  const half = Math.ceil((1.5 * radius) / step) + 2;
  const [i0, j0] = [Math.round(x / step) - half, Math.round(z / step) - half];
  const size = 2 * half + 1;
  const heights = Float64Array.from({ length: size * size }, (_, k) =>
    heightAt((i0 + (k % size)) * step, (j0 + Math.floor(k / size)) * step),
  );
  return (px, pz) => {
    const [u, v] = [px / step - i0, pz / step - j0];
    const [i, j] = [Math.floor(u), Math.floor(v)];
    if (i < 0 || j < 0 || i >= size - 1 || j >= size - 1) return Number.NaN;
    const at = j * size + i;
    const north = heights[at] + (u - i) * (heights[at + 1] - heights[at]);
    const south = heights[at + size] + (u - i) * (heights[at + size + 1] - heights[at + size]);
    return north + (v - j) * (south - north);
  };
}

/** Around the brush. */
export function bandAround([x, z]: GroundPoint, radius: number): FallBand {
  const reach = 1.5 * radius;
  const grid = radius / 11;
  const m = Math.ceil(reach / grid);
  const [gi, gj] = [Math.round(x / grid), Math.round(z / grid)];
  const cells: [number, number, number][] = [];
  for (let i = gi - m; i <= gi + m; i++) {
    for (let j = gj - m; j <= gj + m; j++) {
      if (Math.hypot((i + 0.5) * grid - x, (j + 0.5) * grid - z) <= reach) cells.push([i, j, 1]);
    }
  }
  return { cells, grid, step: radius / 40, reach: radius / 16 };
}

/** Metres: how far from the tour the streaks lie, and how close they stand. */
export const BAND_M = 160;
const GRID_M = 42;
const MARK_M = 15;
/** A winter's tours are marked more coarsely. */
const MOST_MARKS = 50_000;
const MOST_CELLS = 5000;
/** More cells than a range is wide. */
const ROW = 1e5;

/** Along a tour's legs. */
export function bandAlong(lines: readonly (readonly GroundPoint[])[]): FallBand {
  const near = new Map<number, [number, number, number]>();
  const reach = Math.ceil(BAND_M / GRID_M);
  const mark = (x: number, z: number) => {
    const [gi, gj] = [Math.floor(x / GRID_M), Math.floor(z / GRID_M)];
    for (let i = gi - reach; i <= gi + reach; i++) {
      for (let j = gj - reach; j <= gj + reach; j++) {
        const d = Math.hypot((i + 0.5) * GRID_M - x, (j + 0.5) * GRID_M - z);
        if (d > BAND_M) continue;
        const key = i * ROW + j;
        const cell = near.get(key);
        if (!cell) near.set(key, [i, j, d]);
        else cell[2] = Math.min(cell[2], d);
      }
    }
  };
  const toNext = (line: readonly GroundPoint[], k: number) =>
    k + 1 < line.length ? Math.hypot(line[k + 1][0] - line[k][0], line[k + 1][1] - line[k][1]) : 0;
  let wholeM = 0;
  for (const line of lines) for (const k of line.keys()) wholeM += toNext(line, k);
  const markM = Math.max(MARK_M, wholeM / MOST_MARKS);
  for (const line of lines) {
    for (const [k, [x, z]] of line.entries()) {
      mark(x, z);
      const next = line[k + 1];
      const parts = Math.floor(toNext(line, k) / markM);
      for (let m = 1; m <= parts; m++) {
        const t = m / (parts + 1);
        mark(x + t * (next[0] - x), z + t * (next[1] - z));
      }
    }
  }
  const every = Math.ceil(near.size / MOST_CELLS);
  const cells = [...near.values()]
    .filter((_, k) => k % every === 0)
    .map(([i, j, d]) => {
      const faded = (d - 0.6 * BAND_M) / (0.4 * BAND_M);
      return [i, j, 1 - Math.min(1, Math.max(0, faded))] as const;
    });
  return { cells, grid: GRID_M, step: 8, reach: 5 };
}
