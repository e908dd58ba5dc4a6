// The pyramid of winter pictures: a patch around the first view, clear outside its ragged border.
import { key, type Tile, tileBounds } from '../../client/geo/mercator.ts';
import { exists, sha256, writeBytes, writeJson } from '../files.ts';
import { encodeWebp } from '../formats/webp.ts';
import { noise } from '../ground/noise.ts';
import type { Stage } from '../stage.ts';
import { PICTURE_PX, paintTile } from './paint.ts';

/** Tiles across and down from the north-west one, by level. */
const BLOCKS = {
  12: { x0: 2173, y0: 1439, nx: 3, ny: 3 },
  13: { x0: 4346, y0: 2879, nx: 6, ny: 5 },
} as const;
const DEEPEST: readonly (readonly [x: number, y: number])[] = [
  [8697, 5762],
  [8698, 5762],
  [8699, 5762],
  [8697, 5763],
  [8698, 5763],
  [8699, 5763],
];
/** Listed, but not there. */
const LOST = key(14, 8699, 5763);

const ROOT = 'terrain/winter_xyz';

function tiles(): Tile[] {
  const blocks = Object.entries(BLOCKS).flatMap(([z, { x0, y0, nx, ny }]) =>
    Array.from(
      { length: nx * ny },
      (_, i): Tile => [Number(z), x0 + (i % nx), y0 + Math.floor(i / nx)],
    ),
  );
  return [...blocks, ...DEEPEST.map(([x, y]): Tile => [14, x, y])];
}

/** Opaque inside the patch, clear outside; the border runs across the outer tiles. */
function cutOut(pixels: Uint8Array, [z, x, y]: Tile): void {
  const side = 2 ** (13 - z);
  const { x0, y0, nx, ny } = BLOCKS[13];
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
function bitmap({ x0, y0, nx, ny }: { x0: number; y0: number; nx: number; ny: number }) {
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
    const { x0, y0, nx, ny } = BLOCKS[13];
    const northWest = tileBounds(13, x0, y0);
    const southEast = tileBounds(13, x0 + nx - 1, y0 + ny - 1);
    writeJson(world, `${ROOT}/index.json`, {
      zooms: [12, 14],
      bbox: [northWest.w, southEast.s, southEast.e, northWest.n],
      version: sha256(...hashes).slice(0, 8),
      tiles: { 12: bitmap(BLOCKS[12]), 13: bitmap(BLOCKS[13]), 14: DEEPEST },
    });
  },
};
