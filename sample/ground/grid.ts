// A raster of heights over a rectangle of degrees; row 0 lies north, samples on the edges.
import { metresPerLon } from '../../client/geo/frame.ts';

export interface Grid {
  readonly w: number;
  readonly n: number;
  /** Degrees between samples. */
  readonly stepLon: number;
  readonly stepLat: number;
  readonly cols: number;
  readonly rows: number;
  readonly values: Float32Array;
}

export const METRES_PER_DEGREE = 111_320;
/** A degree of longitude for all noise, near enough in both ranges. */
export const EAST_M = 76_000;

/** Where the samples lie. */
export function layOut(
  [w, s, e, n]: readonly [number, number, number, number],
  stepM: number,
): Omit<Grid, 'values'> {
  const cols = Math.round(((e - w) * metresPerLon((s + n) / 2)) / stepM) + 1;
  const rows = Math.round(((n - s) * METRES_PER_DEGREE) / stepM) + 1;
  return { w, n, stepLon: (e - w) / (cols - 1), stepLat: (n - s) / (rows - 1), cols, rows };
}

export function makeGrid(bounds: readonly [number, number, number, number], stepM: number): Grid {
  const layout = layOut(bounds, stepM);
  return { ...layout, values: new Float32Array(layout.cols * layout.rows) };
}

/** The rows from `first` to before `last`, empty. */
export function cutRows(grid: Omit<Grid, 'values'>, first: number, last: number): Grid {
  const rows = last - first;
  const values = new Float32Array(grid.cols * rows);
  return { ...grid, n: grid.n - first * grid.stepLat, rows, values };
}

/** Where the samples of `inner` lie in `outer`: the first one, and how far apart. */
export function placeIn(outer: Grid, inner: Grid) {
  return {
    x: (inner.w - outer.w) / outer.stepLon,
    y: (outer.n - inner.n) / outer.stepLat,
    stepX: inner.stepLon / outer.stepLon,
    stepY: inner.stepLat / outer.stepLat,
  };
}

/** The points that lie on the grid, with their places on it. */
export function pointsOn<P extends { readonly lon: number; readonly lat: number }>(
  { w, n, stepLon, stepLat, cols, rows }: Grid,
  points: readonly P[],
): (P & { x: number; y: number })[] {
  return points
    .map((point) => ({ ...point, x: (point.lon - w) / stepLon, y: (n - point.lat) / stepLat }))
    .filter(({ x, y }) => x >= 0 && y >= 0 && x <= cols - 1 && y <= rows - 1);
}

const clampTo = (value: number, most: number) => Math.min(most, Math.max(0, value));

export function bilinear({ values, cols, rows }: Grid, x: number, y: number): number {
  const x0 = clampTo(Math.floor(x), cols - 2);
  const y0 = clampTo(Math.floor(y), rows - 2);
  const u = clampTo(x - x0, 1);
  const v = clampTo(y - y0, 1);
  const at = y0 * cols + x0;
  const north = values[at] + u * (values[at + 1] - values[at]);
  const south = values[at + cols] + u * (values[at + cols + 1] - values[at + cols]);
  return north + v * (south - north);
}

/** Smooth through every sample (Catmull-Rom). */
export function bicubic(grid: Grid, x: number, y: number): number {
  const { values, cols, rows } = grid;
  const x0 = Math.floor(x);
  const y0 = Math.floor(y);
  if (x0 < 1 || y0 < 1 || x0 > cols - 3 || y0 > rows - 3) return bilinear(grid, x, y);
  const u = x - x0;
  const v = y - y0;
  const u0 = ((2 - u) * u - 1) * u * 0.5;
  const u1 = ((3 * u - 5) * u * u + 2) * 0.5;
  const u2 = ((4 - 3 * u) * u + 1) * u * 0.5;
  const u3 = (u - 1) * u * u * 0.5;
  let at = (y0 - 1) * cols + x0 - 1;
  const a = u0 * values[at] + u1 * values[at + 1] + u2 * values[at + 2] + u3 * values[at + 3];
  at += cols;
  const b = u0 * values[at] + u1 * values[at + 1] + u2 * values[at + 2] + u3 * values[at + 3];
  at += cols;
  const c = u0 * values[at] + u1 * values[at + 1] + u2 * values[at + 2] + u3 * values[at + 3];
  at += cols;
  const d = u0 * values[at] + u1 * values[at + 1] + u2 * values[at + 2] + u3 * values[at + 3];
  return (
    ((2 - v) * v - 1) * v * 0.5 * a +
    ((3 * v - 5) * v * v + 2) * 0.5 * b +
    ((4 - 3 * v) * v + 1) * v * 0.5 * c +
    (v - 1) * v * v * 0.5 * d
  );
}

/** Visits the samples in a circle; `away` is 1 at its rim. */
export function forAround(
  { cols, rows }: Grid,
  x: number,
  y: number,
  reach: number,
  visit: (at: number, col: number, row: number, away: number) => void,
): void {
  const right = Math.min(cols - 1, Math.floor(x + reach));
  const bottom = Math.min(rows - 1, Math.floor(y + reach));
  for (let row = Math.max(0, Math.ceil(y - reach)); row <= bottom; row++) {
    for (let col = Math.max(0, Math.ceil(x - reach)); col <= right; col++) {
      const away = Math.hypot(col - x, row - y) / reach;
      if (away < 1) visit(row * cols + col, col, row, away);
    }
  }
}

/** The mean over a square of 2 * radius + 1 samples, in place; three times comes near a bell. */
export function blur({ values, cols, rows }: Grid, radius: number, times = 3): void {
  const width = 2 * radius + 1;
  const sums = new Float64Array(cols);
  const before = new Float32Array(values.length);
  for (let time = 0; time < times; time++) {
    before.set(values);
    for (let row = 0; row < rows; row++) {
      const start = row * cols;
      const at = (col: number) => before[start + clampTo(col, cols - 1)];
      let sum = 0;
      for (let i = -radius; i <= radius; i++) sum += at(i);
      for (let col = 0; col < cols; col++) {
        values[start + col] = sum / width;
        sum += at(col + radius + 1) - at(col - radius);
      }
    }
    // Down the columns all at once, since memory lies in rows.
    before.set(values);
    const startOf = (row: number) => clampTo(row, rows - 1) * cols;
    sums.fill(0);
    for (let i = -radius; i <= radius; i++) {
      for (let col = 0, at = startOf(i); col < cols; col++, at++) sums[col] += before[at];
    }
    for (let row = 0; row < rows; row++) {
      let enters = startOf(row + radius + 1);
      let leaves = startOf(row - radius);
      for (let col = 0, at = row * cols; col < cols; col++, at++) {
        values[at] = sums[col] / width;
        sums[col] += before[enters++] - before[leaves++];
      }
    }
  }
}
