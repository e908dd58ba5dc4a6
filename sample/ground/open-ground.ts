// The one source of all heights of the sample world.
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Ground } from '../stage.ts';
import { AREAS, type Area, bakeStrip, type Strip, stripsOf } from './bake.ts';
import { createFarGround } from './far.ts';
import { type Grid, METRES_PER_DEGREE, makeGrid } from './grid.ts';
import { type Lake, RANGES } from './lines.ts';
import { noise } from './noise.ts';
import { surfaceM } from './surface.ts';

const fileOf = (folder: string, { area, first }: Strip) =>
  join(folder, `${area.name}-${first}.f32`);

/** The strips that are still missing. */
export const unbakedStrips = (folder: string): Strip[] =>
  AREAS.flatMap(stripsOf).filter((strip) => !existsSync(fileOf(folder, strip)));

export function writeStrip(folder: string, strip: Strip): void {
  const file = fileOf(folder, strip);
  mkdirSync(folder, { recursive: true });
  writeFileSync(`${file}.part`, bakeStrip(strip));
  renameSync(`${file}.part`, file);
}

interface Piece extends Area {
  readonly grid: Grid;
}

function readArea(folder: string, area: Area): Piece {
  const grid = makeGrid(area.bounds, area.stepM);
  for (const strip of stripsOf(area)) {
    const bytes = readFileSync(fileOf(folder, strip));
    new Uint8Array(grid.values.buffer).set(bytes, 4 * strip.first * grid.cols);
  }
  return { ...area, grid };
}

/** What an area's edge cut off is missing there, so it fades in behind its rim. Degrees. */
const RIM_DEG = 0.015;
const FADE_DEG = 0.03;

function shareOf([w, s, e, n]: Area['bounds'], lon: number, lat: number): number {
  const inside = Math.min(lon - w, e - lon, lat - s, n - lat) - RIM_DEG;
  return inside <= 0 ? 0 : inside >= FADE_DEG ? 1 : inside / FADE_DEG;
}

/** `folder` holds all strips. */
export function openGround(folder: string): Ground {
  const far = createFarGround();
  // The finest first.
  const pieces = AREAS.map((area) => readArea(folder, area)).reverse();

  function dryM(lon: number, lat: number): number {
    let height = 0;
    let missing = 1;
    for (const { bounds, grid } of pieces) {
      const share = missing * shareOf(bounds, lon, lat);
      if (share > 0) height += share * surfaceM(grid, lon, lat);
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
      const share = lake.shoreM / SHORE_M;
      return lake.levelM + share * share * (dryM(lon, lat) - lake.levelM);
    },
    isWater(lon, lat) {
      const lake = lakeAt(lon, lat);
      return lake ? lake.shoreM <= 0 : isFar(lon, lat) && far.isSea(lon, lat);
    },
  };
}

const isFar = (lon: number, lat: number) =>
  RANGES.every(({ bounds }) => shareOf(bounds, lon, lat) === 0);

const LAKES = RANGES.flatMap(({ lakes }) => lakes);
const SHORE_M = 120;

function lakeAt(lon: number, lat: number) {
  for (const lake of LAKES) {
    const north = (lat - lake.lat) * METRES_PER_DEGREE;
    const reach = lake.halfLengthM + SHORE_M;
    if (north > reach || north < -reach) continue;
    const east = (lon - lake.lon) * METRES_PER_DEGREE * Math.cos((lake.lat * Math.PI) / 180);
    if (east > reach || east < -reach) continue;
    const shoreM = shoreDistanceM(lake, east, north);
    if (shoreM < SHORE_M) return { levelM: lake.levelM, shoreM };
  }
  return undefined;
}

/** Roughly metres from the shore, negative on the water. */
function shoreDistanceM(lake: Lake, east: number, north: number): number {
  const bearing = lake.bearingDeg * (Math.PI / 180);
  const along = east * Math.sin(bearing) + north * Math.cos(bearing);
  const across = east * Math.cos(bearing) - north * Math.sin(bearing);
  const ragged = 1 + 0.25 * noise(along / 300, across / 300, 3);
  return (
    (Math.hypot(along / lake.halfLengthM, across / lake.halfWidthM) - ragged) * lake.halfWidthM
  );
}
