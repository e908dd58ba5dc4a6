// The triangles that a node is drawn with: as few as show its heights well enough. Half of the node is cut in two from
// its right angle to the middle of its longest side, and so is each part, again and again where the ground is rough.
import { SAMPLES, SEG } from '../../geo/mercator.ts';

/** As often at most, then triangles have the smallest size; and at least: the earth is round under the flattest ground. */
const MOST_CUTS = 14;
const LEAST_CUTS = 8;
/** Vertices between two that are in use in any case. */
const LONGEST = 8;

/** By vertex: how many metres the ground around it would be off without it. */
const offM = new Float32Array(SAMPLES * SAMPLES);
const triangles = new Uint16Array(6 * SEG * SEG + 24 * SEG);
let filled = 0;

/** Below each edge hang as many vertices as it has, after those of the grid. */
const [NORTH, SOUTH, WEST, EAST] = [0, 1, 2, 3];
const footOf = (edge: number) => SAMPLES * (SAMPLES + edge);

/** A cut goes through the neighbour too, so that none is needed less than those inside the triangles that it parts. */
function weigh(heights: Float32Array): void {
  // Done for several nodes in a frame of a moving view: written out, it takes a fifth of the time.
  for (let step = 1; step < SEG; step *= 2) {
    const stepRow = step * SAMPLES;
    const half = step >> 1;
    const halfRow = half * SAMPLES;
    // The middles of level and upright sides. Beyond an edge there is nothing: the inside counts twice.
    for (let row = 0; row <= SEG; row += step) {
      const isUpright = ((row / step) & 1) === 1;
      const along = isUpright ? stepRow : step;
      const north = row > 0 ? -halfRow : halfRow;
      const south = row < SEG ? halfRow : -halfRow;
      for (let column = isUpright ? 0 : step; column <= SEG; column += 2 * step) {
        const at = row * SAMPLES + column;
        const own = Math.abs(heights[at] - (heights[at - along] + heights[at + along]) / 2);
        offM[at] = own;
        if (step === 1) continue;
        const west = column > 0 ? -half : half;
        const east = column < SEG ? half : -half;
        const northern = Math.max(offM[at + north + west], offM[at + north + east]);
        const southern = Math.max(offM[at + south + west], offM[at + south + east]);
        offM[at] = Math.max(own, Math.max(northern, southern));
      }
    }
    // Then of those that slant, one way and the other by turns.
    for (let row = step; row < SEG; row += 2 * step) {
      for (let column = step; column < SEG; column += 2 * step) {
        const at = row * SAMPLES + column;
        const along = ((column + row) / step) & 2 ? stepRow + step : stepRow - step;
        const own = Math.abs(heights[at] - (heights[at - along] + heights[at + along]) / 2);
        const upright = Math.max(offM[at - stepRow], offM[at + stepRow]);
        const level = Math.max(offM[at - step], offM[at + step]);
        offM[at] = Math.max(own, Math.max(upright, level));
      }
    }
  }
}

function add(a: number, b: number, c: number): void {
  triangles[filled++] = a;
  triangles[filled++] = b;
  triangles[filled++] = c;
}

/** The longest side runs from a to b. */
function cut(a: number, b: number, c: number, mayBeOffM: number, cuts = 0): void {
  const middle = (a + b) >> 1;
  if (cuts < LEAST_CUTS || (cuts < MOST_CUTS && offM[middle] > mayBeOffM)) {
    cut(c, a, middle, mayBeOffM, cuts + 1);
    cut(b, c, middle, mayBeOffM, cuts + 1);
  } else add(a, b, c);
}

/** Three numbers each, of vertices of the full grid. Valid until the next call. */
export function leanTriangles(heights: Float32Array, mayBeOffM: number): Uint16Array {
  const [nw, ne, sw, se] = [0, SEG, SEG * SAMPLES, SAMPLES * SAMPLES - 1];
  filled = 0;
  weigh(heights);
  cut(nw, se, ne, mayBeOffM);
  cut(se, nw, sw, mayBeOffM);
  /** Hangs the skirt from an edge. */
  const hang = (first: number, step: number, firstFoot: number) => {
    const footStep = Math.sign(step);
    let [top, foot] = [first, firstFoot];
    for (let i = 1; i <= SEG; i++) {
      const next = first + i * step;
      if (i % LONGEST && offM[next] <= mayBeOffM) continue;
      const nextFoot = firstFoot + i * footStep;
      add(top, next, foot);
      add(next, nextFoot, foot);
      [top, foot] = [next, nextFoot];
    }
  };
  // Clockwise as seen from above, so that it faces outward.
  hang(nw, 1, footOf(NORTH));
  hang(ne, SAMPLES, footOf(EAST));
  hang(se, -1, footOf(SOUTH) + SEG);
  hang(sw, -SAMPLES, footOf(WEST) + SEG);
  return triangles.subarray(0, filled);
}
