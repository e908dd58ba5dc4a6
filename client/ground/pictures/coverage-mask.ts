// Which tiles have winter pictures, as the imagery's index packs it.
import type { TileBitmap } from './imagery-registry.ts';

export function coverageMask(
  tiles: Partial<TileBitmap> | null | undefined,
): { w: number; h: number; mask: Uint8Array<ArrayBuffer> } | null {
  const { nx: w = 0, ny: h = 0, bits } = tiles ?? {};
  if (typeof bits !== 'string' || !(w > 0) || !(h > 0)) return null;
  let bytes: Uint8Array;
  try {
    bytes = Uint8Array.from(atob(bits), (letter) => letter.charCodeAt(0));
  } catch {
    return null;
  }
  const mask = Uint8Array.from({ length: w * h }, (_, i) =>
    (bytes[i >> 3] ?? 0) & (0x80 >> (i & 7)) ? 255 : 0,
  );
  return { w, h, mask };
}

/** Tiles over which the winter look of the ground fades out; pictures end where they end. */
const FADE_TILES = 3;

/** The mask with a border that falls off toward the tiles without pictures. */
export function softBorder(mask: Uint8Array, w: number, h: number): Uint8Array<ArrayBuffer> {
  const isCovered = (x: number, y: number) =>
    x >= 0 && y >= 0 && x < w && y < h && mask[y * w + x] > 0;
  function tilesInside(x: number, y: number): number {
    let nearest = FADE_TILES + 1;
    for (let dy = -FADE_TILES; dy <= FADE_TILES; dy++) {
      for (let dx = -FADE_TILES; dx <= FADE_TILES; dx++) {
        if (!isCovered(x + dx, y + dy)) nearest = Math.min(nearest, Math.hypot(dx, dy));
      }
    }
    return nearest;
  }
  return Uint8Array.from(mask, (covered, i) =>
    covered ? (255 * tilesInside(i % w, Math.floor(i / w))) / (FADE_TILES + 1) : 0,
  );
}
