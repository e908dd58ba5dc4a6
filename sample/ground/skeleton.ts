// The named crests and valleys as they wind over the ground, and the nearest of them for every place.
import { metresPerLon } from '../../client/geo/frame.ts';
import { type Grid, METRES_PER_DEGREE } from './grid.ts';
import type { GroundLine, NamedPoint } from './lines.ts';
import { fractal } from './noise.ts';
import { NONE, spreadParabolas } from './parabolas.ts';
import { holdSlopes } from './slopes.ts';

/** Half the width of a valley's flat floor: rivers filled the low ones. */
export const floorHalfWidthM = (heightM: number) =>
  Math.min(1100, Math.max(90, 1350 - 0.85 * heightM));

const SPACING_M = 25;

/**
 * Between two of its points a line strays to the sides and hangs through, both by a share of their
 * distance.
 */
export function wind(
  lines: readonly GroundLine[],
  stray: number,
  sag = 0,
  spacingM = SPACING_M,
): NamedPoint[] {
  return lines.flatMap((line) =>
    line.slice(1).flatMap((end, i) => {
      const start = line[i];
      const kx = metresPerLon(start.lat);
      const eastM = (end.lon - start.lon) * kx;
      const northM = (end.lat - start.lat) * METRES_PER_DEGREE;
      const lengthM = Math.hypot(eastM, northM);
      const seed = Math.round(1000 * (start.lon + end.lat));
      const steps = Math.ceil(lengthM / spacingM);
      return Array.from({ length: steps + 1 }, (_, step) => {
        const t = step / steps;
        const free = Math.sin(Math.PI * t);
        const aside = stray * free * fractal((t * lengthM) / 1800, 0.5, 3, seed);
        const notches = 0.7 + fractal((t * lengthM) / 900, 0.5, 2, seed + 7);
        return {
          lon: start.lon + t * (end.lon - start.lon) - (aside * northM) / kx,
          lat: start.lat + t * (end.lat - start.lat) + (aside * eastM) / METRES_PER_DEGREE,
          heightM:
            start.heightM + t * (end.heightM - start.heightM) - sag * free * notches * lengthM,
        };
      });
    }),
  );
}

/** Rivers and the floors beside them. */
export const windValleys = (valleys: readonly GroundLine[]) => wind(valleys, 0.14);

export interface Nearest {
  readonly distanceM: Float32Array;
  readonly heightM: Float32Array;
}

/** Sets the points' samples to 0 and all others beyond reach; tells the heights at the points. */
function mark(points: readonly NamedPoint[], { cols, rows, w, n, stepLon, stepLat }: Grid) {
  const distanceM = new Float32Array(cols * rows).fill(NONE);
  const heights = new Float32Array(cols * rows);
  const origin = new Int32Array(cols * rows);
  for (let at = 0; at < origin.length; at++) origin[at] = at;
  for (const { lon, lat, heightM } of points) {
    const col = Math.round((lon - w) / stepLon);
    const row = Math.round((n - lat) / stepLat);
    if (col < 0 || row < 0 || col >= cols || row >= rows) continue;
    const at = row * cols + col;
    // The first stays: lines begin and end at their true points.
    if (distanceM[at] === 0) continue;
    distanceM[at] = 0;
    heights[at] = heightM;
  }
  return { distanceM, heights, origin };
}

function heightsAt(origin: Int32Array, heights: Float32Array): Float32Array {
  const heightM = new Float32Array(origin.length);
  for (let at = 0; at < origin.length; at++) heightM[at] = heights[origin[at]];
  return heightM;
}

/** How far the nearest of the points lies from every sample, and how high. */
export function findNearest(points: readonly NamedPoint[], grid: Grid): Nearest {
  const { distanceM, heights, origin } = mark(points, grid);
  spreadParabolas(distanceM, grid, 1, origin);
  const stepM = grid.stepLat * METRES_PER_DEGREE;
  for (let at = 0; at < distanceM.length; at++) distanceM[at] = stepM * Math.sqrt(distanceM[at]);
  return { distanceM, heightM: heightsAt(origin, heights) };
}

const WALL_M = 1e6;

/** The same for the valley that a place drains to: the way there crosses no crest. */
export function findValley(
  valleys: readonly NamedPoint[],
  crests: readonly NamedPoint[],
  grid: Grid,
): Nearest {
  const { distanceM, heights, origin } = mark(valleys, grid);
  const stepM = grid.stepLat * METRES_PER_DEGREE;
  const rise = mark(crests, grid).distanceM.map((away) => (away === 0 ? WALL_M : stepM));
  holdSlopes(distanceM, grid, rise, 16, origin);
  for (let at = 0; at < distanceM.length; at++) {
    if (distanceM[at] >= WALL_M) distanceM[at] -= WALL_M - stepM;
  }
  return { distanceM, heightM: heightsAt(origin, heights) };
}
