// The one source of all heights of the sample world.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { metresPerLon } from '../../client/geo/frame.ts';
import type { Ground, Relief } from '../stage.ts';
import { AREAS, type Area, fileOf, stripsOf } from './areas.ts';
import { createFarGround } from './far.ts';
import { layOut, METRES_PER_DEGREE } from './grid.ts';
import { type Lake, RANGES } from './lines.ts';
import { noise } from './noise.ts';
import { surfaceM } from './surface.ts';

/** `folder` holds all strips. */
export const readRelief = (folder: string): Relief =>
  AREAS.map((area) => {
    const { cols, rows } = layOut(area.bounds, area.stepM);
    // Shared memory can go to worker threads without a copy.
    const bytes = new Uint8Array(new SharedArrayBuffer(4 * cols * rows));
    for (const strip of stripsOf(area)) {
      // Four bytes a height: with 500 columns, a strip from row 100 starts at byte 200,000.
      bytes.set(readFileSync(join(folder, fileOf(strip))), 4 * strip.first * cols);
    }
    return new Float32Array(bytes.buffer);
  });

const DETAILED = AREAS.slice(1);

/** Ridges at an area's edge lack what was cut off, so it fades in behind a rim. */
const RIM_DEG = 0.015;
const FADE_SAMPLES = 110;

/**
 * 0 outside and on the rim, then rising evenly to 1 over FADE_SAMPLES samples: at a step of 30 m,
 * 1650 m past the rim gives 0.5.
 */
function shareOf(
  { bounds: [w, s, e, n], stepM, bayDeg = 0 }: Area,
  lon: number,
  lat: number,
): number {
  let inside = Math.min(lon - w, e - lon, lat - s, n - lat) - RIM_DEG;
  if (inside <= 0) return 0;
  // Moves the edge by about -0.1 to 1.3 times `bayDeg`, mostly inward; without `bayDeg` it stays
  // straight.
  if (inside < 2 * bayDeg) inside -= bayDeg * (0.6 + noise(lon / 0.14, lat / 0.1, 6));
  if (inside <= 0) return 0;
  return Math.min(1, (inside * METRES_PER_DEGREE) / (FADE_SAMPLES * stepM));
}

export function openGround(relief: Relief): Ground {
  const [farGrid, ...grids] = AREAS.map(({ bounds, stepM }, i) => ({
    ...layOut(bounds, stepM),
    values: relief[i],
  }));
  const far = createFarGround(farGrid);
  // The finest first.
  const pieces = grids.map((grid, i) => ({ ...DETAILED[i], grid })).reverse();

  // Each piece takes its share of what the finer ones left, so the weights add up to 1: shares of
  // 0.5 and 0.4 weigh 0.5 and 0.2, and 0.3 is left for the far ground.
  function dryM(lon: number, lat: number): number {
    let height = 0;
    let missing = 1;
    for (const piece of pieces) {
      const share = missing * shareOf(piece, lon, lat);
      if (share > 0) height += share * surfaceM(piece.grid, lon, lat);
      missing -= share;
      if (missing < 1e-9) return height;
    }
    return height + missing * far.heightM(lon, lat);
  }

  return {
    heightM(lon, lat) {
      const lake = lakeAt(lon, lat);
      if (!lake) return dryM(lon, lat);
      if (lake.shoreM <= 0) return lake.levelM;
      // Squared, so that the ground leaves the water level: 60 m from the shore it has a quarter
      // of its height above the lake.
      const share = lake.shoreM / SHORE_M;
      return lake.levelM + share * share * (dryM(lon, lat) - lake.levelM);
    },
    isWater(lon, lat) {
      const lake = lakeAt(lon, lat);
      // Near a lake only its own shore decides; the far water counts just where no detailed area
      // has a share.
      return lake ? lake.shoreM <= 0 : isFar(lon, lat) && far.isWater(lon, lat);
    },
  };
}

const isFar = (lon: number, lat: number) => DETAILED.every((area) => shareOf(area, lon, lat) === 0);

const LAKES = RANGES.flatMap(({ lakes }) => lakes);
const SHORE_M = 120;

/** How much the shore winds, as a share of the lake's size. */
const RAGGED = 0.25;

function lakeAt(lon: number, lat: number) {
  for (const lake of LAKES) {
    const north = (lat - lake.lat) * METRES_PER_DEGREE;
    // A cheap square test before the noise; it takes the half length both ways, so that must be
    // the longer half.
    const reach = (1 + RAGGED) * lake.halfLengthM + SHORE_M;
    if (north > reach || north < -reach) continue;
    const east = (lon - lake.lon) * metresPerLon(lake.lat);
    if (east > reach || east < -reach) continue;
    const shoreM = shoreDistanceM(lake, east, north);
    // Where the surroundings of two lakes overlap, the first in the list wins.
    if (shoreM < SHORE_M) return { levelM: lake.levelM, shoreM };
  }
  return undefined;
}

/** Metres from the shore on the way to the lake's middle, negative on the water. */
function shoreDistanceM(lake: Lake, east: number, north: number): number {
  // Clockwise from north: at 90 degrees `along` points east.
  const bearing = lake.bearingDeg * (Math.PI / 180);
  const along = east * Math.sin(bearing) + north * Math.cos(bearing);
  const across = east * Math.cos(bearing) - north * Math.sin(bearing);
  const away = Math.hypot(along / lake.halfLengthM, across / lake.halfWidthM);
  const shore = 1 + RAGGED * noise(along / 300, across / 300, 3);
  // `away` is 1 on the plain ellipse. At 600 m from the middle with `away` 1.2 and `shore` 1, the
  // shore is 100 m off. The middle itself would divide by zero.
  return away > 0 ? (1 - shore / away) * Math.hypot(along, across) : -lake.halfWidthM;
}
