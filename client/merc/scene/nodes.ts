// Nodes: uniforms of their own over shared grids, and what moves on them.
import { Box3 } from 'three';
import { ancestorAt, key, nid, SEG, sourceResM, subRect, type Tile } from '../../geo/mercator.ts';
import type { UnitRect } from '../../geo/rectangles.ts';
import { EMPTY_RG16UI } from '../../ground/placeholders.ts';
import { syncFeatures } from '../../ground/shader/features.ts';
import { slopeSpan } from '../../shading/slope.ts';
import type { HeightsEntry } from '../heights/heights-entry.ts';
import type { MercNode } from '../node/node.ts';
import { rememberAvalanche, seedAvalanche } from './avalanche/nodes.ts';
import { trimCaches } from './budgets.ts';
import { animate } from './fades.ts';
import { rememberFields, seedFields } from './fields.ts';
import { applyFeatures, hasRestProgram, makeNodeMaterial } from './ground-mesh.ts';
import { parentSource, sourceFor, spacingOf } from './heights.ts';
import { applyBestPicture, registerPictureUser, unregisterPictureUser } from './pictures.ts';
import type { SceneState } from './state.ts';

const SURFACE_MS = 100;
const DEFAULT_REACH_M = 15;
const MEMO_MAX = 40_000;

/** Centimetre levels are listed by tiles of this one. */
const FINE2_Z = 16;
const FINE2_FROM_Z = 13;

/** Recompiles the nodes' programs for another layer or features; answers whether it did. */
function recompile(s: SceneState): boolean {
  const { AVY } = s.features;
  if (!syncFeatures(s.features, s.shared) && hasRestProgram(s)) return false;
  if (AVY !== s.features.AVY) for (const node of s.nodes.values()) node._needsFieldSync = true;
  applyFeatures(s);
  return true;
}

/** The finest survey of the place, whatever level is drawn there; static for a release. */
function placeDataResM(s: SceneState, z: number, x: number, y: number, meshM: number): number {
  if (!s.cov) return Number.NaN;
  const id = nid(z, x, y);
  const known = s.dataRes.get(id);
  if (known !== undefined) return known;
  let level = s.cov.heightsLimit(z, x, y);
  if (s.cov.fine2.size && z >= FINE2_FROM_Z && z < FINE2_Z) {
    const parts = 2 ** (FINE2_Z - z);
    for (let i = 0; i < parts * parts; i++) {
      const [fx, fy] = [x * parts + (i % parts), y * parts + Math.floor(i / parts)];
      level = Math.max(level, s.cov.heightsLimit(FINE2_Z, fx, fy));
    }
  }
  const resM = level >= 0 ? sourceResM(level, meshM / 2 ** (level - z)) : Number.NaN;
  if (s.dataRes.size > MEMO_MAX) s.dataRes.clear();
  s.dataRes.set(id, resM);
  return resM;
}

function setSlopeReach(s: SceneState, node: MercNode): void {
  const meshM = Math.max(node.rect[2], node.rect[3]) / SEG;
  const dataM = placeDataResM(s, node.z, node.x, node.y, meshM);
  const { reach, skiReach } = slopeSpan(dataM, meshM, Math.max(...node.srcTexelM));
  node.slopeReachM = Number.isFinite(reach) ? reach : DEFAULT_REACH_M;
  node.slopeSkiReachM = skiReach;
  const { slopeReach, slopeSkiReach } = node.mat.uniforms;
  slopeReach.value = node.slopeReachM;
  slopeSkiReach.value = node.slopeSkiReachM;
}

export interface MorphSource {
  readonly entry: HeightsEntry;
  readonly pRect: UnitRect;
}

export function setMorphSource(node: MercNode, { entry, pRect }: MorphSource): void {
  const { uniforms } = node.mat;
  node.pSrc = entry;
  node.pRect = pRect;
  node.movedAt = Infinity;
  uniforms.hmapP.value = entry.tex;
  uniforms.hPadP.value = entry.pad;
  uniforms.hScaleP.value = entry.scale;
  uniforms.hOffP.value = entry.offset;
  uniforms.pRect.value.set(...pRect);
}

/** Lets the cache have the tile back. */
export function clearMorphSource(node: MercNode): void {
  node.pSrc = null;
  node.pRect = null;
  node.movedAt = Infinity;
  node.mat.uniforms.hmapP.value = EMPTY_RG16UI;
}

/** Points a node at a tile of heights. */
export function bindHeights(
  s: SceneState,
  node: MercNode,
  entry: HeightsEntry,
  level: number,
): void {
  const { uniforms } = node.mat;
  const hRect = subRect(node.z, node.x, node.y, level);
  node.hSrc = entry;
  node.srcZ = level;
  node.hRect = hRect;
  node.srcTexelM = spacingOf(node, hRect);
  node.movedAt = Infinity;
  uniforms.hmap.value = entry.tex;
  uniforms.hPad.value = entry.pad;
  uniforms.hScale.value = entry.scale;
  uniforms.hOff.value = entry.offset;
  uniforms.hRect.value.set(...hRect);
  uniforms.texelM.value.set(...node.srcTexelM);
  setSlopeReach(s, node);
  if (uniforms.morph.value < 1) {
    const parent = parentSource(s, node.z, node.x, node.y, level);
    setMorphSource(node, parent ?? { entry, pRect: hRect });
  }
  node._needsFieldSync = true;
  s.surfRev++;
}

/** Morphs a node from another surface to its own. */
export function morphFrom(s: SceneState, node: MercNode, source: MorphSource): void {
  setMorphSource(node, source);
  animate(s, node.mat.uniforms.morph, 1, () => clearMorphSource(node), 0);
}

/** The planned tile, else the nearest coarser one at hand, else a finer one. */
function drawSource(s: SceneState, nodeKey: string, z: number, x: number, y: number): Tile | null {
  const planned = sourceFor(s, nodeKey, z, x, y);
  if (!planned || !s.cov) return null;
  const levels = [planned[0]];
  for (let level = planned[0] - 1; level >= s.rootZ; level--) levels.push(level);
  for (let level = z; level > planned[0]; level--) levels.push(level);
  for (const level of levels) {
    const tile = ancestorAt(z, x, y, level);
    if (s.cov.hasHeights(...tile) && s.liveHeights(key(...tile))) return tile;
  }
  return null;
}

/** Null when no heights for it are at hand. `parentZ` is the level that the ground was drawn from before. */
export function createNode(
  s: SceneState,
  { z, x, y, key: nodeKey }: { z: number; x: number; y: number; key: string },
  exag: number,
  replacesParent: boolean,
  parentZ = -1,
): MercNode | null {
  const source = drawSource(s, nodeKey, z, x, y);
  const entry = source && s.heightsCache.get(key(...source));
  if (!source || !entry) return null;
  const { rect, poly } = s.metricsOf(z, x, y);
  const mat = makeNodeMaterial();
  const { uniforms } = mat;
  s.morphs.add(uniforms.morph);
  uniforms.rect.value.set(...rect);
  uniforms.zEnds.value.set(poly.z0, poly.z1);
  uniforms.zPoly.value.set(poly.c0, poly.c1, poly.c2);
  const hRect = subRect(z, x, y, source[0]);
  const node: MercNode = {
    z,
    x,
    y,
    key: nodeKey,
    rect,
    poly,
    boxObj: s.boxFor(z, x, y, exag, new Box3()),
    mat,
    mesh: { visible: true, mayBeOffM: 0, awayM: 0 },
    hSrc: entry,
    srcZ: source[0],
    hRect,
    srcTexelM: [1, 1],
    pSrc: null,
    pRect: null,
    surfaceRows: null,
    slopeReachM: DEFAULT_REACH_M,
    slopeSkiReachM: 0,
    leaving: false,
    mergeTarget: null,
    movedAt: Infinity,
    leaveDone: false,
    edgeFlags: 0,
    seamHeights: null,
    seamFrom: [null, null, null, null],
    seamMin: Infinity,
    seamMax: -Infinity,
    picKey: null,
    picZ: -1,
    picTail: '',
    picTailP: '',
    picSearchTail: null,
    picSeasonFallback: false,
    picAncestors: Array.from({ length: z + 1 }, (_, up) => key(...ancestorAt(z, x, y, z - up))),
    fieldSigA: '',
    fieldSigB: '',
    lcSig: '',
    avyRegSig: '',
    fieldInit: false,
    fieldSeed: false,
    avyTerSeed: false,
    fieldEpoch: null,
    _needsFieldSync: true,
  };
  bindHeights(s, node, entry, source[0]);
  if (source[0] === z) s.counts.hShare.ownCreated++;
  else s.counts.hShare.sharedCreated++;
  s.options.onMaterial?.(uniforms, rect);
  s.nodes.set(nodeKey, node);
  seedFields(s, node);
  seedAvalanche(s, node);
  registerPictureUser(s, node);
  if (s.imgOn) applyBestPicture(s, node, { fade: false });
  const isFiner = parentZ < 0 || parentZ < source[0];
  const parent =
    replacesParent && isFiner && s.fades.fadeMs > 0 && parentSource(s, z, x, y, source[0]);
  if (parent) morphFrom(s, node, parent);
  return node;
}

export function removeNode(s: SceneState, nodeKey: string): void {
  const node = s.nodes.get(nodeKey);
  if (!node) return;
  s.nodes.delete(nodeKey);
  rememberFields(s, node);
  rememberAvalanche(s, node);
  unregisterPictureUser(s, node);
  s.fields.reveal?.waiting.delete(node);
  s.surfRev++;
  const { morph, omix, fmix, ovTile } = node.mat.uniforms;
  for (const uniform of [morph, omix, fmix, ovTile]) s.fades.stop(uniform);
}

/** Once a loop step; true when the frame must be drawn. */
export function tick(s: SceneState, nowMs: number): boolean {
  const isRecompiled = recompile(s);
  if (!s.fades.size) return isRecompiled;
  let moved = false;
  let arrived = false;
  let ended = false;
  s.fades.step(nowMs, (uniform, isOver) => {
    const isMorph = s.morphs.has(uniform);
    moved ||= isMorph;
    ended ||= isOver;
    arrived ||= isMorph && isOver;
  });
  if (ended) trimCaches(s); // what it faded from is free to go
  if (moved) surfaceMoved(s);
  if (arrived) s.options.onSurface?.();
  return true;
}

/** Tells whatever lies on the ground to look at it anew: at most ten times a second, the last one always. */
export function surfaceMoved(s: SceneState): void {
  const sinceMs = s.now() - s.surfaceMovedMs;
  const move = () => {
    s.cancelSurface = undefined;
    s.surfaceMovedMs = s.now();
    s.surfaceRevision++;
    // Most changes are of a few nodes, and whoever has thousands of places on the ground need not look at all again.
    for (const node of s.drawn.values()) {
      if (node.movedAt === Infinity || node.pSrc) node.movedAt = s.surfaceRevision;
    }
  };
  if (sinceMs >= SURFACE_MS) {
    s.cancelSurface?.();
    move();
    return;
  }
  s.cancelSurface ??= s.options.clock.after(SURFACE_MS - sinceMs, () => {
    if (s.disposed) return;
    move();
    s.options.onSurface?.();
    s.options.onChange?.();
  });
}
