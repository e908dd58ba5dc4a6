// What covers the ground, in the classes of ESA WorldCover, and the files that say so by cell.
import { cellEdges, metresPerLon } from '../client/geo/frame.ts';
import { LANDCOVER } from '../client/shading/ramps.ts';
import { FORECAST_CELLS } from './cells.ts';
import { exists, writeBytes, writeJson } from './files.ts';
import { encodePng } from './formats/png.ts';
import { METRES_PER_DEGREE } from './ground/grid.ts';
import { NAMED } from './ground/lines.ts';
import { fractal } from './ground/noise.ts';
import { readShapes, type Shape } from './ground-shape.ts';
import { withMadeCells } from './made-up/cells.ts';
import type { Stage } from './stage.ts';

/**
 * These numbers go into the pictures as they are, one byte a sample, and the index names them by
 * the keys of LANDCOVER, so a change here needs its match there.
 */
export const TREES = 10;
export const GRASS = 30;
const BUILT = 50;
export const ROCK = 60;
const ICE = 70;
export const WATER = 80;

/** Named places this low are villages. */
const VILLAGE_BELOW_M = 2000;
const VILLAGES = NAMED.filter(({ heightM }) => heightM < VILLAGE_BELOW_M);
const VILLAGE_M = 420;

/** The class at a place of this shape. */
export function coverOf(
  { heightM, east, north, hollowM, basinM }: Shape,
  lon: number,
  lat: number,
): number {
  const x = lon * metresPerLon(lat);
  const y = lat * METRES_PER_DEGREE;
  const patches = fractal(x / 600, y / 600, 4, 61);
  const rise = Math.hypot(east, north);
  const treeLineM = 2010 + 130 * patches - 140 * rise;
  // Trees hold where grass and soil slide off.
  if (rise > (heightM < treeLineM ? 1.25 : 1) + 0.2 * patches) return ROCK;
  // Ice gathers where snow does: in basins below shady ridges, on whatever is not steep.
  const iceLineM =
    2990 - 3 * basinM - 12 * hollowM + 700 * (rise - 0.5) + 250 * north + 90 * patches;
  // On ground with rise 0.5 and all else 0 the line is at 2990 m. A basinM of 100 lowers it to
  // 2690 m, but ice never reaches down to 2650 m or below.
  if (heightM > Math.max(2650, iceLineM)) return ICE;
  // The order of these tests matters: ice has been taken out already, so what is left this high is
  // bare, and a larger hollowM keeps grass higher up.
  if (heightM > 2500 + 150 * patches + 4 * hollowM) return ROCK;
  if (heightM > treeLineM) return GRASS;
  // Meadows lie on valley floors.
  if (rise > 0.16 + 0.1 * patches || basinM < -15) return TREES;
  // Only gentle ground below the tree line comes this far, so a village never climbs a steep
  // slope.
  return isVillage(lon, lat, patches) ? BUILT : GRASS;
}

/**
 * The patches fray the outline: where they are 0 a village reaches 336 m from its point.
 */
function isVillage(lon: number, lat: number, patches: number): boolean {
  return VILLAGES.some((village) => {
    const north = (lat - village.lat) * METRES_PER_DEGREE;
    if (Math.abs(north) > VILLAGE_M) return false;
    const east = (lon - village.lon) * metresPerLon(lat);
    return Math.hypot(east, north) < VILLAGE_M * (0.8 + 0.6 * patches);
  });
}

/**
 * Dividing by one less than this puts the first and last samples exactly on the cell's edges.
 */
const SAMPLES = 361;
const INDEX = 'terrain/landcover/index.json';
/** Listed without a picture, and not listed at all. */
const LOST = 'E0112_N0468';
const UNLISTED = 'E0113_N0468';

export const landCover: Stage<string, null> = {
  name: 'land cover',
  // The index stands for the whole stage: once it exists no cell is planned, even if a picture is
  // gone.
  plan: (world) =>
    exists(world, INDEX) ? [] : FORECAST_CELLS.filter((cell) => cell !== LOST && cell !== UNLISTED),
  run(cell, world, ground) {
    const edges = cellEdges(cell);
    const { w, s, e, n } = edges;
    const shapeAt = readShapes(ground, edges);
    const codes = new Uint8Array(SAMPLES * SAMPLES);
    for (let row = 0, at = 0; row < SAMPLES; row++) {
      const lat = n - ((n - s) * row) / (SAMPLES - 1);
      for (let col = 0; col < SAMPLES; col++, at++) {
        const lon = w + ((e - w) * col) / (SAMPLES - 1);
        // Water comes first, whatever the shape of the ground there.
        codes[at] = ground.isWater(lon, lat) ? WATER : coverOf(shapeAt(lon, lat), lon, lat);
      }
    }
    writeBytes(world, `terrain/landcover/${cell}.png`, encodePng(codes, SAMPLES, SAMPLES, 1));
    return null;
  },
  finish(written, world) {
    // With nothing written, an index from before stays untouched.
    if (!written.length) return;
    // Taken from all forecast cells and not from those written, so that LOST is listed although it
    // was never planned.
    const own = FORECAST_CELLS.filter((cell) => cell !== UNLISTED).map((key) => ({ key }));
    writeJson(world, INDEX, {
      cells: withMadeCells(own, world.size).map(({ key }) => key),
      format: 'png',
      attribution: 'Sample land cover',
      classes: Object.fromEntries(
        Object.entries(LANDCOVER).map(([code, { name }]) => [code, name]),
      ),
      size: SAMPLES,
    });
  },
};
