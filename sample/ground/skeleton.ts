// What the named crests and valleys say of a place: how far the nearest are, and how high.

import { type Grid, METRES_PER_DEGREE } from './grid.ts';
import type { GroundLine, Range } from './lines.ts';
import { fractal } from './noise.ts';

interface Segment {
  ax: number;
  ay: number;
  dx: number;
  dy: number;
  lengthSquared: number;
  from: number;
  rise: number;
}

export interface Skeleton {
  /** Height of the valley floor that the place belongs to, and its distance. Metres. */
  readonly valleyM: Float32Array;
  readonly valleyDistanceM: Float32Array;
  /** The height that the place would have half way up a plain slope. */
  readonly targetM: Float32Array;
}

const BEND_M = 1100;
/** Nearer lines speak louder: their weight falls with the fourth power of the distance. */
const SOFT_M = 60;

function segments(
  lines: readonly GroundLine[],
  toX: (lon: number) => number,
  toY: (lat: number) => number,
): Segment[] {
  return lines.flatMap((line) =>
    line.slice(1).map((end, i) => {
      const start = line[i];
      const [ax, ay] = [toX(start.lon), toY(start.lat)];
      const [dx, dy] = [toX(end.lon) - ax, toY(end.lat) - ay];
      const lengthSquared = dx * dx + dy * dy;
      return {
        ax,
        ay,
        dx,
        dy,
        lengthSquared,
        from: start.heightM,
        rise: end.heightM - start.heightM,
      };
    }),
  );
}

/** Distance and height of the lines around a point, as [distanceM, heightM]. */
function weigh(all: readonly Segment[], x: number, y: number, answer: Float64Array): void {
  let nearest = Infinity;
  let weights = 0;
  let heights = 0;
  for (const { ax, ay, dx, dy, lengthSquared, from, rise } of all) {
    const along = Math.min(1, Math.max(0, ((x - ax) * dx + (y - ay) * dy) / lengthSquared));
    const distance = Math.hypot(x - ax - along * dx, y - ay - along * dy);
    const soft = 1 / (distance + SOFT_M);
    const weight = soft * soft * soft * soft;
    weights += weight;
    heights += weight * (from + along * rise);
    if (distance < nearest) nearest = distance;
  }
  answer[0] = nearest;
  answer[1] = heights / weights;
}

const BLOCK = 16;
const MOST_SEGMENTS = 14;

/** The lines that matter to a block of samples: the nearest to its middle. */
function nearest(all: readonly Segment[], x: number, y: number): Segment[] {
  const away = ({ ax, ay, dx, dy, lengthSquared }: Segment) => {
    const along = Math.min(1, Math.max(0, ((x - ax) * dx + (y - ay) * dy) / lengthSquared));
    return Math.hypot(x - ax - along * dx, y - ay - along * dy);
  };
  return all
    .map((segment) => ({ segment, away: away(segment) }))
    .sort((a, b) => a.away - b.away)
    .slice(0, MOST_SEGMENTS)
    .map(({ segment }) => segment);
}

export function traceSkeleton(range: Range, grid: Grid): Skeleton {
  const { cols, rows, w, n, stepLon, stepLat } = grid;
  const middle = (n - (stepLat * rows) / 2) * (Math.PI / 180);
  const kx = METRES_PER_DEGREE * Math.cos(middle);
  const toX = (lon: number) => (lon - w) * kx;
  const toY = (lat: number) => (n - lat) * METRES_PER_DEGREE;
  const crests = segments(range.crests, toX, toY);
  const valleys = segments(range.valleys, toX, toY);
  const skeleton = {
    valleyM: new Float32Array(cols * rows),
    valleyDistanceM: new Float32Array(cols * rows),
    targetM: new Float32Array(cols * rows),
  };
  const crest = new Float64Array(2);
  const valley = new Float64Array(2);

  function traceBlock(left: number, top: number): void {
    const right = Math.min(cols, left + BLOCK);
    const bottom = Math.min(rows, top + BLOCK);
    const x = ((left + right) / 2) * stepLon * kx;
    const y = ((top + bottom) / 2) * stepLat * METRES_PER_DEGREE;
    const nearCrests = nearest(crests, x, y);
    const nearValleys = nearest(valleys, x, y);
    for (let row = top; row < bottom; row++) {
      for (let col = left; col < right; col++) {
        // Straight lines between the points would show: bend them.
        const east = col * stepLon * kx;
        const south = row * stepLat * METRES_PER_DEGREE;
        const bentX = east + BEND_M * fractal(east / 3000, south / 3000, 3, 11);
        const bentY = south + BEND_M * fractal(east / 3000, south / 3000, 3, 29);
        weigh(nearCrests, bentX, bentY, crest);
        weigh(nearValleys, bentX, bentY, valley);
        const at = row * cols + col;
        const share = valley[0] / (valley[0] + crest[0] + 1);
        skeleton.valleyM[at] = valley[1];
        skeleton.valleyDistanceM[at] = valley[0];
        skeleton.targetM[at] = valley[1] + Math.max(60, crest[1] - valley[1]) * share ** 0.9;
      }
    }
  }
  for (let top = 0; top < rows; top += BLOCK) {
    for (let left = 0; left < cols; left += BLOCK) traceBlock(left, top);
  }
  return skeleton;
}
