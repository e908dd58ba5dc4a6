// Winter pictures: opaque ones stand alone, others lie over the summer picture.
import { ask } from './base-picture.ts';
import { fileOf, SharedReads } from './shared-reads.ts';
import { type PictureSource, type TileFile, tileUrl } from './tile-file.ts';

export const SIDE_PX = 256;
const HEADER_BYTES = 32;
const ALPHA_FLAG = 0x10;
/** PNG colour types: a palette may hold transparent colours. */
const PNG_MAYBE_CLEAR = [3, 4, 6];

/** By the file's first bytes. */
export async function isOpaqueImage(file: Blob, type = ''): Promise<boolean> {
  const guess = /jpe?g/.test(type.toLowerCase());
  let start: Uint8Array;
  try {
    start = new Uint8Array(await file.slice(0, HEADER_BYTES).arrayBuffer());
  } catch {
    return guess;
  }
  if (start[0] === 0xff && start[1] === 0xd8) return true;
  if (start[0] === 0x52 && start[8] === 0x57) {
    const chunk = String.fromCharCode(...start.subarray(12, 16));
    if (chunk === 'VP8 ') return true;
    if (chunk === 'VP8X') return !(start[20] & ALPHA_FLAG);
    if (chunk === 'VP8L') return !(start[24] & ALPHA_FLAG);
  }
  if (start[0] === 0x89 && start[1] === 0x50) return !PNG_MAYBE_CLEAR.includes(start[25]);
  return guess;
}

const winterFiles = new SharedReads(async (url, signal, heard) => {
  const answer = await ask(url, signal);
  const file = answer.ok ? await fileOf(answer, heard) : null;
  if (!file?.size) return null;
  return { file, isOpaque: await isOpaqueImage(file, answer.headers.get('Content-Type') ?? '') };
});

/** Null whatever goes wrong: the summer picture does without. */
export async function fetchWinterFile(
  source: PictureSource,
  { z, x, y }: TileFile,
  signal: AbortSignal | undefined,
  silenceMs: number,
) {
  try {
    return await winterFiles.get(tileUrl(source, z, x, y), signal, silenceMs);
  } catch {
    return null;
  }
}

/** The tile's part of a winter picture at full size, over `base` if there is one. */
export function compositeWinter(
  base: ImageBitmap | null,
  winter: ImageBitmap,
  { parts, column, row }: TileFile,
): ImageBitmap {
  const canvas = new OffscreenCanvas(SIDE_PX, SIDE_PX);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('no 2D canvas');
  context.imageSmoothingQuality = 'high';
  if (base) context.drawImage(base, 0, 0, SIDE_PX, SIDE_PX);
  const [width, height] = [winter.width / parts, winter.height / parts];
  context.drawImage(winter, column * width, row * height, width, height, 0, 0, SIDE_PX, SIDE_PX);
  return canvas.transferToImageBitmap();
}
