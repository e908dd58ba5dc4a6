// Snow depth as tiles of the 3D scene, for today and yesterday, made from the cells' own fields.
import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { advanceDay } from '../../client/core/days/vienna-clock.ts';
import { decodeNq1 } from '../../client/core/raster/nq1.ts';
import { cellOf, cellSW } from '../../client/geo/frame.ts';
import {
  key,
  parentOf,
  parseKey,
  SEG,
  sampleLonLat,
  tileBounds,
  tileOf,
} from '../../client/geo/mercator.ts';
import { ALPS_CELLS } from '../cells.ts';
import { exists, writeBytes, writeJson } from '../files.ts';
import { encodeNq1, gzipStill } from '../formats/nq1.ts';
import type { Stage, World } from '../stage.ts';
import { forecastDays, type ProductDay, pathOf } from './calendar.ts';

const SIDE = 128;
const SHALLOWEST = 7;
const DEEPEST = 13;
const PIXELS = 360;

interface TilesTask {
  day: ProductDay;
  /** All tiles of a level in one file, read by byte ranges. */
  isPacked: boolean;
}

const base = (day: ProductDay) => `data/merc/${pathOf(day)}`;

export const displayTiles: Stage<TilesTask, null> = {
  name: 'snow tiles',
  plan(world) {
    const days = forecastDays(world.today).filter(({ product }) => product === 'dezorozer_30m');
    const wanted = [0, -1].flatMap((rel) => {
      const day = days.find(({ date }) => date === advanceDay(world.today, rel));
      return day ? [{ day, isPacked: rel < 0 }] : [];
    });
    dropOthers(world, wanted);
    return wanted.filter(({ day, isPacked }) => {
      const has = exists(world, `${base(day)}/manifest.json`);
      return !has || isPacked !== exists(world, `${base(day)}/13.pack`);
    });
  },
  run({ day, isPacked }, world) {
    const tiles = shrink(cutTiles(world, day));
    rmSync(join(world.folder, base(day)), { recursive: true, force: true });
    const files = [...tiles].map(([tile, codes]) => {
      const raster = { w: SIDE, h: SIDE, frames: [codes], scale: 0.001, offset: 0 };
      return [tile, gzipStill(encodeNq1(raster))] as const;
    });
    if (isPacked) writePacks(world, day, files);
    else writeLoose(world, day, files);
    return null;
  },
};

function dropOthers({ folder }: World, wanted: readonly TilesTask[]): void {
  const dates = join(folder, 'data/merc/dezorozer_30m');
  if (!existsSync(dates)) return;
  for (const date of readdirSync(dates)) {
    if (wanted.some(({ day }) => day.date === date)) continue;
    rmSync(join(dates, date), { recursive: true });
  }
}

type Files = readonly (readonly [tile: string, file: Buffer])[];

function writeLoose(world: World, day: ProductDay, files: Files): void {
  for (const [tile, file] of files) writeBytes(world, `${base(day)}/${tile}.nq.gz`, file);
  const tiles = Object.fromEntries(files.map(([tile, file]) => [tile, file.length]));
  writeJson(world, `${base(day)}/manifest.json`, { kind: 'merc-display', tiles });
}

function writePacks(world: World, day: ProductDay, files: Files): void {
  const tiles: Record<string, [offset: number, length: number]> = {};
  const packs: Record<string, { url: string }> = {};
  for (let z = SHALLOWEST; z <= DEEPEST; z++) {
    const level = files.filter(([tile]) => parseKey(tile)[0] === z);
    let offset = 0;
    for (const [tile, file] of level) {
      tiles[tile] = [offset, file.length];
      offset += file.length;
    }
    packs[z] = { url: `${z}.pack` };
    writeBytes(world, `${base(day)}/${z}.pack`, Buffer.concat(level.map(([, file]) => file)));
  }
  writeJson(world, `${base(day)}/manifest.json`, {
    kind: 'merc-display',
    layout: 'packed-v1',
    tiles,
    packs,
  });
}

/** The deepest level, each texel from the pixel under its middle. */
function cutTiles(world: World, day: ProductDay): Map<string, Uint16Array> {
  const fields = new Map<string, Uint16Array>();
  for (const cell of ALPS_CELLS) {
    const path = join(world.folder, 'data', pathOf(day), 'cells', `${cell}.nq.gz`);
    if (!existsSync(path)) continue;
    const file = readFileSync(path);
    const data = file[0] === 0x1f ? gunzipSync(file) : file;
    fields.set(cell, decodeNq1(data, 'codes').frames[0] as Uint16Array);
  }
  const corners = [...fields.keys()].map(cellSW);
  const west = Math.min(...corners.map(([lon]) => lon));
  const south = Math.min(...corners.map(([, lat]) => lat));
  const east = Math.max(...corners.map(([lon]) => lon)) + 0.1;
  const north = Math.max(...corners.map(([, lat]) => lat)) + 0.1;
  const [left, top] = tileOf(west, north, DEEPEST);
  const [right, bottom] = tileOf(east, south, DEEPEST);
  const tiles = new Map<string, Uint16Array>();
  for (let y = top; y <= bottom; y++) {
    for (let x = left; x <= right; x++) {
      const codes = cutTile(fields, x, y);
      if (codes.some(Boolean)) tiles.set(key(DEEPEST, x, y), codes);
    }
  }
  return tiles;
}

function cutTile(fields: ReadonlyMap<string, Uint16Array>, x: number, y: number): Uint16Array {
  const { w, e } = tileBounds(DEEPEST, x, y);
  const codes = new Uint16Array(SIDE * SIDE);
  for (let row = 0; row < SIDE; row++) {
    const [, lat] = sampleLonLat(DEEPEST, x, y, 0, ((row + 0.5) * SEG) / SIDE);
    for (let col = 0; col < SIDE; col++) {
      const lon = w + ((e - w) * (col + 0.5)) / SIDE;
      const cell = cellOf(lon, lat);
      const field = fields.get(cell);
      if (!field) continue;
      const [cellWest, cellSouth] = cellSW(cell);
      const pixel = Math.min(PIXELS - 1, Math.max(0, Math.round((lon - cellWest) * 3600)));
      const line = Math.min(PIXELS - 1, Math.max(0, Math.round((lat - cellSouth) * 3600)));
      codes[row * SIDE + col] = field[(PIXELS - 1 - line) * PIXELS + pixel];
    }
  }
  return codes;
}

/** Adds the levels above, each texel the mean of the four below that have data. */
function shrink(tiles: Map<string, Uint16Array>): Map<string, Uint16Array> {
  const all = new Map(tiles);
  let level = tiles;
  for (let z = DEEPEST; z > SHALLOWEST; z--) {
    const above = new Map<string, Uint16Array>();
    for (const [tile, codes] of level) {
      const [, x, y] = parseKey(tile);
      const parent = parentOf(z, x, y);
      if (!parent) continue;
      const name = key(...parent);
      const into = above.get(name) ?? new Uint16Array(SIDE * SIDE);
      above.set(name, into);
      halve(codes, into, ((y & 1) * SIDE * SIDE) / 2 + ((x & 1) * SIDE) / 2);
    }
    for (const [tile, codes] of above) all.set(tile, codes);
    level = above;
  }
  return all;
}

function halve(codes: Uint16Array, into: Uint16Array, corner: number): void {
  for (let row = 0; row < SIDE / 2; row++) {
    for (let col = 0; col < SIDE / 2; col++) {
      const at = 2 * row * SIDE + 2 * col;
      const four = [codes[at], codes[at + 1], codes[at + SIDE], codes[at + SIDE + 1]].filter(
        Boolean,
      );
      const sum = four.reduce((a, b) => a + b, 0);
      into[corner + row * SIDE + col] = four.length ? Math.round(sum / four.length) : 0;
    }
  }
}
