// The one source of all heights of the sample world.
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Ground } from '../stage.ts';
import { bake } from './bake.ts';
import { createFarGround } from './far.ts';
import { bicubic, bilinear, type Grid, METRES_PER_DEGREE } from './grid.ts';
import { type Lake, RANGES, type Range } from './lines.ts';
import { noise } from './noise.ts';

/** The detailed ground fades into the far one over this stretch at its rim. */
const RIM_DEG = 0.05;
const SHORE_M = 120;

const bakedFile = (folder: string, range: Range) => join(folder, `${range.id}.json`);

export const isBaked = (folder: string, range: Range) => existsSync(bakedFile(folder, range));

/** Some ten seconds for a whole range, once. */
export function bakeGround(folder: string, range: Range): void {
  const file = bakedFile(folder, range);
  mkdirSync(folder, { recursive: true });
  const { values, ...grid } = bake(range);
  writeFileSync(`${file}.f32`, values);
  writeFileSync(`${file}.part`, JSON.stringify(grid));
  renameSync(`${file}.part`, file); // last, so that a grid is there as a whole or not at all
}

function readBaked(folder: string, range: Range): Grid {
  const file = bakedFile(folder, range);
  const { buffer, byteOffset, length } = readFileSync(`${file}.f32`);
  const values = new Float32Array(buffer.slice(byteOffset, byteOffset + length));
  return { ...(JSON.parse(readFileSync(file, 'utf8')) as Omit<Grid, 'values'>), values };
}

interface Correction {
  readonly lon: number;
  readonly lat: number;
  offM: number;
}

interface Piece {
  readonly range: Range;
  readonly grid: Grid;
  /** Metres a degree of longitude, in the middle of the range. */
  readonly kx: number;
  readonly corrections: Correction[];
}

/** How far out a named point still bends the ground to its exact height. */
const TOUCH_M = 220;

/** `folder` holds what `bakeGround` made. */
export function openGround(folder: string, ranges: readonly Range[] = RANGES): Ground {
  const far = createFarGround();
  const pieces = ranges.map((range): Piece => {
    const [, s, , n] = range.bounds;
    const kx = METRES_PER_DEGREE * Math.cos(((s + n) / 2) * (Math.PI / 180));
    return { range, grid: readBaked(folder, range), kx, corrections: [] };
  });
  for (const piece of pieces) {
    const named = [...piece.range.crests, ...piece.range.valleys].flat().filter(({ name }) => name);
    const corrections = named.map(({ lon, lat, heightM }) => ({
      lon,
      lat,
      offM: heightM - detailedM(piece, lon, lat),
    }));
    piece.corrections.push(...corrections);
  }

  function pieceAt(lon: number, lat: number): Piece | undefined {
    return pieces.find(({ range: { bounds } }) => {
      const [w, s, e, n] = bounds;
      return lon > w && lon < e && lat > s && lat < n;
    });
  }

  function heightM(lon: number, lat: number): number {
    const piece = pieceAt(lon, lat);
    if (!piece) return far.heightM(lon, lat);
    const lake = lakeAt(piece, lon, lat);
    if (lake && lake.shoreM <= 0) return lake.levelM;
    const [w, s, e, n] = piece.range.bounds;
    const inside = Math.min(lon - w, e - lon, lat - s, n - lat) / RIM_DEG;
    let height = detailedM(piece, lon, lat);
    if (inside < 1) height += (1 - inside) * (far.heightM(lon, lat) - height);
    if (!lake) return height;
    const share = lake.shoreM / SHORE_M;
    return lake.levelM + share * share * (height - lake.levelM);
  }

  return {
    heightM,
    isWater(lon, lat) {
      const piece = pieceAt(lon, lat);
      if (!piece) return far.isSea(lon, lat);
      return (lakeAt(piece, lon, lat)?.shoreM ?? 1) <= 0;
    },
  };
}

function lakeAt({ range, kx }: Piece, lon: number, lat: number) {
  for (const lake of range.lakes) {
    const shoreM = shoreDistanceM(
      lake,
      (lon - lake.lon) * kx,
      (lat - lake.lat) * METRES_PER_DEGREE,
    );
    if (shoreM < SHORE_M) return { levelM: lake.levelM, shoreM };
  }
  return undefined;
}

/** Roughly metres from the shore, negative on the water. */
function shoreDistanceM(lake: Lake, east: number, north: number): number {
  const reach = lake.halfLengthM + SHORE_M;
  if (Math.abs(east) > reach || Math.abs(north) > reach) return Infinity;
  const bearing = lake.bearingDeg * (Math.PI / 180);
  const along = east * Math.sin(bearing) + north * Math.cos(bearing);
  const across = east * Math.cos(bearing) - north * Math.sin(bearing);
  const ragged = 1 + 0.25 * noise(along / 300, across / 300, 3);
  return (
    (Math.hypot(along / lake.halfLengthM, across / lake.halfWidthM) - ragged) * lake.halfWidthM
  );
}

function detailedM({ grid, kx, corrections }: Piece, lon: number, lat: number): number {
  const x = (lon - grid.w) / grid.stepLon;
  const y = (grid.n - lat) / grid.stepLat;
  let height = bicubic(grid, x, y) + finestM(grid, x, y, lon * kx, lat * METRES_PER_DEGREE);
  for (const { lon: atLon, lat: atLat, offM } of corrections) {
    const north = (lat - atLat) * METRES_PER_DEGREE;
    if (north > TOUCH_M || north < -TOUCH_M) continue;
    const away = Math.hypot(north, (lon - atLon) * kx) / TOUCH_M;
    if (away < 1) height += offM * (1 - away * away) ** 2;
  }
  return height;
}

/** Ribs, gullies and boulders between the grid's samples: the rougher, the steeper the ground. */
function finestM(grid: Grid, x: number, y: number, eastM: number, northM: number): number {
  const stepM = grid.stepLat * METRES_PER_DEGREE;
  const here = bilinear(grid, x, y);
  const rise = Math.hypot(bilinear(grid, x + 1, y) - here, bilinear(grid, x, y + 1) - here) / stepM;
  const rough = Math.min(1, Math.max(0, (rise - 0.12) / 0.6));
  const ribs = 0.35 - Math.abs(noise(eastM / 170, northM / 170, 71));
  const blocks = noise(eastM / 62, northM / 62, 72) + 0.5 * noise(eastM / 27, northM / 27, 73);
  return rough * (14 * ribs + 3.5 * blocks) + 0.3 * blocks;
}
