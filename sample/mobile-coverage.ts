// Forecasts of mobile coverage: good in the valleys, thin above them, none on the glaciers.
import { advanceDay } from '../client/core/days/vienna-clock.ts';
import { NX, NY, PX, PY, tileKey } from '../client/core/mobile-coverage/tiles.ts';
import { cellId, cellSW } from '../client/geo/frame.ts';
import { exists, writeBytes, writeJson } from './files.ts';
import { withMadeCells } from './made-up/cells.ts';
import type { Size } from './made-up/size.ts';
import type { Ground, Stage } from './stage.ts';

const ROOT = 'coverage/v1';
const DIR = 'sample-1';

/** Tenths of a degree: tiles with files, one that is listed and gone, and some of one byte throughout. */
const TILES = [109, 110, 111].flatMap((tx) => [469, 470].map((ty) => [tx, ty] as const));
/**
 * It joins the index in `finish` without passing through `withMadeTiles`, so it gets no made-up
 * copies.
 */
const LOST = [112, 470] as const;
const AUSTRIA = 1;
const ITALY = 5;
const MODEL = 7;
const BOTH_WITH_4G = 0b1110;
const ONE_WITH_4G = 0b1101;
const ONE_WITH_2G = 0b1001;

/**
 * The source takes the upper four bits and the networks the lower four, so both must stay below
 * 16. Austria with `BOTH_WITH_4G` gives 16 + 14 = 30.
 */
const byteOf = (source: number, networks: number) => (source << 4) | networks;

const UNIFORM: Readonly<Record<number, readonly (readonly [number, number])[]>> = {
  [byteOf(AUSTRIA, BOTH_WITH_4G)]: [
    [112, 469],
    [108, 470],
  ],
  [byteOf(MODEL, 1)]: [
    [110, 468],
    [111, 468],
  ],
};

/** Roughly the main ridge; the valley of Vent has the old network only. */
function byteAt(ground: Ground, lon: number, lat: number): number {
  const source = lat > 46.93 ? AUSTRIA : ITALY;
  // Both limits are exclusive: ground at exactly 2900 m still has a network.
  const height = ground.heightM(lon, lat);
  if (height > 2900) return byteOf(source, 0);
  if (height > 2300) return byteOf(source, ONE_WITH_4G);
  return byteOf(source, lon < 10.96 && lat < 46.95 ? ONE_WITH_2G : BOTH_WITH_4G);
}

/**
 * Seven bits a byte, lowest first; 128 is added where more follow. 300 becomes 172, 2.
 */
const varint = (value: number): number[] =>
  value < 128 ? [value] : [(value % 128) + 128, ...varint(Math.floor(value / 128))];

/** The most frequent byte needs no runs. */
export function encodeRle(cells: Uint8Array): Uint8Array {
  // The file holds the base byte, the palette's length, the palette, then two varints for each run
  // of another byte: the gap since the last such run, and its length joined with its palette
  // index. Three 30s, two 89s and two 30s become 30, 1, 89, 3, 2; the base cells at the end are
  // not written.
  const counts = new Map<number, number>();
  for (const byte of cells) counts.set(byte, (counts.get(byte) ?? 0) + 1);
  const [base, ...palette] = [...counts].sort((a, b) => b[1] - a[1]).map(([byte]) => byte);
  // A palette of one needs no bits, one of three needs two. The check also keeps an empty palette
  // away from the logarithm of zero.
  const indexBits = palette.length > 1 ? Math.ceil(Math.log2(palette.length)) : 0;
  const file = [base, palette.length, ...palette];
  let written = 0;
  for (let from = 0; from < cells.length; ) {
    let to = from + 1;
    while (to < cells.length && cells[to] === cells[from]) to++;
    if (cells[from] !== base) {
      const run = (to - from) * 2 ** indexBits + palette.indexOf(cells[from]);
      file.push(...varint(from - written), ...varint(run));
      // Moves only after a run that was written, so base cells add up into the next gap.
      written = to;
    }
    from = to;
  }
  return Uint8Array.from(file);
}

type TileAt = readonly [tx: number, ty: number];

const runsOf = (tiles: readonly TileAt[]) => {
  const rows: Record<string, [number, number][]> = {};
  // Each tile is a range of its own that starts and ends at the same column; neighbours are not
  // merged.
  for (const [tx, ty] of tiles) (rows[ty] ??= []).push([tx, tx]);
  return rows;
};

const withMadeTiles = (tiles: readonly TileAt[], size: Size) =>
  withMadeCells(
    tiles.map((tile) => ({ key: cellId(...tile) })),
    size,
  ).map(({ key }) => {
    // Turns the key back into tenths of a degree; rounding removes what floating point adds.
    const [tx, ty] = cellSW(key).map((degrees) => Math.round(10 * degrees));
    return [tx, ty] as const;
  });

const pathOf = ([tx, ty]: readonly [number, number]) => `${ROOT}/${DIR}/${tileKey(tx, ty)}.bin`;

export const mobileCoverage: Stage<readonly [number, number], null> = {
  name: 'mobile coverage',
  plan: (world) => TILES.filter((tile) => !exists(world, pathOf(tile))),
  run([tx, ty], world, ground) {
    const cells = new Uint8Array(NX * NY);
    for (let r = 0; r < NY; r++) {
      for (let c = 0; c < NX; c++) {
        // Rows run from the northern edge down and columns from the west, each sampled at the
        // middle of its cell.
        const lat = ty / 10 + 0.1 - (r + 0.5) * PY;
        cells[r * NX + c] = byteAt(ground, tx / 10 + (c + 0.5) * PX, lat);
      }
    }
    writeBytes(world, pathOf([tx, ty]), encodeRle(cells));
    return null;
  },
  // The results are ignored, so the index is written even when no tile was missing.
  finish(_, world) {
    const monthAgo = advanceDay(world.today, -30);
    writeJson(world, `${ROOT}/index.json`, {
      dir: DIR,
      tiles: runsOf([...withMadeTiles(TILES, world.size), LOST]),
      uniform: Object.fromEntries(
        Object.entries(UNIFORM).map(([byte, tiles]) => [
          byte,
          runsOf(withMadeTiles(tiles, world.size)),
        ]),
      ),
      sources: {
        AT: { data_date: monthAgo },
        IT: { data_date: monthAgo },
        MODEL: { data_date: monthAgo },
      },
    });
  },
};
