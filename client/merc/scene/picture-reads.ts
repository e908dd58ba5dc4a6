// Reading a picture, and bringing it to the GPU: compressed if the device samples that and an encoder is
// free, else as it is.
import {
  ClampToEdgeWrapping,
  type CompressedPixelFormat,
  CompressedTexture,
  LinearFilter,
  LinearMipmapLinearFilter,
  RGB_ETC2_Format,
  RGB_S3TC_DXT1_Format,
  RGBA_ASTC_4x4_Format,
  RGBA_ETC2_EAC_Format,
  SRGBColorSpace,
  Texture,
  UnsignedByteType,
  UVMapping,
} from 'three';
import { isStale } from '../../core/net/scheduler.ts';
import type { BlockFormat } from '../../gpuenc/formats.ts';
import { FALLBACK, PRIMARY, PROVIDERS } from '../../ground/pictures/imagery.ts';
import type { Upload } from '../../ground/upload-queue.ts';
import { isWinterPictureKey } from '../../shading/map-look.ts';
import { BMP_OPTS, type LoadedPicture } from '../pictures/base-picture.ts';
import { loadPicture } from '../pictures/load-picture.ts';
import { remember } from '../remember.ts';
import type { PictureRequest } from '../requests.ts';
import { countAt } from './counts.ts';
import type { PictureEntry, PictureRead } from './picture-state.ts';
import {
  baseProviderFor,
  dropPicture,
  fillEmptyNodes,
  finestPictureZ,
  MAKESHIFT,
  pictureArrived,
  pictureTail,
  summerTail,
  winterSource,
} from './pictures.ts';
import { armRetry, noteLatency, restMs } from './request-cap.ts';
import type { SceneState } from './state.ts';

/** A picture that failed rests longer than heights do: ground without it is still ground. */
const FAILED_WAITS = 1.5;
const ANISOTROPY = 8;

const GPU_THREE_FMT: Record<BlockFormat, CompressedPixelFormat> = {
  bc1: RGB_S3TC_DXT1_Format,
  'etc2-rgb': RGB_ETC2_Format,
  'etc2-rgba': RGBA_ETC2_EAC_Format,
  'astc-4x4': RGBA_ASTC_4x4_Format,
};

/** Starts a read; one that runs for the same picture ends. */
export function fetchPicture(s: SceneState, request: PictureRequest): void {
  const { reads } = s.pictures;
  reads.get(request.key)?.controller.abort();
  const read: PictureRead = { controller: new AbortController(), hasCome: false };
  countAt(s.counts.requests.pictures, request.z);
  reads.set(request.key, read);
  void readPicture(s, request, read).then((isStored) => {
    if (reads.get(request.key) === read) reads.delete(request.key);
    if (s.disposed) return;
    if (!isStored) s.wakeMerge(request.nodeKey);
    armRetry(s);
  });
}

export function abortDroppedPictures(s: SceneState): void {
  for (const [pictureKey, read] of s.pictures.reads) {
    if (read.hasCome || s.pictureWant(pictureKey)) continue;
    read.controller.abort();
    s.pictures.reads.delete(pictureKey);
  }
}

/** Answers whether a picture was stored; never rejects. */
async function readPicture(
  s: SceneState,
  request: PictureRequest,
  read: PictureRead,
): Promise<boolean> {
  const { signal } = read.controller;
  const { z, x, y, key: pictureKey, nodeKey, tail } = request;
  const { cache, winterCov, owner } = s.pictures;
  const { imagery, prepare } = s.options;
  const alive = () =>
    !s.disposed &&
    !signal.aborted &&
    (read.hasCome || s.pictureWant(pictureKey) !== undefined) &&
    pictureTail(s, z, x, y) === tail;
  const rest = () => remember(s.failedPics, pictureKey, s.now() + FAILED_WAITS * restMs(s));
  /** Without a new picture: nodes fall back on what there is. */
  const end = () => {
    pictureArrived(s, nodeKey);
    s.changed();
  };
  const winter = isWinterPictureKey(tail) ? winterSource(s) : null;
  const base = baseProviderFor(s, z, x, y);
  const summerKey = nodeKey + summerTail(tail);
  let startMs = s.now();
  try {
    const picture = await loadPicture(z, x, y, {
      alive,
      tag: { ...request, merc: true, kind: 'merc-img' },
      winter: winter && { prov: winter, cov: winterCov },
      baseProv: base === PRIMARY ? null : PROVIDERS[base],
      cacheKey: `merc-pic:${owner}:${pictureKey}`,
      prepare: prepare && ((task, wanted) => prepare(task, wanted, IN_VIEW)),
      hasFallback: () => cache.has(summerKey),
      isCovered: () => finestPictureZ(s, z, x, y) >= Math.min(z, PROVIDERS[FALLBACK].maxZoom ?? z),
      onStart: () => {
        startMs = s.now();
      },
    });
    noteLatency(s, 'p', s.now() - startMs);
    if (!alive()) {
      picture?.close();
      return false;
    }
    read.hasCome = true;
    const missedWinter = winter !== null && !picture?._winter;
    const isOwn = !missedWinter && !picture?._isMakeshift;
    if (!isOwn) rest();
    if (!picture || (missedWinter && cache.has(summerKey))) {
      picture?.close();
      end();
      return false;
    }
    s.counts.bytes += picture._bytes;
    imagery?._use(picture._baseProv ?? picture._prov);
    const storedKey =
      (missedWinter ? summerKey : pictureKey) + (picture._isMakeshift ? MAKESHIFT : '');
    s.uploadPending++;
    const uploaded = await toGpu(s, picture, alive, signal, storedKey).finally(() => {
      s.uploadPending--;
    });
    if (!(uploaded instanceof Texture) || !alive()) {
      picture.close();
      if (uploaded instanceof Texture) uploaded.dispose();
      // Nothing else wakes a still view.
      if (uploaded === 'failed' && alive()) rest();
      if (!s.disposed && s.wantedPics.has(pictureKey)) s.changed();
      return false;
    }
    if (isOwn) s.failedPics.delete(pictureKey);
    const entry: PictureEntry = {
      key: storedKey,
      z,
      x,
      y,
      tail: missedWinter ? summerTail(tail) : tail,
      tex: uploaded,
      prov: picture._prov,
      dead: false,
      dispose() {
        entry.dead = true;
        uploaded.dispose();
        picture.close();
      },
    };
    cache.set(storedKey, entry);
    end();
    return true;
  } catch (error) {
    if (!alive()) return false;
    if (isStale(error)) {
      s.preload.pictures.delete(pictureKey);
      s.changed();
    } else if ((error as Error).name !== 'AbortError') rest();
    return false;
  }
}

const isPowerOfTwo = (side: number) => (side & (side - 1)) === 0;

/** "dropped" when nobody wanted it at its turn. */
async function toGpu(
  s: SceneState,
  picture: LoadedPicture,
  alive: () => boolean,
  signal: AbortSignal,
  storedKey: string,
): Promise<Texture | 'failed' | 'dropped'> {
  const { upload, prepare } = s.options;
  let wasDropped = false;
  const isWanted = () => {
    const wanted = alive();
    wasDropped ||= !wanted;
    return wanted;
  };
  const prio = () => uploadPriority(s, storedKey);

  const uploaded = async (texture: Texture, options: Parameters<Upload>[2]) => {
    try {
      return (await upload?.(texture, isWanted, options)) ?? true;
    } catch {
      return false;
    }
  };

  const compressed = await compress(s, picture, alive, signal);
  if (!alive()) {
    compressed?.dispose();
    return 'dropped';
  }
  if (compressed) {
    const onFail = () => giveUpCompressed(s, storedKey, compressed);
    const isDone = await uploaded(compressed, { onFail, prio });
    if (isDone) {
      picture.close();
      return compressed;
    }
    compressed.dispose();
    if (wasDropped || !alive()) return 'dropped';
    s.pictures.format = 'raw';
  }

  const make = () => plainTexture(s, picture);
  const plain = await (prepare ? prepare(make, isWanted, IN_VIEW) : make());
  if (!plain) return 'dropped';
  if (await uploaded(plain, { prio })) return plain;
  plain.dispose();
  return wasDropped ? 'dropped' : 'failed';
}

/** Heights and snow, at 0, come before any picture. */
const IN_VIEW = 0.5;
const OUT_OF_VIEW = 1;

function uploadPriority(s: SceneState, pictureKey: string): number {
  const [tileKey] = pictureKey.split('|');
  for (const { mesh, leaving } of s.pictures.users.get(tileKey) ?? []) {
    if (mesh.visible && !leaving) return IN_VIEW;
  }
  return OUT_OF_VIEW;
}

function plainTexture(s: SceneState, picture: LoadedPicture): Texture {
  const texture = new Texture(picture);
  texture.colorSpace = SRGBColorSpace;
  texture.flipY = false;
  texture.generateMipmaps = true;
  texture.minFilter = LinearMipmapLinearFilter;
  texture.magFilter = LinearFilter;
  texture.anisotropy = s.options.anisotropy ?? ANISOTROPY;
  texture.needsUpdate = true;
  return texture;
}

async function compress(
  s: SceneState,
  picture: LoadedPicture,
  alive: () => boolean,
  signal: AbortSignal,
): Promise<CompressedTexture | null> {
  const { format, cache } = s.pictures;
  const { encoder, anisotropy = ANISOTROPY } = s.options;
  const { width, height } = picture;
  const fits = width === height && width >= 4 && isPowerOfTwo(width);
  // The first picture waits for no encoder.
  if (format === 'raw' || !cache.size || !fits || !encoder?.hasCapacity()) return null;
  try {
    // The encoder takes what it is given.
    const copy = await createImageBitmap(picture, BMP_OPTS);
    const encoded = await encoder.encode(copy, format, signal, { nowait: true });
    if (!encoded) return null;
    const texture = new CompressedTexture(
      encoded.mips,
      width,
      height,
      GPU_THREE_FMT[encoded.format],
      UnsignedByteType,
      UVMapping,
      ClampToEdgeWrapping,
      ClampToEdgeWrapping,
      LinearFilter,
      LinearMipmapLinearFilter,
      anisotropy,
      SRGBColorSpace,
    );
    texture.userData.bytes = encoded.mips.reduce((sum, { data }) => sum + data.byteLength, 0);
    texture.needsUpdate = true;
    return texture;
  } catch {
    if (alive()) s.pictures.format = 'raw';
    return null;
  }
}

/** The driver refused it after all: the picture is read again, and all from now on stay as they are. */
function giveUpCompressed(s: SceneState, pictureKey: string, texture: Texture): void {
  const entry = s.pictures.cache.peek(pictureKey);
  if (entry?.tex !== texture || entry.dead) return;
  s.pictures.format = 'raw';
  dropPicture(s, entry);
  fillEmptyNodes(s);
  s.changed();
}
