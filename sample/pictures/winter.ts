// The pyramid of winter pictures over the middle of the range. Like pictures from flights they end along no
// straight line.
import { key, type Tile, tileBounds } from '../../client/geo/mercator.ts';
import { between } from '../between.ts';
import { exists, sha256, writeBytes, writeJson } from '../files.ts';
import { encodeWebp } from '../formats/webp.ts';
import { noise } from '../ground/noise.ts';
import type { Stage } from '../stage.ts';
import { PICTURE_PX, paintTile } from './paint.ts';

/** Tiles across and down from the north-west one. */
interface Block {
  readonly x0: number;
  readonly y0: number;
  readonly nx: number;
  readonly ny: number;
}

const COARSEST = 10;
const FINEST = 13;
const PATCH: Block = { x0: 4330, y0: 2874, nx: 28, ny: 20 };
/** Listed, but not there. */
const LOST = key(FINEST, PATCH.x0, PATCH.y0);

/** In finest tiles: how round the patch's corners are, and over what width its hem thins out. */
const CORNER = 9;
const HEM = 0.5;

/** How much of the ground the pictures cover, by its place in finest tiles from the patch's north-west. */
function coverAt(u: number, v: number): number {
  const { nx, ny } = PATCH;
  const aside = [Math.min(u, nx - u), Math.min(v, ny - v)].map((inside) =>
    Math.max(0, CORNER - inside),
  );
  const bays = 3.2 + 4.4 * noise(u / 3.4, v / 3.4, 97) + 0.6 * noise(u * 1.6, v * 1.6, 96);
  return between(CORNER - Math.hypot(...aside) - bays, 0, HEM);
}

const PROBES = Array.from({ length: 17 }, (_, i) => i / 16);

/** Tiles without any picture are not there. */
function isTaken([z, x, y]: Tile): boolean {
  const side = 2 ** (FINEST - z);
  const isCovered = (i: number, j: number) =>
    coverAt((x + i) * side - PATCH.x0, (y + j) * side - PATCH.y0) > 0;
  return key(z, x, y) === LOST || PROBES.some((i) => PROBES.some((j) => isCovered(i, j)));
}

/** The tiles of a level that the patch touches. */
function blockAt(z: number): Block {
  const side = 2 ** (FINEST - z);
  const [x0, y0] = [Math.floor(PATCH.x0 / side), Math.floor(PATCH.y0 / side)];
  const nx = Math.ceil((PATCH.x0 + PATCH.nx) / side) - x0;
  return { x0, y0, nx, ny: Math.ceil((PATCH.y0 + PATCH.ny) / side) - y0 };
}

const LEVELS = Array.from({ length: FINEST - COARSEST + 1 }, (_, i) => COARSEST + i);

const tilesIn = ({ x0, y0, nx, ny }: Block) =>
  Array.from({ length: nx * ny }, (_, i) => [x0 + (i % nx), y0 + Math.floor(i / nx)] as const);

const ROOT = 'terrain/winter_flights';

const tiles = () =>
  LEVELS.flatMap((z) => tilesIn(blockAt(z)).map(([x, y]): Tile => [z, x, y])).filter(isTaken);

function cutOut(pixels: Uint8Array, [z, x, y]: Tile): void {
  const side = 2 ** (FINEST - z);
  const { x0, y0 } = PATCH;
  for (let at = 0; at < pixels.length; at += 4) {
    const u = (x + ((at / 4) % PICTURE_PX) / PICTURE_PX) * side - x0;
    const v = (y + Math.floor(at / 4 / PICTURE_PX) / PICTURE_PX) * side - y0;
    const cover = coverAt(u, v);
    // Fewer shades make smaller files, and nobody sees the difference in snow.
    for (let c = 0; c < 3; c++) pixels[at + c] = cover > 0 ? pixels[at + c] & 0xf8 : 0;
    pixels[at + 3] = 17 * Math.round(15 * cover);
  }
}

const list = (z: number) => tilesIn(blockAt(z)).filter(([x, y]) => isTaken([z, x, y]));

/** A set bit for each tile that is taken, the first in the highest place. */
function bitmap(z: number) {
  const { x0, y0, nx, ny } = blockAt(z);
  const bytes = Buffer.alloc(Math.ceil((nx * ny) / 8));
  tilesIn({ x0, y0, nx, ny }).forEach(([x, y], i) => {
    if (isTaken([z, x, y])) bytes[i >> 3] |= 0x80 >> (i & 7);
  });
  return { x0, y0, nx, ny, bits: bytes.toString('base64') };
}

export const winterPictures: Stage<Tile, string> = {
  name: 'winter pictures',
  plan: (world) => (exists(world, `${ROOT}/index.json`) ? [] : tiles()),
  run(tile, world, ground) {
    const path = key(...tile);
    if (path === LOST) return '';
    const pixels = paintTile(ground, ...tile, 'winter');
    cutOut(pixels, tile);
    const file = encodeWebp(pixels, PICTURE_PX, PICTURE_PX);
    writeBytes(world, `${ROOT}/${path}.webp`, file);
    return sha256(file);
  },
  finish(hashes, world) {
    if (!hashes.length) return;
    const { x0, y0, nx, ny } = PATCH;
    const northWest = tileBounds(FINEST, x0, y0);
    const southEast = tileBounds(FINEST, x0 + nx - 1, y0 + ny - 1);
    writeJson(world, `${ROOT}/index.json`, {
      zooms: [COARSEST, FINEST],
      bbox: [northWest.w, southEast.s, southEast.e, northWest.n],
      version: sha256(...hashes).slice(0, 8),
      // Few tiles are listed, many are bits.
      tiles: Object.fromEntries(LEVELS.map((z) => [z, z === COARSEST ? list(z) : bitmap(z)])),
    });
  },
};
