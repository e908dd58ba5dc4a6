// Which tile of heights a node reads, reading it, and handing it to the node.
import { statusError } from '../../core/net/fetches.ts';
import { ancestorAt, key, nid, subRect, type Tile } from '../../geo/mercator.ts';
import type { UnitRect } from '../../geo/rectangles.ts';
import { LAYER_AVALANCHE } from '../../ground/shader/layer-codes.ts';
import type { WantedCut } from '../cut/cut.ts';
import { joinTiles, type TileTexture, tileTexture } from '../heights/beyond-edges.ts';
import { DIRS } from '../heights/height-margins.ts';
import type { DecodedHeights, HeightsEntry } from '../heights/heights-entry.ts';
import { balanceHeightsLevels, heightsLevelsUp } from '../heights/heights-levels.ts';
import { loadHeights } from '../heights/load-heights.ts';
import type { MercNode } from '../node/node.ts';
import { remember } from '../remember.ts';
import { forgetTile, neighbourArrived } from './avalanche/terrain.ts';
import { countAt } from './counts.ts';
import { armRetry, noteLatency, restMs } from './request-cap.ts';
import type { SceneState } from './state.ts';

const MEMO_MAX = 40_000;

/** A level without a file is left out of plans for this many waits, unless nothing else covers its ground. */
const GONE_WAITS = 6;

/** The avalanche layer computes slopes: it reads the finest heights everywhere. */
export const heightsBudget = (s: SceneState): number =>
  s.features.AVY || s.shared.layerMode.value === LAYER_AVALANCHE ? 0 : s.hBudget;

function isGone(s: SceneState, tileKey: string): boolean {
  const untilMs = s.missing404.get(tileKey);
  return untilMs !== undefined && untilMs > s.now();
}

/** The tile that a node reads when it reads a level. */
export function sourceAt(
  s: SceneState,
  z: number,
  x: number,
  y: number,
  level: number,
): Tile | null {
  const cap = capOf(s, z, x, y);
  if (cap < 0) return null;
  for (let up = Math.max(0, level); up < cap; up++) {
    const tile = ancestorAt(z, x, y, up);
    if (s.cov?.hasHeights(...tile)) return tile;
  }
  return ancestorAt(z, x, y, cap);
}

/** The one of this pass's plan; nodes that are no leaves read their own. */
export function sourceFor(s: SceneState, nodeKey: string, z: number, x: number, y: number) {
  return sourceAt(s, z, x, y, s.heightLevels.get(nodeKey) ?? z);
}

export function isMissingDevTile(s: SceneState, z: number, x: number, y: number): boolean {
  const own = s.cov?.heightsSource(z, x, y);
  return own?.[0] === z && isGone(s, key(z, x, y));
}

/** The finest level with heights for a node; -1 for none. */
function capOf(s: SceneState, z: number, x: number, y: number): number {
  if (!s.cov) return -1;
  const id = nid(z, x, y);
  let cap = s.capMemo.get(id);
  if (cap === undefined) {
    cap = s.cov.heightsSource(z, x, y)?.[0] ?? -1;
    if (s.capMemo.size > MEMO_MAX) s.capMemo.clear();
    s.capMemo.set(id, cap);
  }
  return cap;
}

/** Past levels that the release lacks, to the next finer one. */
function skipGone(
  s: SceneState,
  z: number,
  x: number,
  y: number,
  level: number,
  cap: number,
): number {
  while (s.missing404.size) {
    const source = sourceAt(s, z, x, y, level);
    if (!source || source[0] >= cap || !isGone(s, key(...source))) return level;
    level = source[0] + 1;
  }
  return level;
}

/** Plans the level of each leaf, unless nothing has changed that it follows from. */
export function planHeights(s: SceneState, wanted: WantedCut): void {
  const budget = heightsBudget(s);
  const last = s.heightPlan;
  if (last.wanted === wanted && last.budget === budget && last.goneRev === s.goneRev) return;
  const items = wanted.leaves.flatMap((leaf) => {
    const { z, x, y, px } = leaf;
    const cap = capOf(s, z, x, y);
    if (cap < 0) return [];
    const samplePx = 2 * px * 2 ** (z - cap);
    let S = Math.max(s.rootZ, cap - heightsLevelsUp(samplePx, budget, cap - s.rootZ));
    const node = s.nodes.get(leaf.key);
    // Drawn heights only ever get finer.
    if (node && !node.hSrc.dead) S = Math.max(S, Math.min(node.srcZ, cap));
    S = skipGone(s, z, x, y, S, cap);
    return [{ z, x, y, key: leaf.key, cap, S }];
  });
  // A plan that meets an absent tile only after balancing has to be made anew, though it reads the same.
  const isSame =
    last.goneRev === s.goneRev &&
    items.length === last.asked.size &&
    items.every((item) => last.asked.get(item.key) === item.S);
  const asked = isSame ? last.asked : new Map(items.map((item) => [item.key, item.S]));
  s.heightPlan = { asked, wanted, budget, goneRev: s.goneRev };
  if (isSame) return;
  s.planRev++;
  s.heightLevels = new Map();
  for (const { z, x, y, key: nodeKey, S, cap } of balanceHeightsLevels(items)) {
    const source = sourceAt(s, z, x, y, skipGone(s, z, x, y, S, cap));
    if (source) s.heightLevels.set(nodeKey, source[0]);
  }
}

/** Coarser tiles at its place that are missing too, the coarsest first: something to draw comes soon. */
export function missingAncestors(s: SceneState, source: Tile): Tile[] {
  const chain: Tile[] = [];
  let at = source;
  while (at[0] > s.rootZ) {
    const above = s.cov?.heightsSource(...ancestorAt(...at, at[0] - 1));
    if (!above) break;
    const tileKey = key(...above);
    const hasFailed = s.failedHeights.has(tileKey) || s.missing404.has(tileKey);
    if (s.liveHeights(tileKey) || hasFailed) break;
    chain.unshift(above);
    at = above;
  }
  return chain;
}

/** The surface that a node reading a level came from: one level up, or the nearest coarser one. */
export function parentSource(
  s: SceneState,
  z: number,
  x: number,
  y: number,
  level = z,
): { entry: HeightsEntry; pRect: UnitRect } | null {
  if (level <= s.rootZ) return null;
  const source = s.cov?.heightsSource(...ancestorAt(z, x, y, level - 1));
  const entry = source && s.liveHeights(key(...source));
  return entry ? { entry, pRect: subRect(z, x, y, source[0]) } : null;
}

/** Metres between the samples of a source as this node sees them. */
export const spacingOf = (
  { rect: [, , width, depth] }: Pick<MercNode, 'rect'>,
  [, , w, h]: UnitRect,
): [number, number] => [width / (w * 128), depth / (h * 128)];

/** Reads and holds these tiles, or the coarser ones that the release has there, for as long as they are named. */
export function keepHeights(s: SceneState, tiles: readonly Tile[]): void {
  const kept = new Map<string, Tile>();
  for (const tile of tiles) {
    const source = s.cov?.heightsSource(...tile);
    if (source) kept.set(key(...source), source);
  }
  s.keptHeights = kept;
  s.changed();
}

/** Starts reading a tile that is neither there, nor on its way, nor waiting after a failure. */
export function fetchHeights(s: SceneState, z: number, x: number, y: number): void {
  const tileKey = key(z, x, y);
  const read = readHeights(s, z, x, y, tileKey).finally(() => {
    if (s.heightsPending.get(tileKey) === read) s.heightsPending.delete(tileKey);
    armRetry(s);
  });
  s.heightsPending.set(tileKey, read);
}

async function readHeights(s: SceneState, z: number, x: number, y: number, tileKey: string) {
  const { prepare, upload, readRaster } = s.options;
  const alive = () => !s.disposed && s.heightsWant(tileKey) !== undefined;
  const { heightsOut, heightsSeen, requests } = s.counts;
  countAt(requests.heights, z);
  heightsOut.issued++;
  const seen = heightsSeen.get(tileKey);
  if (seen === 'stored') heightsOut.refetchAfterEvict++;
  else if (seen === 'discarded') heightsOut.refetchAfterDiscard++;
  const settle = () => {
    s.heightsPending.delete(tileKey);
    s.changed();
  };
  /** Nothing else wakes a still view. */
  const fail = (error?: unknown) => {
    if (error) s.heightsFailure = error;
    s.missing404.delete(tileKey);
    remember(s.failedHeights, tileKey, s.now() + restMs(s));
    settle();
  };
  let startMs = s.now();
  const build = (decode: () => DecodedHeights) => {
    const heights = decode();
    const [west, north, east, south] = s.rectOf(z, x, y);
    const texelM = Math.min(east - west, south - north) / heights.N;
    return { heights, ...tileTexture(heights, z, texelM) };
  };
  try {
    const made = await loadHeights(s.heightRoot, z, x, y, {
      read: readRaster,
      codec: s.heightCodec,
      alive,
      asksAgain: true,
      tag: { z, x, y, ...s.heightsWant(tileKey), merc: true, kind: 'merc-h' },
      onStart: () => {
        startMs = s.now();
      },
      prepare: async (decode) => (prepare ? prepare(() => build(decode), alive, 0) : build(decode)),
    });
    noteLatency(s, 'h', s.now() - startMs);
    if (made === false || (made && !('tex' in made))) return;
    if (!alive()) {
      made?.tex.dispose();
      return;
    }
    if (!made) {
      s.failedHeights.delete(tileKey);
      const isHole = s.wantedHeights.get(tileKey)?.hole;
      const waitMs = isHole ? restMs(s) : GONE_WAITS * s.retryMs;
      remember(s.missing404, tileKey, s.now() + waitMs);
      s.resRev++;
      s.goneRev++;
      settle();
      return;
    }
    s.counts.bytes += made.heights.bytes;
    let wasDropped = false;
    const isWanted = () => {
      const wanted = alive();
      wasDropped ||= !wanted;
      return wanted;
    };
    s.uploadPending++;
    const isUploaded = await (upload?.(made.tex, isWanted) ?? true);
    s.uploadPending--;
    if (!isUploaded || !alive()) {
      made.tex.dispose();
      if (s.disposed) return;
      heightsOut.discarded++;
      remember(heightsSeen, tileKey, 'discarded');
      if (!alive()) return;
      if (wasDropped) settle();
      else fail();
      return;
    }
    s.failedHeights.delete(tileKey);
    s.missing404.delete(tileKey);
    heightsOut.stored++;
    remember(heightsSeen, tileKey, 'stored');
    store(s, z, x, y, tileKey, made);
    settle();
  } catch (error) {
    if (s.disposed) return;
    const { stale, aborted, name } = error as { stale?: boolean; aborted?: boolean; name?: string };
    if (stale) {
      s.preload.heights.delete(tileKey);
      if (alive()) settle();
    } else if (!aborted && name !== 'AbortError') fail(error);
  }
}

/** Tells when the view has holes that can't be filled, and when it has none again. */
export function judgeHoles(s: SceneState): void {
  const holes: string[] = [];
  for (const [tileKey, { inView, hole }] of s.wantedHeights) {
    if (inView && hole) holes.push(tileKey);
  }
  const restsIn = (waits: ReadonlyMap<string, number>) => (tileKey: string) =>
    waits.has(tileKey) && !s.heightsPending.has(tileKey);
  if (!holes.length) s.tellGround(null);
  // Whatever makes one read fail mostly fails them all.
  else if (holes.some(restsIn(s.failedHeights))) s.tellGround(s.heightsFailure);
  // For a file that is missing, another level's may serve.
  else if (holes.every(restsIn(s.missing404))) s.tellGround(statusError(404, s.heightRoot));
}

/** Before they are drawn. One by one as they come, they would first be joined with the coarser ones that stand in. */
export function* joinHeights(s: SceneState): Generator<void, void> {
  const peek = (...tile: Tile) => s.liveHeights(key(...tile)) ?? null;
  for (const entry of s.unjoinedHeights) {
    s.unjoinedHeights.delete(entry);
    if (entry.dead) continue;
    joinTiles(entry, s.heightsCache.map.values(), peek);
    yield;
  }
}

function store(
  s: SceneState,
  z: number,
  x: number,
  y: number,
  tileKey: string,
  { heights, ...texture }: { heights: DecodedHeights } & TileTexture,
): void {
  const { codes: _codes, pairs: _pairs, ...kept } = heights;
  const { rect } = s.metricsOf(z, x, y);
  const entry: HeightsEntry = {
    ...kept,
    key: tileKey,
    z,
    x,
    y,
    ...texture,
    besideZ: DIRS.map(() => -1),
    rect,
    texelM: [rect[2] / heights.N, rect[3] / heights.N],
    dead: false,
    dispose() {
      entry.dead = true;
      texture.tex.dispose();
      forgetTile(s, entry);
      s.resRev++;
    },
  };
  s.heightsCache.set(tileKey, entry);
  s.unjoinedHeights.add(entry);
  neighbourArrived(s);
  s.resRev++;
  const id = nid(z, x, y);
  const before = s.zRanges.get(id);
  if (before?.[0] === heights.zmin && before[1] === heights.zmax) return;
  s.zRanges.set(id, [heights.zmin, heights.zmax]);
  s.boundsRev++;
}
