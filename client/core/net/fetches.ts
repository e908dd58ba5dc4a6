// Plain reads of published files, seen by the byte counter.
import type { TimeSpan } from '../days/site-clock.ts';
import { type CopyMarks, isCopy, marksOf } from './copy-marks.ts';
import { gunzip, isGzip, join } from './gunzip.ts';
import { net } from './net.ts';
import { LONGEST_SILENCE_MS, watchSilence } from './silence.ts';

let lastKey = 0;

/** Tells where an answer came from. */
export interface ReadMeta extends Partial<CopyMarks> {
  /** By the device's clock, where the reader notes it. */
  askedMs?: number;
  /** By the server's clock. Servers elsewhere may keep it to themselves. */
  sent?: TimeSpan | undefined;
}

export interface ReadOptions extends RequestInit {
  meta?: ReadMeta;
  silent?: boolean;
  /** Already asked for at the same address, and used in place of a new request. */
  response?: Promise<Response> | Response;
}

/** The status is the first word of the message, and a number beside it. */
export function statusError(status: number, url: string): Error & { status: number } {
  return Object.assign(new Error(`${status} ${url}`), { status });
}

/**
 * Both headers count whole seconds. Of the caches on the way, which tell their copy's age, some hand on the server's old
 * time beside it, and others write a new one.
 */
export function sentOf(headers: Headers): TimeSpan | undefined {
  const ms = Date.parse(headers.get('Date') ?? '');
  const ageS = Number(headers.get('Age')) || 0;
  return Number.isNaN(ms) ? undefined : [ms, ms + 1000 * (ageS + 1)];
}

/** Fails when the server falls silent: whoever waits is told, and may ask again. */
export async function fetchBytes(
  url: string,
  label = '',
  { meta, silent, response: early, ...init }: ReadOptions = {},
): Promise<Uint8Array<ArrayBuffer>> {
  const key = ++lastKey;
  const { signal, heard, end } = watchSilence(LONGEST_SILENCE_MS, init.signal, undefined, net);
  // What was asked for early knows nothing of this signal.
  const silence = new Promise<never>((_, fail) => {
    signal.addEventListener('abort', () => fail(signal.reason));
  });
  async function read(): Promise<Uint8Array<ArrayBuffer>> {
    const response = await (early ?? fetch(url, { ...init, signal }));
    if (meta) Object.assign(meta, marksOf(response.headers), { sent: sentOf(response.headers) });
    if (!response.ok) throw statusError(response.status, url);
    const isOwn = isCopy(response.headers);
    return readPieces(response, (got) => {
      net.progress(key, got, 0, isOwn);
      if (!isOwn) heard();
    });
  }
  net.begin(key, 0, label, { silent });
  try {
    const bytes = await Promise.race([read(), silence]);
    return isGzip(bytes) ? await gunzip(bytes) : bytes;
  } finally {
    end();
    net.end(key);
  }
}

/** `heard` is told how much has come, with each piece. */
export async function readPieces({ body }: Response, heard: (got: number) => void) {
  const pieces: Uint8Array[] = [];
  let length = 0;
  const reader = body?.getReader();
  while (reader) {
    heard(length);
    const { done, value } = await reader.read();
    if (done) break;
    pieces.push(value);
    length += value.length;
  }
  return join(pieces, length);
}

export const fetchText = async (url: string, label?: string, options?: ReadOptions) =>
  new TextDecoder().decode(await fetchBytes(url, label, options));

export const fetchJSON = async (
  url: string,
  label?: string,
  options?: ReadOptions,
): Promise<unknown> => JSON.parse(await fetchText(url, label, options));

/** A picture to lay under a transparent one: part of `src`, released when it is drawn. */
export interface Backdrop {
  src: CanvasImageSource;
  sx: number;
  sy: number;
  sw: number;
  sh: number;
  close(): void;
}

/** `maxPx` resizes to a square while decoding; 0 keeps the size. */
export async function fetchImageBitmap(
  url: string,
  declaredBytes = 0,
  label = 'imagery',
  maxPx = 0,
  under?: () => Promise<Backdrop | null | undefined>,
  meta?: ReadMeta,
): Promise<ImageBitmap> {
  const key = ++lastKey;
  const { signal, heard, end } = watchSilence(LONGEST_SILENCE_MS, null, undefined, net);
  net.begin(key, declaredBytes, label);
  try {
    const response = await fetch(url, { signal });
    if (!response.ok) throw statusError(response.status, url);
    const { headers } = response;
    if (meta) Object.assign(meta, marksOf(headers));
    const total = Number(headers.get('content-length')) || declaredBytes;
    const isOwn = isCopy(headers);
    const bytes = await readPieces(response, (got) => {
      net.progress(key, got, total, isOwn);
      if (!isOwn) heard();
    });
    end(); // the picture itself and its backdrop take their own time
    const file = new Blob([bytes], { type: headers.get('content-type') ?? '' });
    const decoding: ImageBitmapOptions = {
      premultiplyAlpha: 'none',
      colorSpaceConversion: 'none',
      ...(maxPx && { resizeWidth: maxPx, resizeHeight: maxPx, resizeQuality: 'high' as const }),
    };
    const backdrop = under && (await hasAlpha(file)) ? await under().catch(() => null) : null;
    if (!backdrop) return await createImageBitmap(file, decoding);
    try {
      return await composite(await createImageBitmap(file, decoding), backdrop);
    } finally {
      backdrop.close();
    }
  } finally {
    end();
    net.end(key);
  }
}

/** The extended WebP header says so; other files are opaque or treated as such. */
async function hasAlpha(file: Blob): Promise<boolean> {
  const start = new Uint8Array(await file.slice(0, 32).arrayBuffer());
  const isAt = (text: string, at: number) =>
    [...text].every((letter, i) => start[at + i] === letter.charCodeAt(0));
  return (
    start.length >= 21 && isAt('R', 0) && isAt('W', 8) && isAt('VP8X', 12) && (start[20] & 16) > 0
  );
}

async function composite(picture: ImageBitmap, backdrop: Backdrop): Promise<ImageBitmap> {
  const { width, height } = picture;
  try {
    const canvas = new OffscreenCanvas(width, height);
    const context = canvas.getContext('2d');
    if (!context) throw new Error('no 2D canvas');
    const { src, sx, sy, sw, sh } = backdrop;
    context.drawImage(src, sx, sy, sw, sh, 0, 0, width, height);
    context.drawImage(picture, 0, 0);
    return await createImageBitmap(canvas);
  } finally {
    picture.close();
  }
}
