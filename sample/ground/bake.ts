// Makes the relief of a range from its named lines: water carves it, ice rounds it, and in the end it
// passes through every named point.
import { carve } from './carve.ts';
import { bilinear, blur, type Grid, METRES_PER_DEGREE, makeGrid } from './grid.ts';
import type { Range } from './lines.ts';
import { fractal } from './noise.ts';
import { traceSkeleton } from './skeleton.ts';

const FINEST_M = 60;

/** Coarse rounds settle where the ridges run, fine ones add gullies. */
const ROUNDS: readonly (readonly [stepM: number, rounds: number])[] = [
  [240, 20],
  [120, 5],
  [FINEST_M, 2],
];
/** The lines are traced this finely, so that valley floors find their place. */
const OUTLINE_M = 120;
const ICE_FROM_M = 2750;

/** Half the width of the strip along a valley's line that water leaves by. */
const CHANNEL_M = 90;

export function bake(range: Range): Grid {
  const outline = makeGrid(range.bounds, OUTLINE_M);
  const skeleton = traceSkeleton(range, outline);
  const over = (values: Float32Array): Grid => ({ ...outline, values });
  const valley = over(skeleton.valleyM);
  const distance = over(skeleton.valleyDistanceM);
  const target = over(skeleton.targetM);
  const steepness = makeGrid(range.bounds, ROUNDS[0][0]);
  steepness.values.fill(0.3);

  let relief = target;
  for (const [stepM, rounds] of ROUNDS) {
    const grid = makeGrid(range.bounds, stepM);
    const sample = (source: Grid) => resample(source, grid).values;
    grid.values.set(sample(relief));
    const floors = sample(valley);
    const distances = sample(distance);
    const heights = sample(target);
    const place = (at: number) => [at % grid.cols, Math.floor(at / grid.cols)];
    const outlets = Float32Array.from(floors, (floor, at) => {
      const [col, row] = place(at);
      const isEdge = col === 0 || row === 0 || col === grid.cols - 1 || row === grid.rows - 1;
      if (distances[at] < Math.max(CHANNEL_M, 0.6 * stepM)) return floor;
      return isEdge ? heights[at] : Number.NaN;
    });
    const firmness = Float32Array.from(floors, (_, at) => {
      const [col, row] = place(at);
      return 0.7 + 0.5 * fractal((col * stepM) / 1700, (row * stepM) / 1700, 2, 5);
    });
    for (let round = 0; round < rounds; round++) {
      const falls = sample(steepness);
      carve(grid, { outlets, steepness: falls, firmness, stepM }, round + stepM);
      if (grid.cols === steepness.cols) fitSteepness(steepness, grid, heights, floors);
    }
    soften(grid, stepM === FINEST_M ? 0.6 : 1);
    relief = grid;
  }
  shapeValleys(relief, valley, distance);
  fillWithIce(relief);
  pullToPoints(relief, range);
  return relief;
}

/** Takes off the roughness of single samples; ridges keep their edge where the share is below 1. */
function soften(grid: Grid, share: number): void {
  const soft = { ...grid, values: grid.values.slice() };
  blur(soft, 1, 1);
  for (let at = 0; at < soft.values.length; at++) {
    grid.values[at] += share * (soft.values[at] - grid.values[at]);
  }
}

function resample(source: Grid, like: Grid): Grid {
  const values = new Float32Array(like.values.length);
  const acrossX = (source.cols - 1) / (like.cols - 1);
  const acrossY = (source.rows - 1) / (like.rows - 1);
  for (let row = 0, at = 0; row < like.rows; row++) {
    for (let col = 0; col < like.cols; col++, at++) {
      values[at] = bilinear(source, col * acrossX, row * acrossY);
    }
  }
  return { ...like, values };
}

/** Steeper channels where the mountains came out too low, gentler ones where too high. */
function fitSteepness(
  steepness: Grid,
  relief: Grid,
  heights: Float32Array,
  floors: Float32Array,
): void {
  const mean = { ...relief, values: relief.values.slice() };
  const wanted = { ...relief, values: heights.slice() };
  blur(mean, 5, 2);
  blur(wanted, 5, 2);
  for (let at = 0; at < steepness.values.length; at++) {
    const floor = floors[at];
    const ratio = (wanted.values[at] - floor + 80) / Math.max(80, mean.values[at] - floor + 80);
    steepness.values[at] *= Math.min(1.2, Math.max(0.85, ratio ** 0.6));
    steepness.values[at] = Math.min(1.2, Math.max(0.03, steepness.values[at]));
  }
}

/** Glaciers left flat floors under steep sides, the wider the lower the valley. */
function shapeValleys(relief: Grid, valley: Grid, distance: Grid): void {
  const floors = resample(valley, relief).values;
  const distances = resample(distance, relief).values;
  for (let at = 0; at < floors.length; at++) {
    const halfWidthM = Math.min(1300, Math.max(CHANNEL_M, 1500 - 0.95 * floors[at]));
    const away = distances[at] / halfWidthM;
    if (away > 2.2) continue;
    const share = Math.min(1, Math.max(0, (away - 0.45) / 1.75));
    relief.values[at] =
      floors[at] + (relief.values[at] - floors[at]) * share * share * (3 - 2 * share);
  }
}

/** High hollows hold ice: smooth, and gentle against the ridges around it. */
function fillWithIce(relief: Grid): void {
  const ice = { ...relief, values: relief.values.slice() };
  blur(ice, 5, 3);
  for (let at = 0; at < relief.values.length; at++) {
    const here = relief.values[at];
    const height = Math.min(1, Math.max(0, (here - ICE_FROM_M) / 250));
    const depth = ice.values[at] - here;
    if (height > 0 && depth > 0) relief.values[at] += 0.8 * height * depth;
  }
}

/** Bell-shaped corrections, until every named point has its height. */
function pullToPoints(relief: Grid, range: Range): void {
  const { cols, rows, w, n, stepLon, stepLat, values } = relief;
  const stepM = stepLat * METRES_PER_DEGREE;
  const points = [...range.crests, ...range.valleys]
    .flat()
    .map(({ lon, lat, heightM }) => ({ x: (lon - w) / stepLon, y: (n - lat) / stepLat, heightM }))
    .filter(({ x, y }) => x >= 0 && y >= 0 && x <= cols - 1 && y <= rows - 1);
  const bells = points.map((point) => {
    // Narrow where another point is near, or the two would pull each other out of shape.
    const room = points.map(({ x, y }) => Math.hypot(x - point.x, y - point.y) * stepM || Infinity);
    return { ...point, widthM: Math.min(650, 0.45 * Math.min(...room)) };
  });
  for (let round = 0; round < 6; round++) {
    for (const { x, y, heightM, widthM } of bells) {
      const reach = (2.5 * widthM) / stepM;
      const off = heightM - bilinear(relief, x, y);
      for (let row = Math.max(0, Math.ceil(y - reach)); row < Math.min(rows, y + reach); row++) {
        for (let col = Math.max(0, Math.ceil(x - reach)); col < Math.min(cols, x + reach); col++) {
          const away = (Math.hypot(col - x, row - y) * stepM) / widthM;
          values[row * cols + col] += off * Math.exp(-away * away);
        }
      }
    }
  }
}
