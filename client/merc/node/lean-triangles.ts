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

const offAt = (column: number, row: number) =>
  column < 0 || row < 0 || column > SEG || row > SEG ? 0 : offM[row * SAMPLES + column];

/** A cut goes through the neighbour too, so that none is needed less than those inside the triangles that it parts. */
function weigh(heights: Float32Array): void {
  const own = (at: number, along: number) =>
    Math.abs(heights[at] - (heights[at - along] + heights[at + along]) / 2);
  for (let step = 1; step < SEG; step *= 2) {
    const half = step / 2;
    // The middles of level and upright sides.
    for (let row = 0; row <= SEG; row += step) {
      const isUpright = (row / step) % 2 === 1;
      for (let column = isUpright ? 0 : step; column <= SEG; column += 2 * step) {
        const at = row * SAMPLES + column;
        offM[at] = own(at, isUpright ? step * SAMPLES : step);
        if (step === 1) continue;
        offM[at] = Math.max(
          offM[at],
          offAt(column - half, row - half),
          offAt(column + half, row - half),
          offAt(column - half, row + half),
          offAt(column + half, row + half),
        );
      }
    }
    // Then of those that slant, one way and the other by turns.
    for (let row = step; row < SEG; row += 2 * step) {
      for (let column = step; column < SEG; column += 2 * step) {
        const at = row * SAMPLES + column;
        const lean = ((column + row) / step) % 4 === 2 ? step : -step;
        offM[at] = Math.max(
          own(at, step * SAMPLES + lean),
          offAt(column, row - step),
          offAt(column, row + step),
          offAt(column - step, row),
          offAt(column + step, row),
        );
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
  const middle = (a + b) / 2;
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
