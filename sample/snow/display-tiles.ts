// Snow depth as tiles of the 3D scene, for today and yesterday, made from the cells' own fields.
import { advanceDay } from '../../client/core/days/vienna-clock.ts';
import { cellEdges } from '../../client/geo/frame.ts';
import { key, parentOf, parseKey, sampleLonLat, tileOf } from '../../client/geo/mercator.ts';
import { ALPS_CELLS, PYRENEES_CELLS } from '../cells.ts';
import { exists, writeBytes, writeJson } from '../files.ts';
import { encodeNq1, gzipStill } from '../formats/nq1.ts';
import type { Stage, World } from '../stage.ts';
import { forecastDays, type ProductDay, pathOf } from './calendar.ts';
import { dropRuns } from './drop-runs.ts';
import { readField } from './fields.ts';
import { dayNumber } from './weather.ts';

/**
 * Cuts the snow fields of single cells into square map tiles and derives the coarser levels from
 * the finest. For each range, `joinCells` lays the cells side by side and `cutTiles` samples that
 * field at the deepest level; `withLevelsAbove` then halves the tiles level by level. The encoded
 * tiles are written singly or as one pack a level, depending on the day. In both cases the
 * manifest is written last, since `plan` takes its presence to mean that the day is done. A code
 * of 0 means no data throughout and stays out of the means.
 */
const SIDE = 128;
const SHALLOWEST = 7;
const DEEPEST = 13;
/**
 * Each range gets a mosaic of its own, so no memory goes to the wide gap between them.
 */
const RANGE_CELLS = [ALPS_CELLS, PYRENEES_CELLS];

const base = (day: ProductDay) => `data/merc/${pathOf(day)}`;

/** Every second day has all tiles of a level in one file, read by byte ranges. */
const isPacked = ({ date }: ProductDay) => dayNumber(date) % 2 === 1;

export const displayTiles: Stage<ProductDay, null> = {
  name: 'snow tiles',
  plan(world) {
    const wanted = daysWithTiles(world);
    return wanted.filter((day) => !exists(world, `${base(day)}/manifest.json`));
  },
  run(day, world) {
    // The tiles of both ranges go into one map, so that a tile above which they share would get
    // its parts from both.
    const deepest = RANGE_CELLS.flatMap((cells) => cutTiles(world, day, cells));
    const files = [...withLevelsAbove(new Map(deepest))].map(([tile, codes]) => {
      const raster = { w: SIDE, h: SIDE, frames: [codes], scale: 0.001, offset: 0 };
      return [tile, gzipStill(encodeNq1(raster))] as const;
    });
    if (isPacked(day)) writePacks(world, day, files);
    else writeLoose(world, day, files);
    return null;
  },
  finish: (_, world) => dropRuns(world, 'data/merc', daysWithTiles(world).map(pathOf)),
};

/** Today and yesterday: the others show what a missing set does. */
const daysWithTiles = ({ today }: World) =>
  forecastDays(today).filter(
    ({ product, date }) =>
      product === 'dezorozer_30m' && date <= today && date >= advanceDay(today, -1),
  );

type Files = readonly (readonly [tile: string, file: Buffer])[];

function writeLoose(world: World, day: ProductDay, files: Files): void {
  for (const [tile, file] of files) writeBytes(world, `${base(day)}/${tile}.nq.gz`, file);
  const tiles = Object.fromEntries(files.map(([tile, file]) => [tile, file.length]));
  // Here the manifest gives just the length in bytes of each tile, as each has its own file.
  writeJson(world, `${base(day)}/manifest.json`, { kind: 'merc-display', tiles });
}

function writePacks(world: World, day: ProductDay, files: Files): void {
  const tiles: Record<string, [offset: number, length: number]> = {};
  const packs: Record<string, { url: string }> = {};
  for (let z = SHALLOWEST; z <= DEEPEST; z++) {
    const level = files.filter(([tile]) => parseKey(tile)[0] === z);
    // Offsets start anew in each level's pack. Files of 500 and 300 bytes get [0, 500] and [500,
    // 300], which holds only because the pack is joined in the same order. A level without tiles
    // still gets an empty pack.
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

/** Neighbouring cells as one field. Its pixels are counted in arc-seconds, from the west and the north. */
interface Mosaic {
  /**
   * Row by row from the north-west corner; 0 where no cell has data.
   */
  codes: Uint16Array;
  cols: number;
  rows: number;
  /** Outer edges in degrees. */
  w: number;
  n: number;
}

/**
 * The mosaic is the smallest rectangle around the cells. Places in it that belong to none of them
 * keep their 0.
 */
function joinCells(world: World, day: ProductDay, cells: readonly string[]): Mosaic {
  const edges = cells.map(cellEdges);
  const w = Math.min(...edges.map((edge) => edge.w));
  const n = Math.max(...edges.map((edge) => edge.n));
  // Differences of degrees are seldom exact in floating point, so the count is rounded: a width of
  // half a degree must give 1800 columns, not a fraction.
  const cols = Math.round((Math.max(...edges.map(({ e }) => e)) - w) * 3600);
  const rows = Math.round((n - Math.min(...edges.map(({ s }) => s))) * 3600);
  const codes = new Uint16Array(cols * rows);
  cells.forEach((cell, i) => {
    const field = readField(world, day, cell);
    // A cell whose field cannot be had leaves a gap of zeros, and the other cells are still drawn.
    if (!field) return;
    const { frames, h, w: width } = field;
    const left = Math.round((edges[i].w - w) * 3600);
    const top = Math.round((n - edges[i].n) * 3600);
    for (let row = 0; row < h; row++) {
      // Copied row by row, because a row of the mosaic is longer than one of the cell. With 7200
      // columns and a cell that starts at column 3600 and row 0, its row 2 begins at 2 * 7200 +
      // 3600 = 18000.
      codes.set(frames[0].subarray(row * width, (row + 1) * width), (top + row) * cols + left);
    }
  });
  return { codes, cols, rows, w, n };
}

type NamedTile = [tile: string, codes: Uint16Array];

/** The deepest level, as far as it has data. */
function cutTiles(world: World, day: ProductDay, cells: readonly string[]): NamedTile[] {
  const mosaic = joinCells(world, day, cells);
  const { w, n, cols, rows } = mosaic;
  // The north-west and south-east corners bound the tiles. Tile rows count southwards, so `top` is
  // the smaller number, and both ends are included.
  const [left, top] = tileOf(w, n, DEEPEST);
  const [right, bottom] = tileOf(w + cols / 3600, n - rows / 3600, DEEPEST);
  const tiles: NamedTile[] = [];
  for (let y = top; y <= bottom; y++) {
    for (let x = left; x <= right; x++) {
      const codes = cutTile(mosaic, x, y);
      // A tile without any data is left out, and so it is not in the manifest either.
      if (codes.some(Boolean)) tiles.push([key(DEEPEST, x, y), codes]);
    }
  }
  return tiles;
}

/** Each texel is the mean of the pixels under it, by the share of it that each covers. */
function cutTile({ codes, cols, rows, w, n }: Mosaic, x: number, y: number): Uint16Array {
  // In this projection longitude depends on the column alone and latitude on the row alone. The
  // 129 points on the diagonal therefore give all edges between texels in both directions.
  const corners = Array.from({ length: SIDE + 1 }, (_, i) => sampleLonLat(DEEPEST, x, y, i, i));
  const across = corners.map(([lon]) => (lon - w) * 3600);
  const down = corners.map(([, lat]) => (n - lat) * 3600);
  const texels = new Uint16Array(SIDE * SIDE);
  for (let at = 0; at < texels.length; at++) {
    const [i, j] = [at % SIDE, Math.floor(at / SIDE)];
    let sum = 0;
    let area = 0;
    // The bounds keep the loop inside the mosaic, and edge rows count by their covered part. A
    // texel from 10.4 to 12.1 takes 0.6 of row 10, all of row 11 and 0.1 of row 12.
    for (let row = Math.max(0, Math.floor(down[j])); row < Math.min(rows, down[j + 1]); row++) {
      const height = Math.min(row + 1, down[j + 1]) - Math.max(row, down[j]);
      for (
        let col = Math.max(0, Math.floor(across[i]));
        col < Math.min(cols, across[i + 1]);
        col++
      ) {
        const code = codes[row * cols + col];
        // Skipped before the area grows, so that gaps do not thin the snow: a texel half on 1000
        // and half on no data becomes 1000, not 500.
        if (code === 0) continue;
        const part = height * (Math.min(col + 1, across[i + 1]) - Math.max(col, across[i]));
        sum += part * code;
        area += part;
      }
    }
    // Without any covered data the texel keeps its 0. Otherwise the mean is at least 1, so
    // rounding cannot turn data into a gap.
    if (area > 0) texels[at] = Math.round(sum / area);
  }
  return texels;
}

/** Each texel above is the mean of the four below that have data. */
function withLevelsAbove(tiles: Map<string, Uint16Array>): Map<string, Uint16Array> {
  const all = new Map(tiles);
  let level = tiles;
  // Each pass makes level z - 1 out of level z, so the last one, at z = 8, yields the shallowest.
  for (let z = DEEPEST; z > SHALLOWEST; z--) {
    const above = new Map<string, Uint16Array>();
    for (const [tile, codes] of level) {
      const [, x, y] = parseKey(tile);
      const parent = parentOf(z, x, y);
      if (!parent) continue;
      const name = key(...parent);
      // Up to four tiles share a parent. The first creates its array and the others fill their
      // quarters of it; the quarter of an absent tile stays 0.
      const into = above.get(name) ?? new Uint16Array(SIDE * SIDE);
      above.set(name, into);
      // Odd x means the right half and odd y the lower one. With 128 texels a side the corners are
      // 0, 64, 8192 and 8256.
      halve(codes, into, ((y & 1) * SIDE * SIDE) / 2 + ((x & 1) * SIDE) / 2);
    }
    for (const [tile, codes] of above) all.set(tile, codes);
    level = above;
  }
  return all;
}

/**
 * Shrinks one tile to 64 by 64 texels and writes them into its quarter of the parent, from
 * `corner` on; the rest of `into` is left alone.
 */
function halve(codes: Uint16Array, into: Uint16Array, corner: number): void {
  for (let row = 0; row < SIDE / 2; row++) {
    for (let col = 0; col < SIDE / 2; col++) {
      const at = 2 * row * SIDE + 2 * col;
      const four = [codes[at], codes[at + 1], codes[at + SIDE], codes[at + SIDE + 1]].filter(
        Boolean,
      );
      // Divided by the number of texels with data, not by four: 0, 0, 100 and 200 give 150. Four
      // gaps give 0, which also avoids dividing by zero.
      const sum = four.reduce((a, b) => a + b, 0);
      into[corner + row * SIDE + col] = four.length ? Math.round(sum / four.length) : 0;
    }
  }
}
