// The day's snow over both whole ranges as pictures: from the forecast's own fields where it has some,
// and from the same weather beyond them.
import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import type { FieldStats } from '../../client/core/forecast-data.ts';
import { decodeNq1 } from '../../client/core/raster/nq1.ts';
import { cellEdges } from '../../client/geo/frame.ts';
import { OV_REGIONS } from '../../client/geo/overview-geo.ts';
import type { GeoBox } from '../../client/geo/rectangles.ts';
import type { RegionId } from '../../client/geo/regions.ts';
import { FORECAST_CELLS } from '../cells.ts';
import { exists, writeBytes, writeJson } from '../files.ts';
import { encodeNq1 } from '../formats/nq1.ts';
import { encodeWebp } from '../formats/webp.ts';
import type { Ground, Stage, World } from '../stage.ts';
import { forecastDays, type PictureDay, pathOf, pictureDays } from './calendar.ts';
import { type FarPlaces, farDepthsCm, readFarPlaces } from './far-snow.ts';
import { dayNumber } from './weather.ts';

interface PictureTask {
  region: RegionId;
  day: PictureDay;
}

interface PictureFile {
  region: RegionId;
  day: PictureDay;
  entry: object;
}

const ROOT = 'data/overview';
/** A texel is 36 arc-seconds wide and high, a tenth of a cell. */
const TEXELS_PER_DEGREE = 100;
const TEXELS_PER_CELL = 10;
const TEXEL_M = 1100;
/** Metres of snow that the greatest code stands for. */
const DMAX_M = 8;
/** Squares of the relief that the narrow pictures lack on each side, in degrees. */
const NARROWER_DEG = 0.8;
const HALF_SECOND_DEG = 0.5 / 3600;

const folderOf = ({ date, run }: PictureDay) => `overview/${date}/${run}`;

/** Index files by day, under the data root. */
export const overviewPaths = (today: string): Record<string, string> =>
  Object.fromEntries(pictureDays(today).map((day) => [day.date, `${folderOf(day)}/index.json`]));

/** As much of a range's relief as the page draws of it: the other range has the rest. */
function boundsOf({ region, day }: PictureTask): GeoBox {
  const { area, has } = OV_REGIONS[region];
  let [w, s, e, n] = area;
  while (!has(w + NARROWER_DEG / 2)) w += NARROWER_DEG;
  while (!has(e - NARROWER_DEG / 2)) e -= NARROWER_DEG;
  const inner = day.isNarrow ? NARROWER_DEG : 0;
  return [w + inner, s + inner, e - inner, n - inner].map(
    (deg) => Math.round(10 * deg) / 10 - HALF_SECOND_DEG,
  ) as unknown as GeoBox;
}

/** All days of a range are painted over the same ground. */
let last: { key: string; ground: Ground; places: FarPlaces } | undefined;

function placesOf(ground: Ground, bounds: GeoBox): FarPlaces {
  const key = bounds.join();
  if (last?.key !== key || last.ground !== ground) {
    const [w, s, e, n] = bounds;
    const cols = Math.round((e - w) * TEXELS_PER_DEGREE);
    const rows = Math.round((n - s) * TEXELS_PER_DEGREE);
    last = { key, ground, places: readFarPlaces(ground, bounds, cols, rows) };
  }
  return last.places;
}

/** Codes in centimetres: 1 is bare ground, 0 is no data. */
export function depthCodes(task: PictureTask, world: World, ground: Ground) {
  const { day } = task;
  const [w, , , n] = boundsOf(task);
  const places = placesOf(ground, boundsOf(task));
  const { cols, rows, at } = places;
  const codes = new Uint16Array(cols * rows);
  farDepthsCm(places, dayNumber(day.date), day.leadDays).forEach((depthCm, i) => {
    codes[at[i]] = 1 + Math.round(depthCm);
  });
  for (const cell of FORECAST_CELLS) {
    const edges = cellEdges(cell);
    const left = Math.round((edges.w - w) * TEXELS_PER_DEGREE);
    const top = Math.round((n - edges.n) * TEXELS_PER_DEGREE);
    if (left < 0 || top < 0 || left >= cols || top >= rows) continue;
    const field = readField(world, day.date, cell);
    for (let texel = 0; field && texel < field.length; texel++) {
      const row = top + Math.floor(texel / TEXELS_PER_CELL);
      codes[row * cols + left + (texel % TEXELS_PER_CELL)] = field[texel];
    }
  }
  return { codes, cols, rows };
}

/** The cell's field of that day in texels: the mean of the pixels that have data. */
function readField(world: World, date: string, cell: string): Uint16Array | undefined {
  const day = forecastDays(world.today).find(
    (it) => it.product === 'coarse_120m' && it.date === date,
  );
  const path = day && join(world.folder, 'data', pathOf(day), 'cells', `${cell}.nq.gz`);
  if (!path || !existsSync(path)) return undefined;
  const file = readFileSync(path);
  const { frames, w, scale } = decodeNq1(file[0] === 0x1f ? gunzipSync(file) : file, 'codes');
  const side = w / TEXELS_PER_CELL;
  return Uint16Array.from({ length: TEXELS_PER_CELL ** 2 }, (_, texel) => {
    const corner =
      Math.floor(texel / TEXELS_PER_CELL) * side * w + (texel % TEXELS_PER_CELL) * side;
    let sum = 0;
    let count = 0;
    for (let i = 0; i < side * side; i++) {
      const code = frames[0][corner + Math.floor(i / side) * w + (i % side)];
      if (code === 0) continue;
      sum += code - 1;
      count++;
    }
    return count ? 1 + Math.round((100 * scale * sum) / count) : 0;
  });
}

/** Depth in a byte that grows with its square root, and cover in the alpha channel. */
function paint(codes: Uint16Array): Uint8Array {
  const rgba = new Uint8Array(4 * codes.length);
  codes.forEach((code, i) => {
    if (code === 0) return;
    rgba[4 * i] = Math.min(255, Math.round(255 * Math.sqrt((code - 1) / 100 / DMAX_M)));
    rgba[4 * i + 3] = 255;
  });
  return rgba;
}

/** Whole centimetres in two bytes, the high one first. */
function paintExact(codes: Uint16Array): Uint8Array {
  const rgba = new Uint8Array(4 * codes.length);
  codes.forEach((code, i) => {
    if (code > 0) rgba.set([(code - 1) >> 8, (code - 1) & 255, 0, 255], 4 * i);
  });
  return rgba;
}

function statsOf(codes: Uint16Array, w: number, h: number): FieldStats | null {
  const raster = encodeNq1({ w, h, frames: [codes], spatial: 0, scale: 0.01, offset: 0 });
  return decodeNq1(raster, 'half').stats;
}

export const overviewPictures: Stage<PictureTask, PictureFile> = {
  name: 'snow from far out',
  plan: (world) => {
    const days = pictureDays(world.today).filter(
      (day) => !exists(world, `data/${folderOf(day)}/index.json`),
    );
    const regions = Object.keys(OV_REGIONS) as RegionId[];
    return regions.flatMap((region) => days.map((day) => ({ region, day })));
  },
  run(task, world, ground) {
    const { region, day } = task;
    const { codes, cols, rows } = depthCodes(task, world, ground);
    const write = (file: string, rgba: Uint8Array) => ({
      file,
      bytes: writeBytes(world, `data/${folderOf(day)}/${file}`, encodeWebp(rgba, cols, rows)),
    });
    const entry = {
      ...write(`${region}.webp`, paint(codes)),
      bounds: boundsOf(task),
      texel_m: TEXEL_M,
      stats: statsOf(codes, cols, rows),
      ...(day.isExact && { precise: write(`${region}.cm.webp`, paintExact(codes)) }),
    };
    return { region, day, entry };
  },
  finish(files, world) {
    for (const day of new Set(files.map((file) => file.day.date))) {
      const own = files.filter((file) => file.day.date === day);
      writeJson(world, `data/${folderOf(own[0].day)}/index.json`, {
        date: day,
        encoding: { dmax_m: DMAX_M },
        regions: Object.fromEntries(own.map(({ region, entry }) => [region, entry])),
      });
    }
  },
};

export function dropOldPictures({ folder, today }: World): void {
  const kept = new Set(pictureDays(today).map(folderOf));
  const root = join(folder, ROOT);
  for (const date of existsSync(root) ? readdirSync(root) : []) {
    const runs = readdirSync(join(root, date));
    const old = runs.filter((run) => !kept.has(`overview/${date}/${run}`));
    for (const run of old) rmSync(join(root, date, run), { recursive: true });
    if (old.length === runs.length) rmSync(join(root, date), { recursive: true });
  }
}
