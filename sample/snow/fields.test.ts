import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { decodeNq1 } from '../../client/core/raster/nq1.ts';
import type { ForecastManifest, ProductIndex } from '../../client/forecast/records.ts';
import { cellSW } from '../../client/geo/frame.ts';
import { key, tileOf } from '../../client/geo/mercator.ts';
import { USUAL_SIZE } from '../made-up/size.ts';
import type { Ground, World } from '../stage.ts';
import { displayTiles } from './display-tiles.ts';
import { snowFields } from './fields.ts';
import { forecastManifests } from './manifests.ts';
import { depthCodes, overviewPictures } from './overview-pictures.ts';
import { readPlace, snowDepthCm } from './snow-cover.ts';
import { dayNumber } from './weather.ts';

/** Rolling hills, with a lake in the cell that the tests read. */
const ground: Ground = {
  heightM: (lon, lat) => 2300 + 400 * Math.sin(lon * 300) * Math.cos(lat * 400),
  isWater: (lon, lat) => Math.hypot(lon - 11.02, lat - 46.92) < 0.004,
};
const CELLS = ['E0110_N0469', 'E0006_N0426'];
/** With squares of 120 m alone. */
const COARSE = 'E0115_N0469';

const folder = mkdtempSync(join(tmpdir(), 'snow-'));
const world: World = {
  folder,
  today: '2027-01-20',
  nowMs: Date.UTC(2027, 0, 20, 9),
  size: USUAL_SIZE,
};
const read = (path: string) => readFileSync(join(folder, path));
const readJson = <T>(path: string) => JSON.parse(read(path).toString()) as T;
const decode = (file: Buffer) =>
  decodeNq1(file[0] === 0x1f ? gunzipSync(file) : file, 'codes').frames[0];

beforeAll(() => {
  const tasks = snowFields.plan(world).filter(({ cell }) => CELLS.includes(cell));
  snowFields.finish?.(
    tasks.map((task) => snowFields.run(task, world, ground)),
    world,
  );
  forecastManifests.finish?.([], world);
});
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test.each([
  ['data', 2, 20],
  ['data-stations', 1, 10],
  ['fixtures', 2, 1],
])('%s holds all that its manifest promises', (root, cells, folders) => {
  const { dates } = readJson<ForecastManifest>(`${root}/current.json`);
  const paths = Object.values(dates).flatMap((day) =>
    [day.dezorozer_30m, day.coarse_120m].flatMap((entry) => (entry ? [entry.path] : [])),
  );
  const there = paths.filter((path) => existsSync(join(folder, root, path, 'index.json')));
  expect(there).toHaveLength(folders);
  for (const path of there) {
    const index = readJson<ProductIndex>(`${root}/${path}/index.json`);
    expect(index.cells).toHaveLength(cells);
    for (const cell of index.cells) {
      expect(read(`${root}/${path}/cells/${cell}.nq.gz`)).toHaveLength(index.bytes[cell]);
    }
  }
});

test('a single place has the snow of its pixel', () => {
  const field = decode(read('data/dezorozer_30m/2027-01-22/2027012000/cells/E0110_N0469.nq.gz'));
  const place = readPlace(ground, 11 + 250 / 3600, 46.9 + 59 / 3600);
  const depthCm = place && snowDepthCm(place, dayNumber('2027-01-22'), 2);
  expect(depthCm).toBeGreaterThan(50);
  expect(field[300 * 360 + 250]).toBe(1 + 10 * Number(depthCm));
});

test('beyond the 30 m forecast a square of 120 m holds what sixteen smaller ones would', () => {
  const [task] = snowFields.plan(world).filter(({ cell }) => cell === COARSE);
  snowFields.run(task, world, ground);
  const field = decode(read(`data/coarse_120m/2027-01-20/2027012000/cells/${COARSE}.nq.gz`));
  const [row, col] = [30, 60];
  let sumCm = 0;
  for (let i = 0; i < 16; i++) {
    const [x, y] = [4 * col + (i % 4), 359 - 4 * row - (i >> 2)];
    const place = readPlace(ground, 11.5 + x / 3600, 46.9 + y / 3600);
    sumCm += place ? snowDepthCm(place, dayNumber('2027-01-20')) : Number.NaN;
  }
  expect(field).toHaveLength(90 * 90);
  expect((field[90 * row + col] - 1) / 10 / (sumCm / 16)).toBeCloseTo(1, 1);
});

/** Nothing when the tile is not listed. */
function readTile(date: string, tile: string) {
  const base = `data/merc/dezorozer_30m/${date}/${date.replaceAll('-', '')}00`;
  const { layout, tiles, packs } = readJson<{
    layout?: string;
    tiles: Record<string, [number, number]>;
    packs: Record<string, { url: string }>;
  }>(`${base}/manifest.json`);
  if (!tiles[tile]) return undefined;
  if (!layout) return decode(read(`${base}/${tile}.nq.gz`));
  const [offset, length] = tiles[tile];
  const pack = read(`${base}/${packs[tile.split('/')[0]].url}`);
  return decode(pack.subarray(offset, offset + length));
}

test.each([
  ['2027-01-20', 'loose'],
  ['2027-01-19', 'in packs'],
])('display tiles of %s lie %s, and show the snow of the fields', (date) => {
  for (const day of displayTiles.plan(world)) displayTiles.run(day, world, ground);
  for (const [cell, lon, lat] of [
    ['E0110_N0469', 11.063, 46.951],
    ['E0110_N0469', 11.02, 46.92], // the lake
    ['E0006_N0426', 0.644, 42.655],
  ] as const) {
    const run = `${date.replaceAll('-', '')}00`;
    const field = decode(read(`data/dezorozer_30m/${date}/${run}/cells/${cell}.nq.gz`));
    const [west, south] = cellSW(cell);
    const pixel = (359 - Math.round((lat - south) * 3600)) * 360 + Math.round((lon - west) * 3600);
    const [x, y] = tileOf(lon, lat, 13);
    const [col, row] = tileOf(lon, lat, 20).map((texel) => texel % 128);
    const tile = readTile(date, key(13, x, y));
    const texel = tile?.[row * 128 + col] ?? Number.NaN;
    expect(texel / 1000).toBeCloseTo(field[pixel] / 1000, 1);
    expect(readTile(date, key(7, ...tileOf(lon, lat, 7)))?.some(Boolean)).toBe(true);
  }
});

test('far out lies the snow of the fields, and beyond them that of the same weather', () => {
  const task = overviewPictures
    .plan(world)
    .find(({ region, day }) => region === 'pyrenees' && day.date === '2027-01-20');
  if (!task) throw new Error('no picture of today');
  const { codes, cols } = depthCodes(task, world, ground);
  // A tenth of a cell, in the cell's south-western corner and a degree farther west.
  const texel = (lon: number, lat: number) =>
    codes[Math.floor((46.4 - lat) * 100) * cols + Math.floor((lon + 6.4) * 100)];
  const field = decode(read('data/coarse_120m/2027-01-20/2027012000/cells/E0006_N0426.nq.gz'));
  const corner = Array.from(
    { length: 81 },
    (_, i) => field[(81 + (i % 9)) * 90 + Math.floor(i / 9)],
  );
  const meanCm = corner.reduce((sum, code) => sum + (code - 1) / 10, 0) / corner.length;
  expect(texel(0.605, 42.605) - 1).toBeCloseTo(meanCm, -0.5);
  expect(texel(-0.4, 42.605) / texel(0.6, 42.71)).toBeCloseTo(1, 0);
});
