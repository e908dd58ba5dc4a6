/*
 * Checks the sample world on disk with the client's own readers: the kinds of file, height tiles
 * and cells that must meet at their edges, the forecast calendar, the means at 120 m, and the
 * lines of the overlays. The site is started first because that writes the world; manifests are
 * then read as the module loads, and the tests share them without changing them. The last test
 * moves a copy one day on and compares it with the shared world, which stays as it was.
 */
import { createHash } from 'node:crypto';
import {
  cpSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative, sep } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { publishedAs } from '../../client/core/published.ts';
import { decodeNq1 } from '../../client/core/raster/nq1.ts';
import { DIFFICULTY, LIFT_LABEL } from '../../client/extras/lines/line-style.ts';
import { decodePistes, type LineTile } from '../../client/extras/lines/line-tile.ts';
import { buildRows } from '../../client/forecast/calendar.ts';
import type { ForecastManifest, ProductIndex } from '../../client/forecast/records.ts';
import { key, SAMPLES, tileOf } from '../../client/geo/mercator.ts';
import { tileBox } from '../../client/geo/overlay-tiles.ts';
import type { GeoBox } from '../../client/geo/rectangles.ts';
import { planTour } from '../../client/phone/saves/plan/save-plan.ts';
import { siteUrl } from '../harness.ts';
import { TEST_NOW_MS, TEST_SAMPLE } from '../test-world.ts';

// The site writes its world before it answers.
await siteUrl();
const world = join(TEST_SAMPLE, 'world');
const DAY_MS = 86_400_000;

const read = (path: string, root = world) => readFileSync(join(root, path));
const readJson = <T>(path: string, root = world) => JSON.parse(read(path, root).toString()) as T;

function raster(path: string) {
  const file = read(path);
  // Gzip data begins with the byte 0x1f, so files are accepted packed or plain.
  return decodeNq1(file[0] === 0x1f ? gunzipSync(file) : file, 'codes');
}

/** Metres in the first row or column, or the last. */
function edge(path: string, side: 'north' | 'east' | 'south' | 'west'): number[] {
  const { w, scale, offset, frames } = raster(path);
  return Array.from({ length: w }, (_, i) => {
    // Takes the raster as w by w, stored row by row from the north. With w = 3 and i = 1 the
    // indexes are 1 north, 7 south, 3 west and 5 east.
    const at = { north: i, south: (w - 1) * w + i, west: i * w, east: i * w + w - 1 }[side];
    // Code 1 stands for the offset itself. Rounding to centimetres lets tiles with different
    // scales and offsets be compared.
    return Number(((frames[0][at] - 1) * scale + offset).toFixed(2));
  });
}

const { version, coverageSha256, tiles } = readJson<{
  version: string;
  coverageSha256: string;
  tiles: number;
}>('terrain/merc/manifest.json');
const pyramid = `terrain/merc/${version}`;

test('every file is of a kind that is known, and a kept tour takes those that it needs', async () => {
  const entries = readdirSync(world, { recursive: true, withFileTypes: true });
  const files = entries
    .filter((entry) => entry.isFile())
    .map((entry) => relative(world, join(entry.parentPath, entry.name)).replaceAll(sep, '/'));
  expect(files.filter((file) => !publishedAs(file))).toEqual([]);

  const roots = {
    terrain: 'terrain',
    merc: 'terrain/merc',
    data: 'data',
    stations: 'data-stations',
    avalanche: 'avalanche',
    coverage: 'coverage/v1/',
    places: 'places',
    status: 'status',
  };
  const plan = await planTour([[[11.15, 46.97]]], roots, {
    fetchJSON: async (url) => readJson(url),
  });
  expect(plan.notes).toEqual([]);
  expect(plan.entries.filter(({ url }) => publishedAs(url)?.tour === 'no')).toEqual([]);
});

test('the release of height tiles is whole, and tells its digest', () => {
  const coverage = read(`${pyramid}/coverage.json`);
  // Hashed as stored, byte for byte: parsing and writing it again could change the digest.
  expect(createHash('sha256').update(coverage).digest('hex')).toBe(coverageSha256);
  const files = readdirSync(join(world, pyramid), { recursive: true, encoding: 'utf8' });
  expect(files.filter((file) => file.endsWith('.nq.gz'))).toHaveLength(tiles);
});

test('neighbouring height tiles meet exactly, whatever their codes', () => {
  const [x, y] = tileOf(11.1195, 46.9963, 13);
  expect(edge(`${pyramid}/13/${x}/${y}.nq.gz`, 'east')).toEqual(
    edge(`${pyramid}/13/${x + 1}/${y}.nq.gz`, 'west'),
  );
  // Below level 16 each tile counts from a height of its own.
  const [left, top] = [4 * 34792, 4 * 23051];
  // Four times the number is two levels down, so these tiles all lie within one tile of level 16.
  const tile = (dx: number, dy: number) => `${pyramid}/${key(18, left + dx, top + dy)}.nq.gz`;
  // The offsets must differ, or equal edges would prove nothing about tiles that count from
  // different heights.
  expect(raster(tile(0, 0)).offset).not.toBe(raster(tile(1, 1)).offset);
  expect(edge(tile(0, 0), 'east')).toEqual(edge(tile(1, 0), 'west'));
  expect(edge(tile(0, 0), 'south')).toEqual(edge(tile(0, 1), 'north'));
  expect(raster(tile(0, 0)).w).toBe(SAMPLES);
});

test('neighbouring cells share their edge', () => {
  const grid = (cell: string) => `terrain/coarse/${cell}.nq.gz`;
  expect(edge(grid('E0110_N0469'), 'east')).toEqual(edge(grid('E0111_N0469'), 'west'));
  expect(edge(grid('E0111_N0469'), 'north')).toEqual(edge(grid('E0111_N0470'), 'south'));
});

const manifest = readJson<ForecastManifest>('data/current.json');

test('the calendar has its odd days, and indexes name real sizes', () => {
  const rows = buildRows(manifest, '2027-01-20').filter((row) => row.any);
  // A dash means that the calendar names no path, false that it names one whose index is not
  // there.
  const has = (path?: string) => (path ? existsSync(join(world, 'data', path, 'index.json')) : '-');
  // Day -10 is listed without either index, -9 has only the coarse product, -8 has no row, and at
  // -7 the coarse index is absent.
  expect(rows.map((row) => [row.rel, has(row.fine?.path), has(row.coarse?.path)])).toEqual([
    [-10, false, false],
    [-9, '-', true],
    [-7, true, false],
    ...[-6, -5, -4, -3, -2, -1, 0, 1, 2].map((rel) => [rel, true, true]),
  ]);
  const lost = [];
  // Compared with true because the dash would also pass as truthy.
  for (const { fine } of rows.filter((row) => has(row.fine?.path) === true)) {
    const index = readJson<ProductIndex>(`data/${fine?.path}/index.json`);
    for (const cell of index.cells) {
      const file = join(world, 'data', fine?.path ?? '', 'cells', `${cell}.nq.gz`);
      if (!existsSync(file)) lost.push(`${index.date} ${cell}`);
      else expect(statSync(file).size).toBe(index.bytes[cell]);
    }
  }
  // One cell, six days back, is listed in its index but has no file.
  expect(lost).toEqual(['2027-01-14 E0110_N0468']);
});

test('a pixel at 120 m is the mean of its sixteen at 30 m', () => {
  const field = (product: string) => {
    const entry = manifest.dates['2027-01-20'][product as 'dezorozer_30m'];
    return raster(`data/${entry?.path}/cells/E0111_N0469.nq.gz`).frames[0];
  };
  const fine = field('dezorozer_30m');
  const coarse = field('coarse_120m');
  const [row, col] = [40, 53];
  let sum = 0;
  // One coarse pixel covers 4 by 4 fine ones, in rows of 90 against 360. For i = 5 both steps are
  // 1, so the pixel at row 161 and column 213 is added.
  for (let i = 0; i < 16; i++) sum += fine[(4 * row + (i >> 2)) * 360 + 4 * col + (i & 3)];
  expect(coarse[row * 90 + col]).toBe(Math.round(sum / 16));
});

const OVERLAYS = 'places/overlays';

/** The tiles of an index with what they hold, and their sizes as listed and as stored. */
function overlay(folder: string) {
  const { tiles } = readJson<{ tiles: Record<string, { bytes: number }> }>(`${folder}/index.json`);
  return Object.entries(tiles).map(([key, { bytes }]) => {
    const file = `${folder}/${key}.json`;
    return { key, bytes, size: read(file).length, tile: readJson<LineTile>(file) };
  });
}

test.each(['pistes/alps', 'pistes/pyrenees', 'tours/alps', 'tours/pyrenees', 'roads/alps'])(
  'the index of %s tells real sizes, and tiles without lines are too small to be read',
  (folder) => {
    for (const { key, bytes, size, tile } of overlay(`${OVERLAYS}/${folder}`)) {
      expect(bytes, key).toBe(size);
      // Only tiles with a list of runs are tested. Their size must be above 60 bytes exactly when
      // they hold a run or a lift, so a reader can tell empty ones from the index alone.
      if (tile.runs) expect(bytes > 60, key).toBe(Boolean(tile.runs.length + tile.lifts!.length));
    }
  },
);

test('a line lies in every square that it touches', async () => {
  const tiles = overlay(`${OVERLAYS}/pistes/alps`).map(({ key, tile }) => ({
    box: tileBox(key) as GeoBox,
    lines: decodePistes(tile),
  }));
  const ids = (lines: readonly { id: string }[]) => lines.map(({ id }) => id).sort();
  // A line is repeated in the tiles it crosses, so the map by id keeps one of each.
  const all = [
    ...new Map(tiles.flatMap(({ lines }) => lines).map((line) => [line.id, line])).values(),
  ];
  for (const { box, lines } of tiles) {
    const [west, south, east, north] = box;
    // Goes by the line's points strictly inside the square. A tile may hold more lines than these,
    // such as one that crosses it between two points.
    const isHere = ({ lon, lat }: (typeof all)[number]) =>
      lon.some((x, i) => x > west && x < east && lat[i] > south && lat[i] < north);
    expect(ids(lines)).toEqual(expect.arrayContaining(ids(all.filter(isHere))));
  }
  // Each difficulty and each kind of lift must occur at least once in the sample.
  const kinds = new Set(all.map(({ difficulty, lift }) => difficulty || lift));
  expect(
    [...Object.keys(DIFFICULTY), ...Object.keys(LIFT_LABEL)].filter((kind) => !kinds.has(kind)),
  ).toEqual([]);
});

test('the next day adds its files and drops the oldest, and changes none that stay', async () => {
  const root = mkdtempSync(join(tmpdir(), 'world-'));
  try {
    // Works on a copy, as the update adds and deletes files in a world that other tests read.
    cpSync(join(world, '..'), root, { recursive: true, preserveTimestamps: true });
    const bundle = new URL('../../.cache/node/start.js', import.meta.url).href;
    const { updateWorld } = (await import(bundle)) as typeof import('../../local/start.ts');
    await updateWorld(root, TEST_NOW_MS + DAY_MS);
    const list = (folder: string) =>
      new Set(
        readdirSync(join(folder, 'data/dezorozer_30m'), {
          recursive: true,
          encoding: 'utf8',
        }).filter((file) => file.endsWith('.nq.gz')),
      );
    const [before, after] = [list(world), list(join(root, 'world'))];
    // The first 21 characters are the day, a slash and the run: 10 + 1 + 10.
    const added = [...after].filter((file) => !before.has(file)).map((file) => file.slice(0, 21));
    const dropped = [...before].filter((file) => !after.has(file)).map((file) => file.slice(0, 21));
    // Tomorrow's forecast for today and the days ahead comes from a newer run.
    expect([...new Set(added)].sort()).toEqual([
      '2027-01-14/2027011400',
      '2027-01-21/2027012100',
      '2027-01-22/2027012100',
      '2027-01-23/2027012100',
    ]);
    // The oldest day goes, and the days ahead lose the files of the older run. The gap six days
    // back moves along too: one day gets its file back and the next loses one.
    expect([...new Set(dropped)].sort()).toEqual([
      '2027-01-13/2027011300',
      '2027-01-15/2027011500',
      '2027-01-21/2027012000',
      '2027-01-22/2027012000',
    ]);
    for (const file of after) {
      if (!before.has(file)) continue;
      const path = `data/dezorozer_30m/${file}`;
      expect(read(path).equals(read(path, join(root, 'world'))), path).toBe(true);
    }
  } finally {
    rmSync(root, { recursive: true, force: true });
  }
});
