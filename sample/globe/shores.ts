// How far each texel of a map lies from the water's edge.
import type { GeoBox } from '../../client/geo/rectangles.ts';
import { coastsIn, fillLand } from '../ground/coast.ts';
import { FAR_LAKES } from '../ground/far-lines.ts';
import { METRES_PER_DEGREE } from '../ground/grid.ts';
import { GREAT_LAKES } from './great-lakes.ts';

/** Outlines are finer than a map of the world shows: points closer than this share of a texel are passed over. */
const NEXT_POINT = 0.3;

/** In texels, positive on land, and no more than `reach`. Rows lie as far apart as `perDegree` says. */
export function shoreDistances(box: GeoBox, perDegree: number, reach: number): Float32Array {
  const [w, , , n] = box;
  const { cols, rows, values } = fillLand(box, perDegree);
  const nearest = new Float32Array(cols * rows).fill(reach);
  /** Meridians draw together, so a texel is as wide as its row says. */
  const widths = Float64Array.from({ length: rows }, (_, row) =>
    Math.max(0.02, Math.cos(((n - (row + 0.5) / perDegree) * Math.PI) / 180)),
  );

  /** Visits the texels around a stretch with their distances to it. */
  function around(
    [ax, ay, bx, by]: readonly [number, number, number, number],
    far: number,
    visit: (at: number, distance: number) => void,
  ): void {
    const top = Math.max(0, Math.floor(Math.min(ay, by) - far));
    const bottom = Math.min(rows - 1, Math.ceil(Math.max(ay, by) + far));
    for (let row = top; row <= bottom; row++) {
      const wide = widths[row];
      const left = Math.max(0, Math.floor(Math.min(ax, bx) - far / wide));
      const right = Math.min(cols - 1, Math.ceil(Math.max(ax, bx) + far / wide));
      const [dx, dy] = [(bx - ax) * wide, by - ay];
      const length2 = dx * dx + dy * dy || 1;
      for (let col = left; col <= right; col++) {
        const [x, y] = [(col + 0.5 - ax) * wide, row + 0.5 - ay];
        const along = Math.min(1, Math.max(0, (x * dx + y * dy) / length2));
        visit(row * cols + col, Math.hypot(x - along * dx, y - along * dy));
      }
    }
  }

  for (const outline of coastsIn(box)) {
    let [ax, ay] = [(outline[0] - w) * perDegree, (n - outline[1]) * perDegree];
    for (let i = 2; i <= outline.length; i += 2) {
      const next = i % outline.length;
      const [bx, by] = [(outline[next] - w) * perDegree, (n - outline[next + 1]) * perDegree];
      if (next && Math.hypot(bx - ax, by - ay) < NEXT_POINT) continue;
      // An outline closes over the pole, where there is no shore.
      if (Math.min(outline[i - 1], outline[next + 1]) > -90) {
        around([ax, ay, bx, by], reach, (at, distance) => {
          if (distance < nearest[at]) nearest[at] = distance;
        });
      }
      [ax, ay] = [bx, by];
    }
  }
  for (let at = 0; at < nearest.length; at++) if (!values[at]) nearest[at] *= -1;

  for (const { halfWidthM, line } of [...FAR_LAKES, ...GREAT_LAKES]) {
    const half = (halfWidthM / METRES_PER_DEGREE) * perDegree;
    for (let i = 1; i < line.length; i++) {
      const [ax, bx] = [line[i - 1], line[i]].map(({ lon }) => (lon - w) * perDegree);
      const [ay, by] = [line[i - 1], line[i]].map(({ lat }) => (n - lat) * perDegree);
      around([ax, ay, bx, by], half + reach, (at, distance) => {
        nearest[at] = Math.max(-reach, Math.min(nearest[at], distance - half));
      });
    }
  }
  return nearest;
}
