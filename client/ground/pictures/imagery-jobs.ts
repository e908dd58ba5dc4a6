// What a worker does with a picture or a list of tiles: draws it, reads its pixels, compresses them.
import { FORMATS, isBlockFormat, isFormat } from '../../gpuenc/formats.ts';
import { encodeForDevice, encodeTileMips } from '../../gpuenc/gpuenc.ts';
import type {
  PictureAnswer,
  PictureRequest,
  RawAnswer,
  Tile,
  TileListAnswer,
  TileListRequest,
} from './imagery-protocol.ts';

/**
 * For a picture whose size neither the request nor the bitmap tells.
 */
const DEFAULT_SIDE = 256;
const DEFAULT_TIMEOUT = 10_000;
const ATTEMPTS = 2;

/**
 * Kept from one picture to the next while the size stays the same. Drawing and reading happen
 * without an await between them, so jobs that overlap cannot mix their pixels.
 */
let scratch: OffscreenCanvasRenderingContext2D | undefined;

/**
 * Answers `raw` when the format has no alpha but the picture needs it. Errors go to the caller,
 * and the bitmap is closed on every path.
 */
export async function encodePicture(request: PictureRequest): Promise<PictureAnswer | RawAnswer> {
  const { id, bmp, format } = request;
  const startMs = performance.now();
  try {
    if (!isBlockFormat(format)) throw new Error(`unsupported mip format ${format}`);
    const w = request.w > 0 ? request.w : bmp.width || DEFAULT_SIDE;
    const h = request.h > 0 ? request.h : bmp.height || DEFAULT_SIDE;
    const rgba = readBitmapRgba(bmp, w, h);
    if (!FORMATS[format].hasAlpha && !isOpaque(rgba)) return { id, raw: true };
    const drawnMs = performance.now();
    const chain = await encodeTileMips(rgba, w, h, format);
    const endMs = performance.now();
    const ms = { draw: drawnMs - startMs, encode: endMs - drawnMs, total: endMs - startMs };
    return { id, ok: true, ...chain, ms };
  } finally {
    bmp.close();
  }
}

function readBitmapRgba(bmp: ImageBitmap, w: number, h: number): Uint8ClampedArray {
  // Also true at first, when there is no canvas and its width is undefined.
  if (scratch?.canvas.width !== w || scratch.canvas.height !== h) {
    scratch = contextOf(w, h, true);
    scratch.globalCompositeOperation = 'copy'; // nothing of the last picture shines through
  }
  scratch.drawImage(bmp, 0, 0, w, h);
  return scratch.getImageData(0, 0, w, h).data;
}

function contextOf(w: number, h: number, alpha: boolean): OffscreenCanvasRenderingContext2D {
  const canvas = new OffscreenCanvas(w, h);
  const context = canvas.getContext('2d', { alpha, willReadFrequently: true });
  if (!context) throw new Error('no 2D canvas');
  // Tested once for each new canvas, before any picture is drawn on it.
  if (!tellsPixels(context)) throw new Error('canvas pixels are kept from pages');
  return context;
}

/** Some browsers hand out noise instead, lest a person be known by it. The map would show that noise. */
function tellsPixels(context: OffscreenCanvasRenderingContext2D): boolean {
  context.fillStyle = '#3366cc';
  context.fillRect(0, 0, 1, 1);
  const [r, g, b] = context.getImageData(0, 0, 1, 1).data;
  // The pixel is cleared and the fill left black: encodeTileList relies on that colour for its
  // background.
  context.fillStyle = '#000000';
  context.clearRect(0, 0, 1, 1);
  // The distance covers all three channels: 5 off in each gives about 8.7 and passes, 6 off in
  // each gives about 10.4 and fails.
  return Math.hypot(r - 0x33, g - 0x66, b - 0xcc) < 10;
}

/**
 * Looks at every fourth byte, the alpha; a single value below 255 is enough to say no.
 */
function isOpaque(rgba: Uint8ClampedArray): boolean {
  for (let at = 3; at < rgba.length; at += 4) if (rgba[at] < 255) return false;
  return true;
}

/**
 * A tile that fails is listed in tilesFailed and leaves its place empty; the request fails for its
 * tiles only when all of them did.
 */
export async function encodeTileList(request: TileListRequest): Promise<TileListAnswer> {
  const { id, tiles, w, h, format, mips, timeoutMs = DEFAULT_TIMEOUT } = request;
  const startMs = performance.now();
  if (!Array.isArray(tiles) || !tiles.length) throw new Error('no tiles in request');
  if (!(w > 0 && h > 0)) throw new Error('bad node size');
  if (!isFormat(format)) throw new Error(`unknown format ${format}`);

  // Results keep the order of the tiles, so the same index serves both below, and later tiles are
  // drawn over earlier ones.
  const results = await Promise.allSettled(tiles.map((tile) => fetchTile(tile, timeoutMs)));
  const tilesFailed = results.flatMap((result, at) =>
    result.status === 'rejected' ? [{ url: tiles[at]?.url, error: textOf(result.reason) }] : [],
  );
  if (tilesFailed.length === tiles.length) {
    throw new Error(`all ${tiles.length} tiles failed (${tilesFailed[0].error})`);
  }
  const fetchedMs = performance.now();

  const { hasAlpha } = FORMATS[format];
  const context = contextOf(w, h, hasAlpha);
  if (!hasAlpha) context.fillRect(0, 0, w, h); // black where a tile is missing
  for (const [at, result] of results.entries()) {
    if (result.status === 'rejected') continue;
    const { dx, dy, dw, dh } = tiles[at];
    const picture = result.value;
    // Cut toward zero to whole pixels: 10.7 becomes 10. A tile without a width or height, or with
    // 0, keeps the picture's own.
    const [left, top] = [Math.trunc(dx), Math.trunc(dy)];
    context.drawImage(picture, left, top, dw || picture.width, dh || picture.height);
    picture.close();
  }
  const rgba = context.getImageData(0, 0, w, h);
  const drawnMs = performance.now();

  const encoded = await encodeForDevice(rgba, w, h, format, { mips });
  const endMs = performance.now();
  const ms = {
    fetch: fetchedMs - startMs,
    draw: drawnMs - fetchedMs,
    encode: endMs - drawnMs,
    total: endMs - startMs,
  };
  return { id, ok: true, ...encoded, tilesFailed, ms };
}

/**
 * Any failure, an HTTP error included, is tried again at once, and the last error is the one
 * reported. Each attempt has a fresh signal with the full time, so by default a tile may take 2 *
 * 10 s.
 */
async function fetchTile(tile: Tile, timeoutMs: number): Promise<ImageBitmap> {
  if (typeof tile?.url !== 'string' || !tile.url) throw new Error('bad tile entry');
  for (let attempt = 1; ; attempt++) {
    try {
      return await fetchPicture(tile.url, AbortSignal.timeout(timeoutMs));
    } catch (error) {
      if (attempt === ATTEMPTS) throw error;
    }
  }
}

/**
 * The signal also covers reading the body, not just the wait for the headers.
 */
async function fetchPicture(url: string, signal: AbortSignal): Promise<ImageBitmap> {
  const answer = await fetch(url, { mode: 'cors', credentials: 'omit', signal });
  if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
  const body = await answer.blob();
  if (!body.size) throw new Error('empty body');
  return createImageBitmap(body);
}

/**
 * An Error without a message gives its name, since String(new Error('')) is 'Error'; thrown values
 * of other kinds are turned into text.
 */
export const textOf = (error: unknown) =>
  (error instanceof Error && error.message) || String(error);
