// What it takes to gather the heights over which mountains cast their shadows.
import { Frame, rectBetween } from '../client/geo/frame.ts';
import { SEG, tileBounds, tileOf } from '../client/geo/mercator.ts';
import { REGIONS } from '../client/geo/regions.ts';
import { type MosaicTile, mosaicSteps } from '../client/sky/shadow-mosaic.ts';
import type { Bench, Figure } from './lab/take.ts';

/**
 * The mosaic has N by N heights over a square with sides of S, which puts them about 33.1 apart
 * (33,941 / 1024).
 */
const N = 1024;
const S = 33_941;
const [LON, LAT] = [11.15, 47];
const Z = 13;
/**
 * Odd, so that the sorted runs have a true middle: 9 >> 1 is index 4, with four runs on either
 * side.
 */
const RUNS = 9;

/** A square of tiles around the look point. */
function tilesAround(frame: Frame): MosaicTile[] {
  // All tiles share this one array, with heights from 2000 to 2699. It has SEG + 1 values a side,
  // because SEG segments have one more corner than segments.
  const h = Float32Array.from({ length: (SEG + 1) ** 2 }, (_, i) => 2000 + (i % 700));
  const [x0, y0] = tileOf(LON, LAT, Z);
  return Array.from({ length: 169 }, (_, i) => {
    // The 169 tiles form 13 rows of 13, from 6 before the middle tile to 6 after it. Number 84 is
    // the middle: 84 % 13 and 84 / 13 rounded down are both 6.
    const [x, y] = [x0 - 6 + (i % 13), y0 - 6 + Math.floor(i / 13)];
    const { w, s, e, n } = tileBounds(Z, x, y);
    return { z: Z, x, y, N: SEG, h, rect: rectBetween(frame, w, s, e, n), dead: false };
  });
}

async function gatherHeights(): Promise<Figure[]> {
  const frame = new Frame(REGIONS.alps.frame);
  const tiles = tilesAround(frame);
  const [x, z] = frame.toWorld(LON, LAT);
  // Made once and written over by each run, so that no run pays for allocating it.
  const heights = new Float32Array(N * N);
  const runs = Array.from({ length: RUNS }, () => {
    const startMs = performance.now();
    let [stepMs, longestMs] = [startMs, 0];
    // The steps do their work between the yields, so the time from one pass of the loop to the
    // next is the length of one piece. What follows the last yield enters only `allMs`.
    for (const _ of mosaicSteps(heights, N, { x0: x - S / 2, z0: z - S / 2, S }, tiles, frame)) {
      const nowMs = performance.now();
      longestMs = Math.max(longestMs, nowMs - stepMs);
      stepMs = nowMs;
    }
    return { allMs: performance.now() - startMs, longestMs };
  });
  // The two medians are taken separately and may come from different runs. Sorting works on the
  // copy from `map`, so `runs` keeps its order.
  const median = (part: 'allMs' | 'longestMs') =>
    runs.map((run) => run[part]).sort((a, b) => a - b)[RUNS >> 1];
  return [
    { name: 'Heights for cast shadows', value: `${median('allMs').toFixed(1)} ms` },
    { name: 'Its longest piece', value: `${median('longestMs').toFixed(2)} ms` },
  ];
}

export const benchShadowMosaic: Bench = (take) => take(gatherHeights);
