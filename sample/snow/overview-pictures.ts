// The day's snow over both whole ranges as pictures: from the forecast's own fields where it has some,
// and from the same weather beyond them.
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { ProductIndex } from '../../client/forecast/records.ts';
import { cellEdges, cellSW } from '../../client/geo/frame.ts';
import { nodeBounds, OV_REGIONS } from '../../client/geo/overview-geo.ts';
import type { GeoBox } from '../../client/geo/rectangles.ts';
import type { RegionId } from '../../client/geo/regions.ts';
import { COARSE_CELLS } from '../cells.ts';
import { exists, writeBytes, writeJson } from '../files.ts';
import { encodeWebp } from '../formats/webp.ts';
import type { Ground, Stage, World } from '../stage.ts';
import { nodesIn } from '../terrain/overview-relief.ts';
import { forecastDays, type PictureDay, pathOf, pictureDays } from './calendar.ts';
import { dropRuns } from './drop-runs.ts';
import { type FarPlaces, farDepthsCm, readFarPlaces } from './far-snow.ts';
import { readField } from './fields.ts';
import { dayNumber } from './weather.ts';

interface PictureTask {
  region: RegionId;
  day: PictureDay;
  /** A square of the relief with a sharper picture of its own; none for the whole range. */
  node?: string;
}

interface PictureFile extends PictureTask {
  entry: object;
}

/** Texels along a side of a cell, for whole ranges and for the sharper pictures. */
const RANGE_TEXELS = 10;
const NODE_TEXELS = 90;
const TEXEL_M = 1100;
/** The squares with the forecast's cells of the Alps: more of them would load long before they show. */
const SHARP_NODES = nodesIn([10.4, 46.4, 12, 47.2]);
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
function boundsOf({ region, day, node }: PictureTask): GeoBox {
  if (node) return nodeBounds(node) as GeoBox;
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

function placesOf(ground: Ground, bounds: GeoBox, texels: number): FarPlaces {
  const key = bounds.join();
  if (last?.key !== key || last.ground !== ground) {
    const [w, s, e, n] = bounds;
    const cols = Math.round(10 * (e - w) * texels);
    const rows = Math.round(10 * (n - s) * texels);
    last = { key, ground, places: readFarPlaces(ground, bounds, cols, rows) };
  }
  return last.places;
}

/** Codes in centimetres: 1 is bare ground, 0 is no data. */
export function depthCodes(task: PictureTask, world: World, ground: Ground) {
  const { day, node } = task;
  const texels = node ? NODE_TEXELS : RANGE_TEXELS;
  const [w, , , n] = boundsOf(task);
  const places = placesOf(ground, boundsOf(task), texels);
  const { cols, rows, at } = places;
  const codes = new Uint16Array(cols * rows);
  farDepthsCm(places, dayNumber(day.date), day.leadDays).forEach((depthCm, i) => {
    codes[at[i]] = 1 + Math.round(depthCm);
  });
  for (const cell of COARSE_CELLS) {
    const edges = cellEdges(cell);
    const left = Math.round(10 * (edges.w - w) * texels);
    const top = Math.round(10 * (n - edges.n) * texels);
    if (left < 0 || top < 0 || left >= cols || top >= rows) continue;
    const field = readTexels(world, day.date, cell, texels);
    for (let row = 0; field && row < texels; row++) {
      codes.set(field.subarray(row * texels, (row + 1) * texels), (top + row) * cols + left);
    }
  }
  return { codes, cols, rows };
}

/** The cell's field of that day in texels: the mean of the pixels that have data. */
function readTexels(
  world: World,
  date: string,
  cell: string,
  texels: number,
): Uint16Array | undefined {
  const day = forecastDays(world.today).find(
    (it) => it.product === 'coarse_120m' && it.date === date,
  );
  const field = day && readField(world, day, cell);
  if (!field) return undefined;
  const { frames, w, scale } = field;
  const side = w / texels;
  return Uint16Array.from({ length: texels ** 2 }, (_, texel) => {
    const corner = Math.floor(texel / texels) * side * w + (texel % texels) * side;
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

/**
 * Statistics of the cell with the deepest snow: the map's colours go by that near the ground, and stay as
 * they are on the way there.
 */
function deepestStats({ region, day }: PictureTask, { folder, today }: World) {
  const product = forecastDays(today).find(
    (it) => it.product === 'dezorozer_30m' && it.date === day.date,
  );
  const path = product && join(folder, 'data', pathOf(product), 'index.json');
  if (!path || !existsSync(path)) return undefined;
  const { stats = {} } = JSON.parse(readFileSync(path, 'utf8')) as ProductIndex;
  return Object.entries(stats)
    .filter(([cell]) => OV_REGIONS[region].has(cellSW(cell)[0]))
    .map(([, cellStats]) => cellStats)
    .sort((a, b) => b.p90 - a.p90)[0];
}

export const overviewPictures: Stage<PictureTask, PictureFile> = {
  name: 'snow from far out',
  plan: (world) => {
    const days = pictureDays(world.today).filter(
      (day) => !exists(world, `data/${folderOf(day)}/index.json`),
    );
    const regions = Object.keys(OV_REGIONS) as RegionId[];
    return [
      ...regions.flatMap((region) => days.map((day) => ({ region, day }))),
      ...days
        .filter(({ isSharp }) => isSharp)
        .flatMap((day) => SHARP_NODES.map((node) => ({ region: 'alps' as const, day, node }))),
    ];
  },
  run(task, world, ground) {
    const { region, day, node } = task;
    const { codes, cols, rows } = depthCodes(task, world, ground);
    const write = (file: string, rgba: Uint8Array) => ({
      file,
      bytes: writeBytes(world, `data/${folderOf(day)}/${file}`, encodeWebp(rgba, cols, rows)),
    });
    if (node) return { ...task, entry: write(`${node}.l1.webp`, paint(codes)) };
    const entry = {
      ...write(`${region}.webp`, paint(codes)),
      bounds: boundsOf(task),
      texel_m: TEXEL_M,
      stats: deepestStats(task, world),
      ...(day.isExact && { precise: write(`${region}.cm.webp`, paintExact(codes)) }),
    };
    return { ...task, entry };
  },
  finish(files, world) {
    for (const day of new Set(files.map((file) => file.day.date))) {
      const own = files.filter((file) => file.day.date === day);
      const regions = own.flatMap(({ region, node, entry }) => {
        if (node) return [];
        const nodes = own.flatMap((file) =>
          file.node && file.region === region ? [[file.node, file.entry]] : [],
        );
        const sharper = nodes.length && { l1: { nodes: Object.fromEntries(nodes) } };
        return [[region, { ...entry, ...sharper }]];
      });
      writeJson(world, `data/${folderOf(own[0].day)}/index.json`, {
        date: day,
        encoding: { dmax_m: DMAX_M },
        regions: Object.fromEntries(regions),
      });
    }
  },
};

export const dropOldPictures = (world: World): void =>
  dropRuns(world, 'data', pictureDays(world.today).map(folderOf));
