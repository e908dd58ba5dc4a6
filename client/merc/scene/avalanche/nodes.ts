// The avalanche layer on nodes: what each wears, and what a new one starts on, so that nothing blinks
// when nodes split, give way to one, or come into view.
import type { Texture, Vector4 } from 'three';
import { ancestorAt, key, subRect } from '../../../geo/mercator.ts';
import type { UnitRect } from '../../../geo/rectangles.ts';
import type { AvyTerrainEntry } from '../../../ground/avy-layer.ts';
import { EMPTY_RGBA } from '../../../ground/placeholders.ts';
import { PATIENCE_OVER_MS } from '../../../shading/avy-far.ts';
import type { MercNode } from '../../node/node.ts';
import type { NodeTexEntry } from '../../node/node-textures.ts';
import type { SceneState } from '../state.ts';
import { type AvyMemoEntry, isLive, wantsAvalanche } from './state.ts';
import { ensureTerrain } from './terrain.ts';

/** Coarser nodes have no terrain of their own heights; idle work may have made some. */
export const OWN_TERRAIN_Z = 13;

const MEMOS = 64;
export const WHOLE: UnitRect = [0, 0, 1, 1];

/** The shader fades a node in within less; frames go on until the last has ended. */
const FADE_MS = 700;
const FADE_STEP_MS = 33;

type Dim = AvyMemoEntry['avyDim'];

/** A terrain raster, and where in it a node lies. */
interface TerrainPart {
  readonly tex: Texture;
  readonly dim: Dim;
  readonly rect: UnitRect;
}

interface OwnTerrain extends TerrainPart {
  /** Made while the page was idle: shown without a fade. */
  readonly isIdle: boolean;
}

const dimOf = ({ n, fn, fineY }: Pick<AvyTerrainEntry, 'n' | 'fn' | 'fineY'>): Dim => [
  n,
  fn,
  Math.max(0, fineY),
  0,
];

const fourOf = ({ x, y, z, w }: Vector4): Dim => [x, y, z, w];

export function takeOffAvalanche(node: MercNode): void {
  const u = node.mat.uniforms;
  if (u.avyTer.value === EMPTY_RGBA && u.avyReg.value === EMPTY_RGBA) return;
  u.hasAvy.value = 0;
  u.avyTer.value = EMPTY_RGBA;
  u.avyReg.value = EMPTY_RGBA;
  u.avyDim.value.set(1, 0, 0, 0);
  u.avyTerRect.value.set(...WHOLE);
  u.avyRegRect.value.set(...WHOLE);
  u.avyT0.value = 0;
  node.avyRegSig = '';
  node.avyTerSeed = false;
}

/** Asks for the node's terrain where somebody sees it; answers what there is by now. */
export function terrainOf(s: SceneState, node: MercNode): OwnTerrain | null {
  const { hSrc, hRect, mesh, z } = node;
  if (mesh.visible || hSrc.avyTer) void ensureTerrain(s, hSrc);
  if (hSrc.avyTer) {
    const { tex } = hSrc.avyTer;
    return { tex, dim: dimOf(hSrc.avyTer), rect: hRect, isIdle: hSrc._avyIdleLow ?? false };
  }
  const idle = z < OWN_TERRAIN_Z ? s.avalanche.idle.nodes.get(node.key) : undefined;
  if (!idle || idle.dead || idle.uploading) return null;
  return { tex: idle.tex, dim: [idle.n, 0, 0, 0], rect: WHOLE, isIdle: true };
}

/** `regions` is nothing while they are not ready. Answers whether the node looks different. */
export function wearAvalanche(
  s: SceneState,
  node: MercNode,
  terrain: OwnTerrain | null,
  regions: { readonly tex: Texture; readonly sig: string } | null,
): boolean {
  const u = node.mat.uniforms;
  const before = [u.avyTer.value, u.avyReg.value, u.hasAvy.value];
  if (regions) {
    u.avyReg.value = regions.tex;
    u.avyRegRect.value.set(...WHOLE);
    node.avyRegSig = regions.sig;
  }
  if (!isLive(u.avyReg.value)) seedRegions(s, node);
  if (terrain) {
    putTerrain(node, terrain);
    node.avyTerSeed = false;
  } else if (!isLive(u.avyTer.value)) seedTerrain(s, node);
  const isWhole = isLive(u.avyTer.value) && isLive(u.avyReg.value);
  if (isWhole && u.hasAvy.value === 0) {
    const isCalm = node.avyTerSeed || !node.mesh.visible || terrain?.isIdle;
    u.avyT0.value = isCalm ? 0 : s.now() / 1000;
    if (!isCalm) keepFading(s);
  }
  u.hasAvy.value = isWhole ? 1 : 0;
  return [u.avyTer.value, u.avyReg.value, u.hasAvy.value].some((value, i) => value !== before[i]);
}

function putTerrain({ mat: { uniforms } }: MercNode, { tex, dim, rect }: TerrainPart): void {
  uniforms.avyTer.value = tex;
  uniforms.avyDim.value.set(...dim);
  uniforms.avyTerRect.value.set(...rect);
}

const waitsForOwn = ({ z, mesh, mat }: MercNode) =>
  z >= OWN_TERRAIN_Z && mesh.visible && mat.uniforms.hasAvy.value === 0;

/**
 * Terrain of what has come into view may follow within a moment. But where other ground still waits for its own, the new
 * has waited as long: on a dead link, each move of the map would else bring some that passes for safe.
 */
export function awaitTerrain(s: SceneState): void {
  const { avalanche, drawn, options } = s;
  let since = s.now() / 1000;
  let hasNew = false;
  for (const node of drawn.values()) {
    const { hasAvy, avyT0 } = node.mat.uniforms;
    if (!waitsForOwn(node)) {
      if (hasAvy.value === 0) avyT0.value = 0;
    } else if (avyT0.value === 0) hasNew = true;
    else since = Math.min(since, avyT0.value);
  }
  if (!hasNew) return;
  for (const node of drawn.values()) if (waitsForOwn(node)) node.mat.uniforms.avyT0.value = since;
  avalanche.cancelWait?.();
  avalanche.cancelWait = options.clock.after(PATIENCE_OVER_MS, () => {
    avalanche.cancelWait = undefined;
    if ([...s.drawn.values()].some(waitsForOwn)) (options.poke ?? options.onChange)?.();
  });
}

/** Lets a new node start on what lies or lay there; a start never fades in. */
export function seedAvalanche(s: SceneState, node: MercNode): void {
  if (!wantsAvalanche(s)) return;
  const hasTerrain = seedTerrain(s, node);
  const hasRegions = seedRegions(s, node);
  node.mat.uniforms.hasAvy.value = hasTerrain && hasRegions ? 1 : 0;
}

function seedTerrain(s: SceneState, node: MercNode): boolean {
  const own = node.hSrc.avyTer;
  if (own && !own.dead) {
    putTerrain(node, { tex: own.tex, dim: dimOf(own), rect: node.hRect });
    node.avyTerSeed = true;
    return true;
  }
  return eachAncestor(node, (nodeKey, level) => {
    const worn = wornAt(s, node, nodeKey, level);
    const held = s.liveHeights(nodeKey)?.avyTer;
    let part = worn && { tex: worn.avyTer, dim: worn.avyDim, rect: worn.avyTerRect };
    if (held && !held.dead && (level === node.z || !part)) {
      part = { tex: held.tex, dim: dimOf(held), rect: WHOLE };
    }
    if (!part) return false;
    putTerrain(node, { ...part, rect: partOf(node, level, part.rect) });
    node.avyTerSeed = true;
    return true;
  });
}

function seedRegions(s: SceneState, node: MercNode): boolean {
  return eachAncestor(node, (nodeKey, level) => {
    const worn = wornAt(s, node, nodeKey, level);
    if (!worn) return false;
    node.mat.uniforms.avyReg.value = worn.avyReg;
    node.mat.uniforms.avyRegRect.value.set(...partOf(node, level, worn.avyRegRect));
    return true;
  });
}

/** From the node itself up, until one answers true. */
function eachAncestor(
  { z, x, y }: MercNode,
  find: (nodeKey: string, level: number) => boolean,
): boolean {
  for (let level = z; level >= 0; level--) {
    if (find(key(...ancestorAt(z, x, y, level)), level)) return true;
  }
  return false;
}

/** What a node there wears, or wore when it left. */
function wornAt(
  s: SceneState,
  node: MercNode,
  nodeKey: string,
  level: number,
): AvyMemoEntry | undefined {
  const drawn = level < node.z ? s.nodes.get(nodeKey) : undefined;
  const worn = drawn && memoOf(drawn);
  if (worn) return worn;
  const memo = s.avalanche.memos.get(nodeKey);
  return memo && isLive(memo.avyTer) && isLive(memo.avyReg) ? memo : undefined;
}

function partOf({ z, x, y }: MercNode, level: number, [left, top, w, h]: UnitRect): UnitRect {
  const [subLeft, subTop, subW, subH] = subRect(z, x, y, level);
  return [left + subLeft * w, top + subTop * h, subW * w, subH * h];
}

/** Nothing unless the node draws the layer. */
export function memoOf({ mat: { uniforms: u } }: MercNode): AvyMemoEntry | undefined {
  if (u.hasAvy.value === 0 || !isLive(u.avyTer.value) || !isLive(u.avyReg.value)) return undefined;
  return {
    avyTer: u.avyTer.value,
    avyDim: fourOf(u.avyDim.value),
    avyTerRect: fourOf(u.avyTerRect.value),
    avyReg: u.avyReg.value,
    avyRegRect: fourOf(u.avyRegRect.value),
  };
}

export function rememberAvalanche(s: SceneState, node: MercNode): void {
  const memo = memoOf(node);
  if (memo) keepAvyMemo(s, node.key, memo);
}

export function keepAvyMemo(s: SceneState, nodeKey: string, memo: AvyMemoEntry): void {
  const { memos, regions } = s.avalanche;
  memos.delete(nodeKey);
  memos.set(nodeKey, memo);
  const most = Math.min(MEMOS, Math.floor(regions.max / 4));
  for (const oldest of memos.keys()) {
    if (memos.size <= most) return;
    memos.delete(oldest);
  }
}

export function isTerrainInUse(s: SceneState, { tex }: { readonly tex: Texture }): boolean {
  for (const { mat, hSrc } of s.nodes.values()) {
    if (mat.uniforms.avyTer.value === tex || hSrc.avyTer?.tex === tex) return true;
  }
  for (const { avyTer } of s.avalanche.memos.values()) if (avyTer === tex) return true;
  return false;
}

export function isRegionInUse(s: SceneState, { tex }: NodeTexEntry): boolean {
  for (const { mat } of s.nodes.values()) if (mat.uniforms.avyReg.value === tex) return true;
  for (const { avyReg } of s.avalanche.memos.values()) if (avyReg === tex) return true;
  return false;
}

/** The ramp runs in the shader: it only needs frames. */
function keepFading(s: SceneState): void {
  const { avalanche, options } = s;
  avalanche.fadeUntilMs = s.now() + FADE_MS;
  const step = () => {
    avalanche.cancelFade = undefined;
    if (s.disposed) return;
    (options.poke ?? options.onChange)?.();
    if (s.now() < avalanche.fadeUntilMs) {
      avalanche.cancelFade = options.clock.after(FADE_STEP_MS, step);
    }
  };
  avalanche.cancelFade ??= options.clock.after(0, step);
}
