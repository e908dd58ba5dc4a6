// What the scene draws and costs, its return after a lost graphics context, and its end.
import {
  type CompressedTexture,
  FloatType,
  HalfFloatType,
  RedIntegerFormat,
  RGBAFormat,
  RGFormat,
  RGIntegerFormat,
  type Texture,
  UnsignedByteType,
} from 'three';
import { clearSeamMemo } from '../node/seams.ts';
import { cachesOf } from './budgets.ts';
import { applyFeatures } from './ground-mesh.ts';
import { removeNode } from './nodes.ts';
import { clearPicture } from './pictures.ts';
import { chooseFormat, type SceneState } from './state.ts';

const MIB = 2 ** 20;
const MIPS = 4 / 3;
/** A side whose length is not known. */
const SIDE = 256;

interface Sized {
  readonly width?: number;
  readonly height?: number;
}

function bytesPerTexel({ format, type }: Texture): number {
  if (format === RGIntegerFormat) return 4;
  if (format === RGFormat && type === UnsignedByteType) return 2;
  if (format === RedIntegerFormat) return type === UnsignedByteType ? 1 : 2;
  if (type === HalfFloatType) return 2;
  if (type === FloatType) return 4;
  return format === RGBAFormat ? 4 : 1;
}

/** Bytes on the GPU, by its size and kind. */
function oneTexBytes(texture: Texture): number {
  const { width, height } = (texture.image ?? {}) as Sized;
  if ((texture as Partial<CompressedTexture>).isCompressedTexture) {
    return (texture.userData.bytes as number) ?? (width ?? SIDE) * (height ?? SIDE);
  }
  if (!width || !height) return 0;
  const bytes = width * height * bytesPerTexel(texture);
  return texture.generateMipmaps || texture.mipmaps?.length ? Math.ceil(bytes * MIPS) : bytes;
}

const isTexture = (value: unknown): value is Texture =>
  (value as Partial<Texture> | null)?.isTexture === true;

const texturesOf = (s: SceneState): Texture[] => [
  ...[...s.heightsCache.map.values()].map(({ tex }) => tex),
  ...[...s.pictures.cache.map.values()].map(({ tex }) => tex),
  ...[...s.fields.textures.map.values()].map(({ tex }) => tex),
  ...[...s.fields.landcover.map.values()].map(({ tex }) => tex),
  ...[...s.avalanche.regions.map.values()].map(({ tex }) => tex),
  ...[...s.avalanche.seeds.map.values()].map(({ tex }) => tex),
  ...[...s.avalanche.idle.nodes.map.values()].map(({ tex }) => tex),
];

/** Each texture once, however many nodes draw it. */
export function textureBytes(s: SceneState): number {
  const all = new Set(texturesOf(s));
  for (const { value } of Object.values(s.shared)) if (isTexture(value)) all.add(value);
  for (const { mat } of s.nodes.values()) for (const texture of mat.textures) all.add(texture);
  return [...all].reduce((sum, texture) => sum + oneTexBytes(texture), 0);
}

const tenths = (value: number) => Math.round(10 * value) / 10;
const mib = (bytes: number) => tenths(bytes / MIB);
const sum = (bytes: readonly number[]) => bytes.reduce((total, each) => total + each, 0);

function pictureBytes(texture: Texture): number {
  if ((texture as Partial<CompressedTexture>).isCompressedTexture) return oneTexBytes(texture);
  const { width, height } = (texture.image ?? {}) as Sized;
  return (width || SIDE) * (height || SIDE) * 4 * MIPS;
}

export function stats(s: SceneState) {
  const { counts, heightsCache, pictures, fields } = s;
  const live = textureBytes(s);
  counts.peakTextureBytes = Math.max(counts.peakTextureBytes, live);
  const ofNodes = [...fields.textures.map.values(), ...fields.landcover.map.values()];
  const { resamples, ms } = counts.fields;
  const { passes, drawnHit, selections, pictureUsers } = counts.passes;
  const phases = Object.entries(counts.phaseMs).map(([phase, each]) => [phase, tenths(each)]);
  return {
    renderer: 'merc',
    nodes: s.nodes.size,
    wanted: s.wanted?.leaves.length ?? 0,
    heights: heightsCache.size,
    pictures: pictures.cache.size,
    fields: fields.textures.size,
    heightsMB: mib(sum([...heightsCache.map.values()].map(({ N }) => (N + 1) ** 2 * 4))),
    picturesMB: mib(sum([...pictures.cache.map.values()].map(({ tex }) => pictureBytes(tex)))),
    fieldsMB: mib(sum(ofNodes.map(({ tex }) => oneTexBytes(tex)))),
    textureMB: mib(live),
    textureBytes: live,
    textureMBPeak: mib(counts.peakTextureBytes),
    merge: { ...counts.merge, waiting: s.merges.size },
    seasonFallbacks: counts.seasonFallbacks,
    fieldStats: {
      ...counts.fields,
      avgMs: resamples ? Math.round((1000 * ms) / resamples) / 1000 : 0,
    },
    bytes: counts.bytes,
    requests: {
      heights: { ...counts.requests.heights },
      pictures: { ...counts.requests.pictures },
    },
    heightsOut: { ...counts.heightsOut },
    phaseMs: { passes, selections, pictureUsers, drawnHit, ...Object.fromEntries(phases) },
    hShare: { ...counts.hShare },
  };
}

export type MercStats = ReturnType<typeof stats>;

function forgetPictures(s: SceneState): void {
  for (const { controller } of s.pictures.reads.values()) controller.abort();
  s.pictures.reads.clear();
}

/**
 * After the browser has restored a lost graphics context. The scene's own rasters are uploaded again
 * from the copies it keeps; of pictures it keeps none, so they are read anew.
 */
export function resetGL(s: SceneState): void {
  if (s.disposed) return;
  forgetPictures(s);
  for (const node of s.nodes.values()) clearPicture(s, node);
  s.pictures.cache.clear();
  s.failedPics.clear();
  for (const texture of texturesOf(s)) texture.needsUpdate = true;
  if (s.seamAtlas) s.seamAtlas.texture.needsUpdate = true;
  for (const nodeKey of s.shapes.map.keys()) s.shapes.delete(nodeKey); // the buffers went with the context
  applyFeatures(s); // and the programs
  s.pictures.format = chooseFormat(s.options);
  s.changed();
}

export function dispose(s: SceneState): void {
  if (s.disposed) return;
  s.disposed = true;
  forgetPictures(s);
  for (const cancel of [
    s.cancelMeta,
    s.cancelReplan,
    s.cancelRetry,
    s.cancelSettle,
    s.cancelSurface,
    s.avalanche.cancelFade,
    s.avalanche.cancelWait,
  ]) {
    cancel?.();
  }
  if (s.options.cellSource) s.options.cellSource.avyTerInUse = null;
  s.fields.reveal?.cancel();
  s.fields.reveal = null;
  for (const merge of s.merges.values()) merge.cancel?.();
  s.merges.clear();
  for (const nodeKey of [...s.nodes.keys()]) removeNode(s, nodeKey);
  s.fades.clear();
  s.drawn = new Map();
  s.wantedHeights = new Map();
  s.wantedPics = new Map();
  s.preload.heights.clear();
  s.preload.pictures.clear();
  for (const cache of cachesOf(s)) cache.clear();
  for (const memo of [s.fields.areaPlans, s.fields.pointPlans, s.fields.memos, s.avalanche.memos]) {
    memo.clear();
  }
  // It knows tiles by their numbers alone, and another range's frame puts them elsewhere.
  clearSeamMemo();
  s.shapes.clear();
  s.seamAtlas?.texture.dispose();
  for (const mesh of [s.mesh, s.restMesh]) {
    mesh?.geometry.dispose();
    mesh?.material.dispose();
  }
  s.group.removeFromParent();
}
