// The pyramid of winter pictures: all that the first view shows, clear outside a ragged border.
import { key, type Tile, tileBounds } from '../../client/geo/mercator.ts';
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
const PATCH: Block = { x0: 4332, y0: 2876, nx: 24, ny: 16 };
/** Listed, but not there: in a corner, where the patch is clear. */
const LOST = key(FINEST, PATCH.x0, PATCH.y0);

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

const tiles = () => LEVELS.flatMap((z) => tilesIn(blockAt(z)).map(([x, y]): Tile => [z, x, y]));

/** Opaque inside the patch, clear outside; the border runs across the outer tiles. */
function cutOut(pixels: Uint8Array, [z, x, y]: Tile): void {
  const side = 2 ** (FINEST - z);
  const { x0, y0, nx, ny } = PATCH;
  for (let at = 0; at < pixels.length; at += 4) {
    const u = (x + ((at / 4) % PICTURE_PX) / PICTURE_PX) * side - x0;
    const v = (y + Math.floor(at / 4 / PICTURE_PX) / PICTURE_PX) * side - y0;
    const rim = Math.min(u, nx - u, v, ny - v) - 0.45 + 0.4 * noise(u * 2, v * 2, 95);
    if (rim < 0) pixels.fill(0, at, at + 4);
    // Fewer shades make smaller files, and nobody sees the difference in snow.
    else for (let c = 0; c < 3; c++) pixels[at + c] &= 0xf8;
  }
}

/** All tiles of a block exist: a set bit for each, the first in the highest place. */
function bitmap({ x0, y0, nx, ny }: Block) {
  const bytes = Buffer.alloc(Math.ceil((nx * ny) / 8));
  for (let i = 0; i < nx * ny; i++) bytes[i >> 3] |= 0x80 >> (i & 7);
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
      tiles: Object.fromEntries(
        LEVELS.map((z) => [z, z === COARSEST ? tilesIn(blockAt(z)) : bitmap(blockAt(z))]),
      ),
    });
  },
};
