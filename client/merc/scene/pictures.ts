// Which picture a node shows: its own, or its part of the nearest coarser one at hand.
//
// A picture's key is its tile's and a tail that names its sources: "" for the primary one, "|" and the id
// of a country's, and "|w" at the end with winter laid over it.
import { Vector4 } from 'three';
import { ancestorAt, key, subRect, tileBounds } from '../../geo/mercator.ts';
import type { UnitRect } from '../../geo/rectangles.ts';
import { FALLBACK, PRIMARY } from '../../ground/pictures/imagery.ts';
import { EMPTY_RGBA } from '../../ground/placeholders.ts';
import { isWinterPictureKey } from '../../shading/map-look.ts';
import type { MercNode } from '../node/node.ts';
import { compileWinterCoverage, winterCoversNode } from '../pictures/winter-coverage.ts';
import { animate } from './fades.ts';
import type { PictureEntry } from './picture-state.ts';
import type { SceneState } from './state.ts';

const WINTER_TAIL = '|w';
/** Behind the key of a picture that another source has lent: the tile's own is still asked for. */
export const MAKESHIFT = '|?';

export const summerTail = (tail: string) =>
  isWinterPictureKey(tail) ? tail.slice(0, -WINTER_TAIL.length) : tail;

export const baseProviderFor = (s: SceneState, z: number, x: number, y: number): string =>
  s.options.imagery?.baseFor(tileBounds(z, x, y)) ?? PRIMARY;

export const winterSource = (s: SceneState) =>
  (s.pictures.winter && s.options.imagery?.winterRow) || null;

export function pictureTail(s: SceneState, z: number, x: number, y: number): string {
  const base = baseProviderFor(s, z, x, y);
  const hasWinter = winterCoversNode(winterSource(s), s.pictures.winterCov, z, x, y);
  return (base === PRIMARY ? '' : `|${base}`) + (hasWinter ? WINTER_TAIL : '');
}

export const hasPictureFailed = (s: SceneState, pictureKey: string): boolean =>
  (s.failedPics.get(pictureKey) ?? 0) > s.now();

function livePicture(s: SceneState, pictureKey: string): PictureEntry | undefined {
  const { cache } = s.pictures;
  const entry = cache.get(pictureKey) ?? cache.get(pictureKey + MAKESHIFT);
  return entry?.dead ? undefined : entry;
}

/** The finest picture over a node with one of the tails, the first of them preferred. */
function nearestPicture(s: SceneState, node: MercNode, tails: readonly string[]) {
  for (const tileKey of node.picAncestors) {
    for (const tail of tails) {
      const entry = livePicture(s, tileKey + tail);
      if (entry) return entry;
    }
  }
  return undefined;
}

/** False when there is none; the node then keeps what it shows. */
export function applyBestPicture(
  s: SceneState,
  node: MercNode,
  { fade = true, mayStandIn = true } = {},
): boolean {
  const { z, x, y } = node;
  const wanted = pictureTail(s, z, x, y);
  node.picSearchTail = wanted;
  const needsWinter = isWinterPictureKey(wanted);
  const summer = summerTail(wanted);
  /** Where winter ends, the winter picture of a coarser tile still fits its neighbours. */
  const orWinter = (tail: string) =>
    s.pictures.winter && !isWinterPictureKey(tail) ? [tail, tail + WINTER_TAIL] : [tail];

  let entry = nearestPicture(s, node, orWinter(wanted));
  if (!entry && needsWinter && hasPictureFailed(s, node.key + wanted)) {
    entry = livePicture(s, node.key + summer);
  }
  // An empty node rather takes another source's picture, and then another season's.
  const isEmpty = node.picKey === null;
  const season = needsWinter ? WINTER_TAIL : '';
  if (!entry && isEmpty && wanted !== season) entry = nearestPicture(s, node, orWinter(season));
  const standIn =
    !entry && isEmpty && needsWinter && mayStandIn
      ? nearestPicture(s, node, summer ? [summer, ''] : [''])
      : undefined;
  const found = entry ?? standIn;
  if (!found) return false;
  setPicture(s, node, found, subRect(z, x, y, found.z), fade);
  node.picSeasonFallback = standIn !== undefined;
  if (standIn) s.counts.seasonFallbacks++;
  return true;
}

function clearPrevious(node: MercNode): void {
  const { orthoP, hasOrthoP } = node.mat.uniforms;
  orthoP.value = EMPTY_RGBA;
  hasOrthoP.value = 0;
  node.picTailP = '';
}

function setPicture(
  s: SceneState,
  node: MercNode,
  entry: PictureEntry,
  rect: UnitRect,
  fade: boolean,
): void {
  const { ortho, hasOrtho, orect, orthoP, hasOrthoP, orectP, omix, dbgTint } = node.mat.uniforms;
  const isSame = ortho.value === entry.tex && orect.value.equals(new Vector4(...rect));
  if (!isSame) {
    const hadOne = hasOrtho.value > 0;
    clearPrevious(node);
    if (fade && hadOne && s.fades.fadeMs > 0) {
      orthoP.value = ortho.value;
      hasOrthoP.value = 1;
      orectP.value.copy(orect.value);
      node.picTailP = node.picTail;
    }
    ortho.value = entry.tex;
    hasOrtho.value = 1;
    orect.value.set(...rect);
    animate(s, omix, 1, () => clearPrevious(node), fade ? 0 : 1);
    if (s.options.debugImg) dbgTint.value.copy(dbgColour(entry.prov, entry.z));
  }
  node.picKey = entry.key;
  node.picZ = entry.z;
  node.picTail = entry.tail;
}

/** Which source drew a picture, and how fine it is: from red at level 11 to violet at 18. */
function dbgColour(source: string | null, z: number): Vector4 {
  if (!source) return new Vector4(0, 0, 0, 0);
  if (source === FALLBACK) return new Vector4(0, 0, 0, 0.7);
  if (source === 'winter') return new Vector4(1, 1, 1, 0.35);
  const hue = Math.min(0.75, Math.max(0, ((z - 11) / 7) * 0.75));
  const channel = (shift: number) => {
    const k = (shift + 12 * hue) % 12;
    return 0.5 - 0.45 * Math.max(-1, Math.min(k - 3, 9 - k, 1));
  };
  return new Vector4(channel(0), channel(8), channel(4), 0.35);
}

export function clearPicture(s: SceneState, node: MercNode): void {
  const { ortho, hasOrtho, omix, dbgTint } = node.mat.uniforms;
  s.fades.stop(omix);
  clearPrevious(node);
  ortho.value = EMPTY_RGBA;
  hasOrtho.value = 0;
  omix.value = 1;
  dbgTint.value.set(0, 0, 0, 0);
  node.picKey = null;
  node.picZ = -1;
  node.picTail = '';
  node.picSearchTail = null;
  node.picSeasonFallback = false;
}

export function registerPictureUser(s: SceneState, node: MercNode): void {
  const { users } = s.pictures;
  for (const tileKey of node.picAncestors) {
    const nodes = users.get(tileKey);
    if (nodes) nodes.add(node);
    else users.set(tileKey, new Set([node]));
  }
}

export function unregisterPictureUser(s: SceneState, node: MercNode): void {
  const { users } = s.pictures;
  for (const tileKey of node.picAncestors) {
    const nodes = users.get(tileKey);
    if (nodes?.delete(node) && !nodes.size) users.delete(tileKey);
  }
}

/** A read has ended, with a picture or without: every node below its tile looks for a better one. */
export function pictureArrived(s: SceneState, tileKey: string): void {
  s.wakeMerge(tileKey);
  if (!s.imgOn) return;
  for (const node of s.pictures.users.get(tileKey) ?? []) {
    s.counts.passes.pictureUsers++;
    applyBestPicture(s, node);
  }
}

const showsPicture = ({ mat: { uniforms } }: MercNode, { tex }: PictureEntry) =>
  uniforms.ortho.value === tex || uniforms.orthoP.value === tex;

export function isPictureInUse(s: SceneState, entry: PictureEntry): boolean {
  for (const node of s.nodes.values()) if (showsPicture(node, entry)) return true;
  return false;
}

/** Takes a picture away from the cache and from all nodes. */
export function dropPicture(s: SceneState, entry: PictureEntry): void {
  s.pictures.cache.delete(entry.key);
  for (const node of s.nodes.values()) if (showsPicture(node, entry)) clearPicture(s, node);
  entry.dispose();
}

/** For nodes that lost theirs: a picture of the right season, or none for now. */
export function fillEmptyNodes(s: SceneState): void {
  if (!s.imgOn) return;
  for (const node of s.nodes.values()) {
    if (node.picKey === null) applyBestPicture(s, node, { fade: false, mayStandIn: false });
  }
}

/** Whether a picture may stay on a tile that wants another tail. */
const mayStay = (s: SceneState, shown: string, wanted: string) =>
  shown === wanted ||
  (s.pictures.winter && !isWinterPictureKey(wanted) && shown === wanted + WINTER_TAIL);

/** `refreshIndex` reads anew where winter pictures exist. */
export function setWinter(s: SceneState, on: boolean, refreshIndex = false): void {
  const { pictures } = s;
  if (refreshIndex) pictures.winterCov = compileWinterCoverage(s.options.imagery?.winterIndex);
  if (on === pictures.winter && !refreshIndex) return;
  pictures.winter = on;
  for (const node of s.nodes.values()) {
    const wanted = pictureTail(s, node.z, node.x, node.y);
    if (!mayStay(s, node.picTail, wanted)) clearPicture(s, node);
    else if (node.mat.uniforms.hasOrthoP.value > 0 && !mayStay(s, node.picTailP, wanted)) {
      s.fades.stop(node.mat.uniforms.omix);
      node.mat.uniforms.omix.value = 1;
      clearPrevious(node);
    }
  }
  for (const entry of [...pictures.cache.map.values()]) {
    const { z, x, y, tail } = entry;
    if (!mayStay(s, tail, pictureTail(s, z, x, y))) dropPicture(s, entry);
  }
  s.failedPics.clear();
  fillEmptyNodes(s);
  s.changed();
}

/** Failures of the sources before do not count for those of now. */
export function syncProviders(s: SceneState): void {
  s.pictures.provRev = s.options.imagery?.provRev ?? 0;
  s.failedPics.clear();
  s.changed();
}

/** Whether a node of a tile would find a picture, and how fine. */
export function finestPictureZ(s: SceneState, z: number, x: number, y: number): number {
  const tail = pictureTail(s, z, x, y);
  const tails = [tail, isWinterPictureKey(tail) ? summerTail(tail) : tail + WINTER_TAIL];
  const mayUse = s.pictures.winter ? tails : tails.slice(0, isWinterPictureKey(tail) ? 2 : 1);
  for (let level = z; level >= 0; level--) {
    const tileKey = key(...ancestorAt(z, x, y, level));
    const isThere = (each: string) => s.pictures.cache.peek(tileKey + each)?.dead === false;
    if (mayUse.some((each) => isThere(each) || isThere(each + MAKESHIFT))) return level;
  }
  return -1;
}
