// Heights and depths of the whole Earth about every 20 km, and hills made up between them.
import type { GeoBox } from '../../client/geo/rectangles.ts';
import { readGreys } from './greys.ts';
import { bicubic, bilinear, EAST_M, type Grid, METRES_PER_DEGREE } from './grid.ts';
import { fractal } from './noise.ts';
import picture from './world-relief.png?inline';

// As `scripts/world-relief.mjs` writes them.
const SEA_LEVEL = 24;
const LAND_STEPS = 100;
const HIGHEST_M = 6500;
const DEEPEST_M = 7000;
const COLS = 2048;
const ROWS = 1024;
const PER_DEGREE = COLS / 360;

let codes: Uint8Array | undefined;

/** Metres by which `rise` steps of `steps` stand above or below the sea's level. */
const metres = (rise: number, steps: number, mostM: number) =>
  mostM * (Math.max(0, rise) / steps) ** 2;

/** The part of the Earth around a box: metres above the sea, and metres below it. */
export function readWorldRelief([w, s, e, n]: GeoBox): { readonly land: Grid; readonly sea: Grid } {
  codes ??= readGreys(picture, COLS);
  // Two samples more on each side, for smooth reading up to the edge.
  const firstCol = Math.floor((w + 180) * PER_DEGREE) - 2;
  const firstRow = Math.floor((90 - n) * PER_DEGREE) - 2;
  const cols = Math.ceil((e + 180) * PER_DEGREE) + 2 - firstCol;
  const rows = Math.ceil((90 - s) * PER_DEGREE) + 2 - firstRow;
  const grid = {
    w: (firstCol + 0.5) / PER_DEGREE - 180,
    n: 90 - (firstRow + 0.5) / PER_DEGREE,
    stepLon: 1 / PER_DEGREE,
    stepLat: 1 / PER_DEGREE,
    cols,
    rows,
  };
  const land = new Float32Array(cols * rows);
  const sea = new Float32Array(cols * rows);
  for (let at = 0; at < land.length; at++) {
    const row = Math.min(ROWS - 1, Math.max(0, firstRow + Math.floor(at / cols)));
    const col = (firstCol + (at % cols) + COLS) % COLS;
    const code = codes[row * COLS + col];
    land[at] = metres(code - SEA_LEVEL - 1, LAND_STEPS, HIGHEST_M);
    sea[at] = metres(SEA_LEVEL - code, SEA_LEVEL, DEEPEST_M);
  }
  return { land: { ...grid, values: land }, sea: { ...grid, values: sea } };
}

/** How much higher and lower the hills are than the mean over 20 km, as a share of its own changes. */
const HILLS = 2.8;
const HILLS_LENGTH_M = 11_000;

/** Heights of the land in a box, fine enough to be seen from 400 km. */
export function createWorldGround(box: GeoBox): (lon: number, lat: number) => number {
  const { land } = readWorldRelief(box);
  const { values, cols } = land;
  const changes = values.map((heightM, at) => {
    const around = [at - cols, at - 1, at + 1, at + cols].map((near) => values[near] ?? heightM);
    return (Math.max(...around) - Math.min(...around)) / 2;
  });
  const rough = { ...land, values: changes };
  return (lon, lat) => {
    const x = (lon - land.w) / land.stepLon;
    const y = (land.n - lat) / land.stepLat;
    const hills = fractal(
      (lon * EAST_M) / HILLS_LENGTH_M,
      (lat * METRES_PER_DEGREE) / HILLS_LENGTH_M,
      5,
      71,
    );
    // Ridges are sharp and valleys wide.
    const ridgeM = HILLS * bilinear(rough, x, y) * (0.35 - 1.4 * Math.abs(hills));
    return Math.max(2, bicubic(land, x, y) + ridgeM);
  };
}
