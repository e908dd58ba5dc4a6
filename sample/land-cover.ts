// What covers the ground, in the classes of ESA WorldCover, and the files that say so by cell.
import { cellEdges } from '../client/geo/frame.ts';
import { LANDCOVER } from '../client/shading/ramps.ts';
import { FORECAST_CELLS } from './cells.ts';
import { exists, writeBytes, writeJson } from './files.ts';
import { encodePng } from './formats/png.ts';
import { METRES_PER_DEGREE } from './ground/grid.ts';
import { NAMED } from './ground/lines.ts';
import { noise } from './ground/noise.ts';
import type { Ground, Stage } from './stage.ts';

const TREES = 10;
const GRASS = 30;
const BUILT = 50;
const ROCK = 60;
const ICE = 70;
const WATER = 80;

/** Named places this low are villages. */
const VILLAGE_BELOW_M = 2000;
const VILLAGES = NAMED.filter(({ heightM }) => heightM < VILLAGE_BELOW_M);
const VILLAGE_M = 420;

export interface Cover {
  code: number;
  heightM: number;
  /** Metres a metre, east and north. */
  east: number;
  north: number;
}

export function coverAt(ground: Ground, lon: number, lat: number, stepM = 30): Cover {
  const kx = METRES_PER_DEGREE * Math.cos((lat * Math.PI) / 180);
  const heightM = ground.heightM(lon, lat);
  const east = (ground.heightM(lon + stepM / kx, lat) - heightM) / stepM;
  const north = (ground.heightM(lon, lat + stepM / METRES_PER_DEGREE) - heightM) / stepM;
  const code = ground.isWater(lon, lat)
    ? WATER
    : classOf(heightM, Math.hypot(east, north), lon * kx, lat * METRES_PER_DEGREE, lon, lat);
  return { code, heightM, east, north };
}

function classOf(
  heightM: number,
  rise: number,
  x: number,
  y: number,
  lon: number,
  lat: number,
): number {
  const patches = noise(x / 600, y / 600, 61) + 0.5 * noise(x / 170, y / 170, 62);
  if (rise > 1) return ROCK;
  if (heightM > 2900 + 150 * patches && rise < 0.47) return ICE;
  if (heightM > 2500 + 150 * patches) return ROCK;
  const treeLineM = 1980 + 130 * patches - 220 * rise;
  if (heightM > treeLineM) return GRASS;
  if (rise > 0.16 + 0.1 * patches) return TREES;
  const isVillage = VILLAGES.some((village) => {
    const north = (lat - village.lat) * METRES_PER_DEGREE;
    if (Math.abs(north) > VILLAGE_M) return false;
    const east = (lon - village.lon) * METRES_PER_DEGREE * Math.cos((lat * Math.PI) / 180);
    return Math.hypot(east, north) < VILLAGE_M * (0.8 + 0.6 * patches);
  });
  return isVillage ? BUILT : GRASS;
}

const SAMPLES = 361;
const INDEX = 'terrain/landcover/index.json';
/** Listed without a picture, and not listed at all. */
const LOST = 'E0112_N0468';
const UNLISTED = 'E0113_N0468';

export const landCover: Stage<string, null> = {
  name: 'land cover',
  plan: (world) =>
    exists(world, INDEX) ? [] : FORECAST_CELLS.filter((cell) => cell !== LOST && cell !== UNLISTED),
  run(cell, world, ground) {
    const { w, s, e, n } = cellEdges(cell);
    const codes = new Uint8Array(SAMPLES * SAMPLES);
    for (let row = 0, at = 0; row < SAMPLES; row++) {
      const lat = n - ((n - s) * row) / (SAMPLES - 1);
      for (let col = 0; col < SAMPLES; col++, at++) {
        codes[at] = coverAt(ground, w + ((e - w) * col) / (SAMPLES - 1), lat).code;
      }
    }
    writeBytes(world, `terrain/landcover/${cell}.png`, encodePng(codes, SAMPLES, SAMPLES, 1));
    return null;
  },
  finish(written, world) {
    if (!written.length) return;
    writeJson(world, INDEX, {
      cells: FORECAST_CELLS.filter((cell) => cell !== UNLISTED),
      format: 'png',
      attribution: 'Sample land cover',
      classes: Object.fromEntries(
        Object.entries(LANDCOVER).map(([code, { name }]) => [code, name]),
      ),
      size: SAMPLES,
    });
  },
};
