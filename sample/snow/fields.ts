// Snow fields by cell and day at 30 m and 120 m, their indexes and the manifest.
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { advanceDay } from '../../client/core/days/vienna-clock.ts';
import type { FieldStats } from '../../client/core/raster/nq1.ts';
import { decodeNq1 } from '../../client/core/raster/nq1.ts';
import type { ProductIndex } from '../../client/forecast/records.ts';
import { cellEdges, cellSW } from '../../client/geo/frame.ts';
import { COARSE_CELLS, FORECAST_CELLS } from '../cells.ts';
import { exists, readBytes, writeBytes, writeJson } from '../files.ts';
import { encodeNq1, gzipStill } from '../formats/nq1.ts';
import { readShapes } from '../ground-shape.ts';
import { withMadeCells } from '../made-up/cells.ts';
import type { Ground, Stage, World } from '../stage.ts';
import {
  forecastDays,
  lostField,
  ONLY_COARSE,
  ONLY_FINE,
  type ProductDay,
  pathOf,
} from './calendar.ts';
import { dropRuns } from './drop-runs.ts';
import { type Place, placeOf, snowDepthCm } from './snow-cover.ts';
import { dayNumber } from './weather.ts';

/** A forecast of its own: where it lies, what it covers at 30 m, and how much deeper its snow is. */
export interface Tree {
  root: string;
  cells: readonly string[];
  days: ProductDay[];
  bias: number;
}

interface Field {
  root: string;
  day: ProductDay;
  bias: number;
  isLost: boolean;
}

interface FieldTask {
  cell: string;
  fields: Field[];
}

interface FieldFile {
  /** The folder of its product, day and run. */
  folder: string;
  day: ProductDay;
  /** Its cell. */
  key: string;
  bytes: number;
  stats: FieldStats | null;
}

const PIXELS = 360;
const BLOCK = 4;
/** Detail of the ground under large squares: single steep places would stand out as dark ones. */
const SOFT_M = 60;

/** Files that readers must cope with: another predictor, and no compression. */
const LEFT_PREDICTED = 'E0109_N0468';
const NOT_ZIPPED = 'E0109_N0469';

export function treesOf(today: string): [production: Tree, corrected: Tree, fixture: Tree] {
  const days = forecastDays(today);
  return [
    { root: 'data', cells: FORECAST_CELLS, days, bias: 1 },
    {
      root: 'data-stations',
      cells: ['E0110_N0469', 'E0111_N0469'],
      days: days.filter(
        ({ product, date }) => product === 'dezorozer_30m' && date >= advanceDay(today, -7),
      ),
      bias: 1.07,
    },
    {
      root: 'fixtures',
      cells: FORECAST_CELLS,
      days: days.filter(({ product, date }) => product === 'coarse_120m' && date === today),
      bias: 1,
    },
  ];
}

const folderOf = ({ root, day }: Pick<Field, 'root' | 'day'>) => `${root}/${pathOf(day)}`;
const fileOf = (field: Pick<Field, 'root' | 'day'>, cell: string) =>
  `${folderOf(field)}/cells/${cell}.nq.gz`;

const unzipped = (file: Uint8Array) => (file[0] === 0x1f ? gunzipSync(file) : file);

/** A cell's snow as it was written, if it was. */
export function readField({ folder }: World, day: ProductDay, cell: string) {
  const path = join(folder, fileOf({ root: 'data', day }, cell));
  if (!existsSync(path)) return undefined;
  const file = readFileSync(path);
  return decodeNq1(unzipped(file), 'codes');
}

function fieldsOf(cell: string, today: string): Field[] {
  const lost = lostField(today);
  return treesOf(today).flatMap(({ root, cells, days, bias }) =>
    days
      .filter(({ product, isLost }) => {
        const isFine = product === 'dezorozer_30m';
        const without = isFine ? ONLY_COARSE : ONLY_FINE;
        const covered = isFine ? cells : COARSE_CELLS;
        return !isLost && cell !== without && covered.includes(cell);
      })
      .map((day) => ({
        root,
        day,
        bias,
        isLost:
          root === 'data' &&
          cell === lost.cell &&
          day.date === lost.date &&
          day.product === lost.product,
      })),
  );
}

/**
 * By pixels of so many arc-seconds, row 0 the northernmost. The middles of those of one arc-second lie on whole ones.
 */
function readCell(ground: Ground, cell: string, seconds: number): (Place | null)[] {
  const [west, south] = cellSW(cell);
  const shapeAt = readShapes(ground, cellEdges(cell), seconds > 1 ? SOFT_M : undefined);
  const places: (Place | null)[] = [];
  const middle = (seconds - 1) / 2;
  for (let row = 0; row < PIXELS; row += seconds) {
    const lat = south + (PIXELS - 1 - row - middle) / 3600;
    for (let col = 0; col < PIXELS; col += seconds) {
      const lon = west + (col + middle) / 3600;
      places.push(ground.isWater(lon, lat) ? null : placeOf(shapeAt(lon, lat), lon, lat));
    }
  }
  return places;
}

/** Codes in millimetres: 1 is bare ground, 0 is no data. */
function depthCodes(places: readonly (Place | null)[], { day, bias }: Field): Uint16Array {
  const number = dayNumber(day.date);
  const codes = new Uint16Array(places.length);
  places.forEach((place, at) => {
    if (place) codes[at] = 1 + 10 * Math.round(bias * snowDepthCm(place, number, day.leadDays));
  });
  return codes;
}

/** The mean of each 4 x 4 block over its pixels with data. */
function coarsen(codes: Uint16Array): Uint16Array {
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

export const snowFields: Stage<FieldTask, FieldFile[]> = {
  name: 'snow fields',
  plan: (world) =>
    COARSE_CELLS.flatMap((cell): FieldTask[] => {
      const missing = fieldsOf(cell, world.today).filter(
        (field) =>
          !exists(world, `${folderOf(field)}/index.json`) ||
          !(field.isLost || exists(world, fileOf(field, cell))),
      );
      return missing.length ? [{ cell, fields: missing }] : [];
    }),
  run({ cell, fields }, world, ground) {
    // No finer field has to agree with these.
    const isCoarse = !FORECAST_CELLS.includes(cell);
    let places: ReturnType<typeof readCell> | undefined;
    const draw = (field: Field): Uint8Array => {
      places ??= readCell(ground, cell, isCoarse ? BLOCK : 1);
      const depths = depthCodes(places, field);
      const codes = field.day.product === 'coarse_120m' && !isCoarse ? coarsen(depths) : depths;
      const side = Math.sqrt(codes.length);
      const raster = encodeNq1({
        w: side,
        h: side,
        frames: [codes],
        spatial: cell === LEFT_PREDICTED ? 1 : 2,
        scale: 0.001,
        offset: 0,
      });
      return cell === NOT_ZIPPED ? raster : gzipStill(raster);
    };
    return fields.map((field): FieldFile => {
      const path = fileOf(field, cell);
      const drawn = world.usual ? readBytes({ folder: world.usual }, path) : undefined;
      const file = drawn ?? draw(field);
      if (!field.isLost) writeBytes(world, path, file);
      const { stats } = decodeNq1(unzipped(file), 'half');
      return { folder: folderOf(field), day: field.day, key: cell, bytes: file.length, stats };
    });
  },
  finish(results, world) {
    const files = results.flat();
    for (const folder of new Set(files.map((file) => file.folder))) {
      if (exists(world, `${folder}/index.json`)) continue; // one field was written again
      writeIndex(
        world,
        folder,
        files.filter((file) => file.folder === folder),
      );
    }
  },
};

/** For when no manifest lists them any more. */
export function dropOldFields(world: World): void {
  const { folder, today } = world;
  for (const { root, days } of treesOf(today)) {
    dropRuns(world, root, days.filter(({ isLost }) => !isLost).map(pathOf));
  }
  for (const cell of FORECAST_CELLS) {
    for (const field of fieldsOf(cell, today)) {
      if (field.isLost) rmSync(join(folder, fileOf(field, cell)), { force: true });
    }
  }
}

/** Mostly a name, on some days a record. */
const modelOf = (date: string): ProductIndex['model'] =>
  dayNumber(date) % 5 === 0 ? { id: 'sample', resolution_m: 30 } : 'sample';

function writeIndex(world: World, folder: string, files: FieldFile[]): void {
  const { product, date, run } = files[0].day;
  const sorted = withMadeCells(files, world.size).sort((a, b) => (a.key < b.key ? -1 : 1));
  const index: ProductIndex = {
    product,
    date,
    run,
    n_cells: sorted.length,
    cells: sorted.map(({ key }) => key),
    bytes: Object.fromEntries(sorted.map(({ key, bytes }) => [key, bytes])),
    ...(product === 'dezorozer_30m' && {
      stats: Object.fromEntries(sorted.flatMap(({ key, stats }) => (stats ? [[key, stats]] : []))),
    }),
    model: modelOf(date),
  };
  writeJson(world, `${folder}/index.json`, index);
}
