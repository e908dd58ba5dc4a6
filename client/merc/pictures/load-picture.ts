// One tile's picture. It is asked for once: whoever wants it decides when to ask again.
import { SCHED_ON, sched } from '../../core/net/downloads.ts';
import type { JobTag } from '../../core/net/job-tag.ts';
import { net } from '../../core/net/net.ts';
import { staleError } from '../../core/net/scheduler.ts';
import { groundResM, roundGroundRes, tileBounds } from '../../geo/mercator.ts';
import { BMP_OPTS, type LoadedPicture, loadBasePicture } from './base-picture.ts';
import { type PictureSource, tileFile } from './tile-file.ts';
import { WINTER_MAX_Z, type WinterCoverage, winterCoversNode } from './winter-coverage.ts';
import { compositeWinter, fetchWinterFile, SIDE_PX } from './winter-picture.ts';

export interface PictureOptions {
  readonly alive?: () => boolean;
  readonly tag?: JobTag;
  /** Winter pictures are on. */
  readonly winter?: { prov: PictureSource; cov: WinterCoverage | null } | null;
  /** Reads with the same key are one. */
  readonly cacheKey?: string;
  readonly baseProv?: PictureSource | null;
  /** Runs work in a frame's share of time, or answers false when `alive` says no at its turn. */
  readonly prepare?: <Value>(task: () => Value, alive: () => boolean) => Promise<Value | false>;
  /** Whether the caller has the summer picture of this very tile. */
  readonly hasFallback?: () => boolean;
  /** Whether a coarser one is as good as the satellite's: then a source that fails is waited for. */
  readonly isCovered?: () => boolean;
  /** After which a source is given up. */
  readonly silenceMs?: number;
  readonly onStart?: () => void;
}

let lastRead = 0;

/** Null when there is no winter picture and the caller has the summer one. */
export async function loadPicture(
  z: number,
  x: number,
  y: number,
  options: PictureOptions = {},
): Promise<LoadedPicture | null> {
  const { alive = () => true, tag, cacheKey } = options;
  if (!alive()) throw staleError('dropped', `${z}/${x}/${y}`);
  const file = `mpic${++lastRead}`;
  const { n, s } = tileBounds(z, x, y);
  net.begin(file, 0, `${roundGroundRes(groundResM(z, (n + s) / 2))} m imagery`);
  const start = (signal?: AbortSignal) => read(z, x, y, signal, alive, options);
  try {
    const picture = await (SCHED_ON
      ? sched.request({
          key: cacheKey ?? file,
          lane: 'imagery',
          tag: { kind: 'merc-img', merc: true, z, x, y, ...tag },
          alive,
          start,
          disposeResult: (late) => late?.close(),
        })
      : start());
    const bytes = picture?._bytes ?? 0;
    net.progress(file, bytes, bytes);
    return picture;
  } finally {
    net.end(file);
  }
}

async function read(
  z: number,
  x: number,
  y: number,
  signal: AbortSignal | undefined,
  alive: () => boolean,
  options: PictureOptions,
): Promise<LoadedPicture | null> {
  const { winter, baseProv, prepare, hasFallback, isCovered, onStart } = options;
  // Long for winter too: a summer picture in place of a late one would change the ground's brightness twice.
  const { silenceMs = 12_000 } = options;
  const opened: ImageBitmap[] = [];
  let result: LoadedPicture | null = null;
  const isWanted = () => !signal?.aborted && alive();
  /** Each bitmap is closed in the end unless it is the result. */
  const keep = <Bitmap extends ImageBitmap>(bitmap: Bitmap): Bitmap => {
    opened.push(bitmap);
    if (!isWanted()) throw staleError('aborted', `${z}/${x}/${y}`);
    return bitmap;
  };
  const base = async () =>
    keep(await loadBasePicture(z, x, y, { signal, alive, baseProv, silenceMs, isCovered }));

  onStart?.();
  try {
    if (!winter || !winterCoversNode(winter.prov, winter.cov, z, x, y)) {
      result = Object.assign(await base(), { _winter: false });
      return result;
    }
    const at = tileFile(z, x, y, winter.prov.maxZoom ?? WINTER_MAX_Z);
    const overlay = await fetchWinterFile(winter.prov, at, signal, silenceMs);
    if (!isWanted()) throw staleError('aborted', `${z}/${x}/${y}`);
    // A file that is no picture counts as none: some servers answer a missing one with a page.
    const decoded = overlay && (await createImageBitmap(overlay.file, BMP_OPTS).catch(() => null));
    if (!decoded) {
      if (!hasFallback?.()) result = Object.assign(await base(), { _winter: false });
      return result;
    }

    const picture = keep(decoded);
    const made = { _prov: 'winter', _bytes: overlay.file.size, _winter: true };
    const isWhole = at.parts === 1 && picture.width === SIDE_PX && picture.height === SIDE_PX;
    if (overlay.isOpaque && isWhole) {
      result = Object.assign(picture, made);
      return result;
    }
    const below = overlay.isOpaque ? null : await base();
    const compose = () => compositeWinter(below, picture, at);
    const composed = await (prepare ? prepare(compose, isWanted) : compose());
    if (!composed) throw staleError('aborted', `${z}/${x}/${y}`);
    result = Object.assign(keep(composed), made, {
      _bytes: made._bytes + (below?._bytes ?? 0),
      ...(below && { _baseProv: below._prov, _isMakeshift: below._isMakeshift }),
    });
    return result;
  } finally {
    for (const bitmap of opened) if (bitmap !== result) bitmap.close();
  }
}
