// Snow fields by cell and day at 30 m and 120 m, their indexes and the manifest.
import { existsSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { advanceDay } from '../../client/core/days/vienna-clock.ts';
import type { FieldStats, ManifestDay, ProductIndex } from '../../client/core/forecast-data.ts';
import { decodeNq1 } from '../../client/core/raster/nq1.ts';
import { cellSW } from '../../client/geo/frame.ts';
import { FORECAST_CELLS } from '../cells.ts';
import { exists, writeBytes, writeJson } from '../files.ts';
import { encodeNq1, gzipStill } from '../formats/nq1.ts';
import type { Ground, Stage, World } from '../stage.ts';
import {
  forecastDays,
  lostField,
  ONLY_COARSE,
  ONLY_FINE,
  type ProductDay,
  pathOf,
} from './calendar.ts';
import { type Place, readPlace, snowDepthCm } from './snow-cover.ts';
import { dayNumber } from './weather.ts';

/** Where a tree of fields lies, and how much deeper its snow is. */
interface Tree {
  root: string;
  cells: readonly string[];
  bias: number;
}

interface FieldTask {
  cell: string;
  tree: Tree;
  days: ProductDay[];
}

interface FieldFile {
  root: string;
  path: string;
  day: ProductDay;
  cell: string;
  bytes: number;
  stats: FieldStats | null;
}

const PIXELS = 360;
const BLOCK = 4;

/** Files that readers must cope with: another predictor, and no compression. */
const LEFT_PREDICTED = 'E0109_N0468';
const NOT_ZIPPED = 'E0109_N0469';

const PRODUCTION: Tree = { root: 'data', cells: FORECAST_CELLS, bias: 1 };
/** Corrected with stations: two cells, and a little more snow. */
const CORRECTED: Tree = {
  root: 'data-stations',
  cells: ['E0110_N0469', 'E0111_N0469'],
  bias: 1.07,
};

const correctedDays = (today: string) =>
  forecastDays(today).filter(
    ({ product, date }) => product === 'dezorozer_30m' && date >= advanceDay(today, -7),
  );

function cellsOf({ cells }: Tree, { product }: ProductDay): string[] {
  const without = product === 'dezorozer_30m' ? ONLY_COARSE : ONLY_FINE;
  return cells.filter((cell) => cell !== without);
}

const fieldPath = ({ root }: Tree, day: ProductDay, cell: string) =>
  `${root}/${pathOf(day)}/cells/${cell}.nq.gz`;

/** Pixel centres lie on whole arc-seconds; row 0 is the northernmost. */
function readCell(ground: Ground, cell: string): (Place | null)[] {
  const [west, south] = cellSW(cell);
  const places: (Place | null)[] = [];
  for (let row = 0; row < PIXELS; row++) {
    const lat = south + (PIXELS - 1 - row) / 3600;
    for (let col = 0; col < PIXELS; col++) places.push(readPlace(ground, west + col / 3600, lat));
  }
  return places;
}

/** Codes in millimetres: 1 is bare ground, 0 is no data. */
function depthCodes(places: readonly (Place | null)[], day: ProductDay, bias: number): Uint16Array {
  const number = dayNumber(day.date);
  return Uint16Array.from(places, (place) =>
    place ? 1 + 10 * Math.round(bias * snowDepthCm(place, number, day.leadDays)) : 0,
  );
}

/** The mean of each 4 x 4 block over its pixels with data. */
export function coarsen(codes: Uint16Array): Uint16Array {
  const side = PIXELS / BLOCK;
  return Uint16Array.from({ length: side * side }, (_, at) => {
    const corner = Math.floor(at / side) * BLOCK * PIXELS + (at % side) * BLOCK;
    let sum = 0;
    let n = 0;
    for (let i = 0; i < BLOCK * BLOCK; i++) {
      const code = codes[corner + Math.floor(i / BLOCK) * PIXELS + (i % BLOCK)];
      if (code === 0) continue;
      sum += code;
      n++;
    }
    return n ? Math.round(sum / n) : 0;
  });
}

export function encodeField(codes: Uint16Array, cell: string): Uint8Array {
  const side = Math.sqrt(codes.length);
  const spatial = cell === LEFT_PREDICTED ? 1 : 2;
  const field = encodeNq1({ w: side, h: side, frames: [codes], spatial, scale: 0.001, offset: 0 });
  return cell === NOT_ZIPPED ? field : gzipStill(field);
}

export const snowFields: Stage<FieldTask, FieldFile[]> = {
  name: 'snow fields',
  plan(world) {
    const trees = [
      [PRODUCTION, forecastDays(world.today)],
      [CORRECTED, correctedDays(world.today)],
    ] as const;
    return trees.flatMap(([tree, days]) => {
      const kept = days.filter((day) => !day.isLost);
      dropOthers(world, tree, kept);
      return tree.cells.flatMap((cell): FieldTask[] => {
        const missing = kept.filter(
          (day) =>
            cellsOf(tree, day).includes(cell) &&
            !(
              isIndexed(world, tree, day) &&
              (isLostField(world, day, cell) || exists(world, fieldPath(tree, day, cell)))
            ),
        );
        return missing.length ? [{ cell, tree, days: missing }] : [];
      });
    });
  },
  run({ cell, tree, days }, world, ground) {
    const places = readCell(ground, cell);
    return days.map((day): FieldFile => {
      const fine = depthCodes(places, day, tree.bias);
      const codes = day.product === 'coarse_120m' ? coarsen(fine) : fine;
      const file = encodeField(codes, cell);
      if (!isLostField(world, day, cell)) writeBytes(world, fieldPath(tree, day, cell), file);
      const plain = encodeNq1({ w: codes.length, h: 1, frames: [codes], scale: 0.001, offset: 0 });
      const { stats } = decodeNq1(plain, 'half');
      return { root: tree.root, path: pathOf(day), day, cell, bytes: file.length, stats };
    });
  },
  finish(results, world) {
    const files = results.flat();
    for (const path of new Set(files.map((file) => `${file.root}/${file.path}`))) {
      if (exists(world, `${path}/index.json`)) continue; // one field was written again
      writeIndex(
        world,
        path,
        files.filter((file) => `${file.root}/${file.path}` === path),
      );
    }
    const lost = lostField(world.today);
    for (const day of forecastDays(world.today)) {
      if (day.date !== lost.date || day.product !== lost.product) continue;
      rmSync(join(world.folder, fieldPath(PRODUCTION, day, lost.cell)), { force: true });
    }
    writeManifests(world);
  },
};

const isIndexed = (world: World, { root }: Tree, day: ProductDay) =>
  exists(world, `${root}/${pathOf(day)}/index.json`);

function isLostField(world: World, { product, date }: ProductDay, cell: string): boolean {
  const lost = lostField(world.today);
  return lost.product === product && lost.date === date && lost.cell === cell;
}

/** Readers keep a path's bytes for good, so old days are dropped, never written over. */
function dropOthers({ folder }: World, { root }: Tree, kept: readonly ProductDay[]): void {
  const paths = new Set(kept.map(pathOf));
  for (const product of ['dezorozer_30m', 'coarse_120m']) {
    const days = join(folder, root, product);
    if (!existsSync(days)) continue;
    for (const date of readdirSync(days)) {
      for (const run of readdirSync(join(days, date))) {
        if (!paths.has(`${product}/${date}/${run}`))
          rmSync(join(days, date, run), { recursive: true });
      }
      if (!readdirSync(join(days, date)).length) rmSync(join(days, date), { recursive: true });
    }
  }
}

/** By day, the model comes as a name, as a record, or not at all. */
function modelOf(date: string): Pick<ProductIndex, 'model'> {
  const choices = [{ model: 'sample' }, { model: { name: 'sample', resolution_m: 30 } }, {}];
  return choices[dayNumber(date) % choices.length];
}

function writeIndex(world: World, path: string, files: FieldFile[]): void {
  const { product, date, run } = files[0].day;
  const sorted = files.toSorted((a, b) => (a.cell < b.cell ? -1 : 1));
  const index: ProductIndex = {
    product,
    date,
    run,
    n_cells: files.length,
    cells: sorted.map(({ cell }) => cell),
    bytes: Object.fromEntries(sorted.map(({ cell, bytes }) => [cell, bytes])),
    ...(product === 'dezorozer_30m' && {
      stats: Object.fromEntries(
        sorted.flatMap(({ cell, stats }) => (stats ? [[cell, stats]] : [])),
      ),
    }),
    ...modelOf(date),
  };
  writeJson(world, `${path}/index.json`, index);
}

function datesOf(days: readonly ProductDay[]): Record<string, ManifestDay> {
  const dates: Record<string, ManifestDay> = {};
  for (const day of days.toSorted((a, b) => (a.date < b.date ? -1 : 1))) {
    dates[day.date] ??= {};
    dates[day.date][day.product] = { run: day.run, lead_h: 24 * day.leadDays, path: pathOf(day) };
  }
  return dates;
}

function writeManifests(world: World): void {
  const { today } = world;
  const generated = new Date(world.nowMs).toISOString();
  const latest_run = `${today.replaceAll('-', '')}00`;
  const days = forecastDays(today);
  writeJson(world, 'data/current.json', { today, latest_run, generated, dates: datesOf(days) });
  writeJson(world, 'data-stations/current.json', {
    today,
    latest_run,
    generated,
    dates: datesOf(correctedDays(today)),
  });
  writeJson(world, 'data-stations/ingest.json', {
    generated,
    description: {
      en: 'Corrects the past days with measurements of the sample stations. Experimental.',
      de: 'Korrigiert die vergangenen Tage mit Messungen der Beispielstationen. Experimentell.',
      fr: '',
    },
    stations_through: advanceDay(today, -1),
  });
  const archived = days.filter(({ product, date }) => product === 'coarse_120m' && date === today);
  writeJson(world, 'fixtures/current.json', {
    today,
    latest_run,
    generated,
    fixture: true,
    dates: datesOf(archived),
  });
}
