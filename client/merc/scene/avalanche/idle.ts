// Avalanche work on offer while the page rests: regions of cells, terrain of fine nodes, and for coarse
// ones a raster joined from the terrain of their level 13 tiles.
import type { Vector3Like } from 'three';
import { key, SAMPLES, SEG } from '../../../geo/mercator.ts';
import type { WorldRect } from '../../../geo/rectangles.ts';
import { rg8NearestTexture } from '../../../ground/data-textures.ts';
import { rectOverlaps } from '../../../ground/readouts/line-of-sight.ts';
import { distanceTo } from '../../cut/screen-size.ts';
import { heightsToDecimetresU16 } from '../../heights/decimetres.ts';
import { baseSpacing, buildBlock, DIRS, rowScale } from '../../heights/height-margins.ts';
import { loadHeights } from '../../heights/load-heights.ts';
import type { MercNode } from '../../node/node.ts';
import { makeNodeTexture } from '../../node/node-textures.ts';
import type { SceneState } from '../state.ts';
import { OWN_TERRAIN_Z, takeOffAvalanche } from './nodes.ts';
import { wantsAvalanche } from './state.ts';
import { avyTierForTexelM, ensureTerrain, IDLE } from './terrain.ts';

const REGION_BYTES = 181 * 181 * 4;
const FINE_BYTES = 40_000;
const Z13_BYTES = SAMPLES * SAMPLES * 2;
const MOST_TEXELS = 257;
const MARGIN = 2;

type Alive = () => boolean;
/** Metres from the view to a square's middle. */
type Away = (rect: WorldRect) => number;

/** A job that the page may do while it rests. */
export interface IdleCandidate {
  /** Equal keys are the same work. */
  readonly key: string;
  readonly inView?: boolean;
  /** Metres from the view. */
  readonly dist?: number;
  readonly estBytes?: number;
  /** False when the job gave up; anything else is done. */
  run(alive: Alive): unknown;
}

export interface IdleView {
  readonly camPos?: Vector3Like | null;
  readonly target?: Vector3Like | null;
  /** Coarser nodes are left to the far picture. */
  readonly minZ?: number;
  /** Cells that may hold their regions. */
  readonly regCap?: number;
}

/** In no order. */
export function collectAvyIdleCandidates(
  s: SceneState,
  { camPos, target, minZ = 11, regCap = 320 }: IdleView = {},
): IdleCandidate[] {
  const avy = s.options.cellSource?.avy;
  if (s.disposed || !s.cov || !wantsAvalanche(s) || !avy?.ids) return [];
  const centre = target ?? camPos ?? { x: 0, y: 0, z: 0 };
  const away: Away = ([x, z, width, depth]) =>
    Math.hypot(x + width / 2 - centre.x, z + depth / 2 - centre.z);
  const nodes = [...s.nodes.values()].filter(({ leaving, z }) => !leaving && z >= minZ);
  const offered = new Map<string, IdleCandidate>();
  const offer = (candidate: IdleCandidate) => {
    if (!offered.has(candidate.key)) offered.set(candidate.key, candidate);
  };

  for (const candidate of cellWork(s, nodes, away, regCap)) offer(candidate);
  const coarse: CoarseNode[] = [];
  for (const node of nodes) {
    const inView = node.mesh.visible;
    const dist = camPos ? distanceTo(node.boxObj, camPos) : away(node.rect);
    if (node.z >= OWN_TERRAIN_Z) {
      const { hSrc } = node;
      const isNew = !hSrc.dead && !hSrc.avyTer && !hSrc.avyTerKey && !hSrc.avyTerDone;
      if (!isNew || !avyTierForTexelM(Math.max(...hSrc.texelM))) continue;
      const run = (alive: Alive) => ensureTerrain(s, hSrc, { low: true, alive });
      offer({ key: `ter:${hSrc.key}`, inView, dist, estBytes: FINE_BYTES, run });
    } else coarse.push({ node, inView, dist });
  }
  for (const candidate of coarseWork(s, coarse, away)) offer(candidate);
  return [...offered.values()];
}

function cellWork(
  s: SceneState,
  nodes: readonly MercNode[],
  away: Away,
  regCap: number,
): IdleCandidate[] {
  const cells = [...(s.options.cellSource?.tiles.values() ?? [])];
  const held = cells.filter(({ avyReg, _avyRegP }) => avyReg || _avyRegP).length;
  if (held >= regCap) return [];
  const fills = s.options.cellSource?.terrain.index?.farfill;
  return cells.flatMap((cell) => {
    const { avyReg, _avyRegP, disposed, rect } = cell;
    if (avyReg || _avyRegP || disposed || fills?.[cell.cell]) return [];
    const inView = nodes.some(
      ({ mesh, rect: square }) => mesh.visible && rectOverlaps(rect, square),
    );
    const run = (alive: Alive) => cell.setAvalanche(true, { low: true, quiet: !inView, alive });
    return [{ key: `reg:${cell.cell}`, inView, dist: away(rect), estBytes: REGION_BYTES, run }];
  });
}

interface CoarseNode {
  readonly node: MercNode;
  readonly inView: boolean;
  readonly dist: number;
}

/**
 * The nearest nodes, as many as the caches hold with all that they are made from: work that drives out what
 * was done before it would never end.
 */
function coarseWork(s: SceneState, nodes: readonly CoarseNode[], away: Away): IdleCandidate[] {
  const { idle } = s.avalanche;
  const work: IdleCandidate[] = [];
  const needed = new Set<string>();
  const nearest = nodes
    .filter(({ node }) => !idle.failed.has(node.key))
    .sort((a, b) => Number(b.inView) - Number(a.inView) || a.dist - b.dist)
    .slice(0, idle.nodes.max);
  makeRoom(s, new Set(nearest.map(({ node }) => node.key)));
  for (const place of nearest) {
    const { key: nodeKey, z, x, y } = place.node;
    const made = idle.nodes.peek(nodeKey);
    if (made && !made.dead) continue;
    const tiles = z13TilesOf(z, x, y).filter(([tx, ty]) => hasZ13(s, tx, ty));
    if (!tiles.length) idle.failed.add(nodeKey);
    for (const [tx, ty] of tiles) needed.add(key(OWN_TERRAIN_Z, tx, ty));
    if (needed.size > idle.z13.max) break;
    if (tiles.length) work.push(...nodeWork(s, place, tiles, away));
  }
  return work;
}

/** Full caches give up what lies farther off than the nodes that may still get their terrain. */
function makeRoom(s: SceneState, nearest: ReadonlySet<string>): void {
  const { nodes } = s.avalanche.idle;
  for (const [nodeKey, entry] of nodes.map) {
    if (nodes.size < nodes.max) return;
    const wearers = [...s.nodes.values()].filter(
      ({ mat }) => mat.uniforms.avyTer.value === entry.tex,
    );
    const isSeen = wearers.some(({ mesh }) => mesh.visible);
    if (nearest.has(nodeKey) || entry.uploading || isSeen) continue;
    for (const node of wearers) {
      takeOffAvalanche(node);
      node._needsFieldSync = true;
    }
    nodes.delete(nodeKey);
    entry.dispose();
  }
}

/** First all of a node's level 13 tiles, then their join. */
function nodeWork(
  s: SceneState,
  { node: { key: nodeKey, z, x, y }, inView, dist }: CoarseNode,
  tiles: readonly (readonly [x: number, y: number])[],
  away: Away,
): IdleCandidate[] {
  // Looking one up renews it: what is still needed is not the next to go.
  const unread = tiles.filter(([tx, ty]) => !s.avalanche.idle.z13.get(key(OWN_TERRAIN_Z, tx, ty)));
  if (unread.length) {
    return unread.map(([tx, ty]) => ({
      key: `z13:${key(OWN_TERRAIN_Z, tx, ty)}`,
      inView,
      dist: away(s.metricsOf(OWN_TERRAIN_Z, tx, ty).rect),
      estBytes: Z13_BYTES,
      run: (alive: Alive) => computeZ13(s, tx, ty, alive),
    }));
  }
  const side = sideOf(z);
  const run = (alive: Alive) => assembleNode(s, nodeKey, z, x, y, alive);
  return [{ key: `idle:${nodeKey}`, inView, dist, estBytes: side * side * 2, run }];
}

function z13TilesOf(z: number, x: number, y: number): [x: number, y: number][] {
  const m = 2 ** (OWN_TERRAIN_Z - z);
  return Array.from({ length: m * m }, (_, i) => [x * m + (i % m), y * m + Math.floor(i / m)]);
}

const sideOf = (z: number) => Math.min(MOST_TEXELS, SEG * 2 ** (OWN_TERRAIN_Z - z) + 1);

const hasZ13 = (s: SceneState, x: number, y: number) =>
  !s.avalanche.idle.missing.has(key(OWN_TERRAIN_Z, x, y)) &&
  s.cov?.hasHeights(OWN_TERRAIN_Z, x, y) === true;

/** Bytes that idle work holds. */
export function avyIdleBytes({ avalanche: { idle } }: SceneState): number {
  let bytes = 0;
  for (const { data } of idle.z13.map.values()) bytes += data.length;
  for (const node of idle.nodes.map.values()) bytes += node.bytes;
  return bytes;
}

/** Heights that are at hand: nothing is read for them. */
function heldDecimetres(s: SceneState, x: number, y: number): Uint16Array | null {
  const tileKey = key(OWN_TERRAIN_Z, x, y);
  const raw = s.avalanche.idle.raw.get(tileKey);
  if (raw) return raw.data;
  const entry = s.liveHeights(tileKey);
  if (!entry) return null;
  entry._u16 ??= heightsToDecimetresU16(entry.h);
  return entry._u16;
}

/** Null when they gave way to others, nothing where the release has none. */
async function readDecimetres(
  s: SceneState,
  x: number,
  y: number,
  alive: Alive,
): Promise<Uint16Array | null | undefined> {
  const tileKey = key(OWN_TERRAIN_Z, x, y);
  if (s.heightsPending.has(tileKey)) return null;
  const box = s.boxFor(OWN_TERRAIN_Z, x, y, 1);
  const tag = {
    kind: 'merc-h',
    merc: true,
    z: OWN_TERRAIN_Z,
    x,
    y,
    px: 0,
    dist: 0,
    inView: false,
    hole: false,
    spec: true,
    avyIdle: true,
    box: { min: box.min.toArray(), max: box.max.toArray() },
  };
  const request = { read: s.options.readRaster, codec: s.heightCodec, alive, tag, silent: true };
  try {
    const heights = await loadHeights(s.heightRoot, OWN_TERRAIN_Z, x, y, request);
    return heights ? heightsToDecimetresU16(heights.h) : undefined;
  } catch (error) {
    const { status, stale, aborted } = error as Partial<
      Record<'status' | 'stale' | 'aborted', unknown>
    >;
    if (stale || aborted) return null;
    // A failed read has a status, and rests for longer than one that only gave way.
    if (typeof status === 'number') throw error;
    // What has none is a file that the decoder refused, and would again.
    return undefined;
  }
}

async function computeZ13(s: SceneState, x: number, y: number, alive: Alive): Promise<boolean> {
  const { idle } = s.avalanche;
  const avy = s.options.cellSource?.avy;
  const tileKey = key(OWN_TERRAIN_Z, x, y);
  if (!avy || !alive()) return false;
  if (idle.z13.has(tileKey) || !hasZ13(s, x, y)) return true;
  let heights = heldDecimetres(s, x, y);
  if (!heights) {
    const read = await readDecimetres(s, x, y, alive);
    if (!alive() || read === null) return false;
    if (!read) {
      idle.missing.add(tileKey);
      return true;
    }
    idle.raw.set(tileKey, { data: read, dispose() {} });
    heights = read;
  }
  const { rect } = s.metricsOf(OWN_TERRAIN_Z, x, y);
  const { lat0 } = s.frame;
  const { dx, dz } = baseSpacing(rect, SEG, OWN_TERRAIN_Z, y, lat0);
  const rows = rowScale(OWN_TERRAIN_Z, y, SEG, MARGIN, lat0);
  const block = withMargin(s, heights, x, y);
  const made = await avy.terrainRaw(block, SEG, dx, dz, 'coarse', MARGIN, rows, {
    alive,
    low: true,
  });
  if (!made || s.disposed) return false;
  idle.z13.set(tileKey, { data: made.ter, dispose() {} });
  return true;
}

/** Neighbours that are not at hand leave their side without data. */
function withMargin(
  s: SceneState,
  heights: Uint16Array,
  x: number,
  y: number,
): Uint16Array<ArrayBuffer> {
  const around = DIRS.map(([east, south]) => {
    const h = heldDecimetres(s, x + east, y + south);
    return { entry: h && { N: SEG, h }, k: 0 };
  });
  return Uint16Array.from(buildBlock(heights, SEG, MARGIN, around, OWN_TERRAIN_Z, x, y));
}

async function assembleNode(
  s: SceneState,
  nodeKey: string,
  z: number,
  x: number,
  y: number,
  alive: Alive,
): Promise<boolean> {
  const { idle } = s.avalanche;
  const avy = s.options.cellSource?.avy;
  const tiles = z13TilesOf(z, x, y).map(
    ([tx, ty]) => idle.z13.get(key(OWN_TERRAIN_Z, tx, ty))?.data ?? null,
  );
  if (!avy || !alive() || !tiles.some(Boolean)) return false;
  const n = sideOf(z);
  const m = 2 ** (OWN_TERRAIN_Z - z);
  const made = await avy.assembleTerrain(tiles, m, n, { alive, low: true });
  if (!made?.any || !alive() || s.disposed) return false;
  const entry = {
    ...makeNodeTexture(nodeKey, rg8NearestTexture(made.ter, n, n)),
    n,
    bytes: made.ter.length,
    uploading: true,
  };
  const isWanted = () => !s.disposed && !entry.dead && alive();
  idle.nodes.set(nodeKey, entry);
  const isUploaded = await (s.options.upload?.(entry.tex, isWanted, { prio: IDLE }) ?? true);
  entry.uploading = false;
  if (!isUploaded || !isWanted()) {
    if (idle.nodes.peek(nodeKey) === entry) idle.nodes.delete(nodeKey);
    if (!entry.dead) entry.dispose();
    return false;
  }
  const node = s.nodes.get(nodeKey);
  if (node) {
    node._needsFieldSync = true;
    if (node.mesh.visible) s.changed();
  }
  return true;
}

/** The layer went off: all nodes take it off at once, since what was made for it goes. */
export function forgetAvalanche({ nodes, avalanche }: SceneState): void {
  const { memos, regions, seeds, idle } = avalanche;
  for (const node of nodes.values()) takeOffAvalanche(node);
  memos.clear();
  regions.clear();
  seeds.clear();
  idle.nodes.clear();
  idle.z13.clear();
  idle.raw.clear();
}
