// Cuts borders down to what the screen shows: a dashed line costs by its length, seen or not. Pure.
import type { Frame } from '../../geo/frame.ts';
import type { WorldCorners } from '../../geo/rectangles.ts';
import type { Polyline } from '../labels/range-curve.ts';

/** In metres of the range's frame. */
export interface WorldLine {
  readonly x: Float64Array;
  readonly z: Float64Array;
  /** Along the line, from its start. */
  readonly way: Float64Array;
  readonly box: WorldCorners;
}

/** The ground that the screen covers, and CSS pixels a metre in its middle. */
export interface Footprint {
  readonly box: WorldCorners;
  readonly pxPerM: number;
}

/** A stretch of a line without gaps: CSS pixels, x and y in turn. */
export interface Run {
  readonly points: readonly number[];
  /** Where it starts in the pattern of the whole line's dashes, in CSS pixels. */
  readonly startPx: number;
}

/** Writes the place on the screen into `out`; false where there is none. */
export type ToScreen = (x: number, z: number, out: { x: number; y: number }) => boolean;

export function toWorldLine(line: Polyline, frame: Pick<Frame, 'toWorld'>): WorldLine {
  const [x, z, way] = [0, 1, 2].map(() => new Float64Array(line.length));
  for (const [i, [lon, lat]] of line.entries()) {
    [x[i], z[i]] = frame.toWorld(lon, lat);
    if (i > 0) way[i] = way[i - 1] + Math.hypot(x[i] - x[i - 1], z[i] - z[i - 1]);
  }
  return { x, z, way, box: [Math.min(...x), Math.min(...z), Math.max(...x), Math.max(...z)] };
}

/** Whether two places lie beyond the same side of a box. */
const passes = (
  [west, north, east, south]: WorldCorners,
  x0: number,
  z0: number,
  x1: number,
  z1: number,
) =>
  Math.max(x0, x1) < west ||
  Math.min(x0, x1) > east ||
  Math.max(z0, z1) < north ||
  Math.min(z0, z1) > south;

/** Without a footprint everything counts as seen. */
export function visibleRuns(
  lines: readonly WorldLine[],
  footprint: Footprint | null,
  toScreen: ToScreen,
): Run[] {
  const runs: Run[] = [];
  const [from, to] = [
    { x: 0, y: 0 },
    { x: 0, y: 0 },
  ];
  for (const { x, z, way, box } of lines) {
    if (footprint && passes(footprint.box, box[0], box[1], box[2], box[3])) continue;
    let points: number[] | null = null;
    for (let i = 1; i < x.length; i++) {
      const isSeen =
        !(footprint && passes(footprint.box, x[i - 1], z[i - 1], x[i], z[i])) &&
        (points !== null || toScreen(x[i - 1], z[i - 1], from)) &&
        toScreen(x[i], z[i], to);
      if (!isSeen) {
        points = null;
        continue;
      }
      if (!points) {
        points = [from.x, from.y];
        runs.push({ points, startPx: way[i - 1] * (footprint?.pxPerM ?? 0) });
      }
      points.push(to.x, to.y);
    }
  }
  return runs;
}
