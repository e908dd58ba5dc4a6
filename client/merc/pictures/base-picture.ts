// The picture of a tile without winter: from its country's orthophotos if they are on, else the aerial
// service, else the satellite one, which has a picture of everywhere.

import { statusError } from '../../core/net/fetches.ts';
import { isStale, staleError } from '../../core/net/scheduler.ts';
import { FALLBACK, PRIMARY, PROVIDERS } from '../../ground/pictures/imagery.ts';
import { remember } from '../remember.ts';
import { fileOf, SharedReads, untilSilent } from './shared-reads.ts';
import { type PictureSource, type TileFile, tileFile, tileUrl } from './tile-file.ts';

/** A decoded picture, and where it came from. */
export interface LoadedPicture extends ImageBitmap {
  /** Id of the source. */
  _prov: string;
  /** That of the picture below a winter one. */
  _baseProv?: string;
  /** Of the file; a share of it for a part. */
  _bytes: number;
  _winter?: boolean;
  /** A better source failed, which may have a picture soon. */
  _isMakeshift?: boolean;
}

/** Pixels reach the GPU as the source encoded them. */
export const BMP_OPTS: ImageBitmapOptions = {
  premultiplyAlpha: 'none',
  colorSpaceConversion: 'none',
};

/** How long a source's missing tile is not asked for again. */
const DEAD_MS = 30_000;
/** Country services answer with a tiny blank picture where they have none. */
const BLANK_BYTES = 1000;
const BLANK_FROM_Z = 14;
const PRIMARY_MAX_Z = 19;
const FALLBACK_MAX_Z = 13;

/** Until when, by source and tile. */
const deadTiles = new Map<string, number>();
const isDead = (tile: string) => (deadTiles.get(tile) ?? 0) > performance.now();
const markDead = (tile: string) => remember(deadTiles, tile, performance.now() + DEAD_MS);

/** Whether the source has none, and not only failed to answer this time. */
function isMissing(error: unknown): boolean {
  const { status = 0 } = error as { status?: number };
  return status >= 400 && status < 500 && status !== 408 && status !== 429;
}

const noTile = (message: string) => Object.assign(new Error(message), { status: 404 });

export const ask = (url: string, signal: AbortSignal) =>
  fetch(url, { mode: 'cors', credentials: 'omit', signal });

const satelliteFiles = new SharedReads(async (url, signal, heard) => {
  const answer = await ask(url, signal);
  if (!answer.ok) throw statusError(answer.status, url);
  const file = await fileOf(answer, heard);
  if (!file.size) throw Object.assign(new Error(`empty ${url}`), { status: 404 });
  return file;
});

/** The tile's part of its file, in the pixels that it has there. */
async function cut(file: Blob, { parts, column, row }: TileFile, id: string) {
  const whole = await createImageBitmap(file, BMP_OPTS);
  const _bytes = Math.round(file.size / parts ** 2);
  if (parts === 1) return Object.assign(whole, { _prov: id, _bytes });
  try {
    const [width, height] = [whole.width / parts, whole.height / parts];
    const part = await createImageBitmap(
      whole,
      column * width,
      row * height,
      width,
      height,
      BMP_OPTS,
    );
    return Object.assign(part, { _prov: id, _bytes });
  } finally {
    whole.close();
  }
}

async function fromService(
  source: PictureSource,
  at: TileFile,
  signal: AbortSignal,
  heard: () => void,
): Promise<LoadedPicture> {
  const { id } = source;
  const name = `${at.z}/${at.x}/${at.y}`;
  const tile = `${id}/${name}`;
  if (isDead(tile)) throw noTile(`404 ${id === PRIMARY ? name : tile}`);
  const url = tileUrl(source, at.z, at.x, at.y);
  const answer = await ask(url, signal);
  if (!answer.ok) {
    const error = statusError(answer.status, url);
    if (isMissing(error)) markDead(tile);
    throw error;
  }
  if (id === PRIMARY && answer.headers.get('X-VE-Tile-Info')?.toLowerCase() === 'no-tile') {
    markDead(tile);
    throw noTile(`no-tile ${url}`);
  }
  const file = await fileOf(answer, heard);
  const isBlank =
    id !== PRIMARY && at.z >= BLANK_FROM_Z && file.size < BLANK_BYTES && /jpe?g/.test(file.type);
  if (!file.size || isBlank) {
    markDead(tile);
    throw noTile(`${id === PRIMARY ? 'no-tile' : 'empty'} ${url}`);
  }
  signal.throwIfAborted();
  return cut(file, at, id);
}

async function fetchBing(z: number, x: number, y: number, signal: AbortSignal, heard: () => void) {
  const source = PROVIDERS[PRIMARY];
  if (z < 1 || z > (source.maxZoom ?? PRIMARY_MAX_Z)) throw noTile('bing zoom out of range');
  return fromService(source, tileFile(z, x, y, z), signal, heard);
}

async function fetchNational(
  source: PictureSource,
  z: number,
  x: number,
  y: number,
  signal: AbortSignal,
  heard: () => void,
) {
  const at = tileFile(z, x, y, source.maxZoom ?? PRIMARY_MAX_Z);
  if (at.z < (source.minZoom ?? 0)) throw noTile(`${source.id} zoom out of range`);
  return fromService(source, at, signal, heard);
}

async function fetchEox(
  z: number,
  x: number,
  y: number,
  signal: AbortSignal | undefined,
  silenceMs: number,
): Promise<LoadedPicture> {
  const source = PROVIDERS[FALLBACK];
  if (!source.url) throw noTile(`${FALLBACK} is not configured`);
  const at = tileFile(z, x, y, source.maxZoom ?? FALLBACK_MAX_Z);
  const file = await satelliteFiles.get(tileUrl(source, at.z, at.x, at.y), signal, silenceMs);
  signal?.throwIfAborted();
  return cut(file, at, FALLBACK);
}

export interface BaseRequest {
  readonly signal: AbortSignal | undefined;
  readonly alive: () => boolean;
  /** The country's source that owns the tile. */
  readonly baseProv?: PictureSource | null;
  /** After which each source is given up. */
  readonly silenceMs: number;
  /** Whether the caller has as fine a picture of this ground as the last source: none is read in place of a late one. */
  readonly isCovered?: (() => boolean) | undefined;
}

export async function loadBasePicture(
  z: number,
  x: number,
  y: number,
  { signal, alive, baseProv, silenceMs, isCovered }: BaseRequest,
): Promise<LoadedPicture> {
  const attempts: Parameters<typeof untilSilent<LoadedPicture>>[2][] = [];
  if (baseProv && baseProv.id !== PRIMARY) {
    attempts.push((...how) => fetchNational(baseProv, z, x, y, ...how));
  }
  if (PROVIDERS[PRIMARY].url) attempts.push((...how) => fetchBing(z, x, y, ...how));
  let hiccup: unknown;
  const marked = (picture: LoadedPicture) =>
    Object.assign(picture, { _isMakeshift: hiccup !== undefined });
  for (const attempt of attempts) {
    try {
      return marked(await untilSilent(signal, silenceMs, attempt));
    } catch (error) {
      const isAbort = (error as Error).name === 'AbortError';
      if (isAbort || isStale(error) || signal?.aborted || !alive()) {
        throw staleError('aborted', `${z}/${x}/${y}`);
      }
      if (!isMissing(error)) hiccup = error;
    }
    if (hiccup !== undefined && isCovered?.()) throw hiccup;
  }
  return marked(await fetchEox(z, x, y, signal, silenceMs));
}
