// Avalanche terrain of a tile of heights: asked of the layer once for all nodes that draw the tile, and
// again when a neighbour has come that was missing.
import { key, type Tile } from '../../../geo/mercator.ts';
import type { AvyTier, HeightMargin } from '../../../ground/avy-layer.ts';
import { LAYER_AVALANCHE } from '../../../ground/shader/layer-codes.ts';
import { heightsToDecimetresU16 } from '../../heights/decimetres.ts';
import {
  baseSpacing,
  buildBlock,
  idealNeighbours,
  type NeighbourSources,
  neighbourSources,
  rowScale,
} from '../../heights/height-margins.ts';
import type { HeightsEntry } from '../../heights/heights-entry.ts';
import type { SceneState } from '../state.ts';

/** Neighbours that land one after the other lead to one computation. */
const UPGRADE_MS = 300;
const UPGRADE_WAIT_MS = 320;
const FOREGROUND = 0;
export const IDLE = 2;

/** Metres between samples up to which each tier serves. */
const TIERS: readonly (readonly [upToM: number, tier: AvyTier])[] = [
  [7.5, 'detail'],
  [20, 'd10'],
  [42, 'fine'],
];

export const avyTierForTexelM = (texelM: number): AvyTier | null =>
  TIERS.find(([upToM]) => texelM <= upToM)?.[1] ?? null;

export interface TerrainWish {
  /** Idle work. */
  readonly low?: boolean;
  readonly alive?: () => boolean;
  /** Also while the layer is off. */
  readonly force?: boolean;
}

/** Resolves to whether the tile holds terrain, or will; never rejects. */
export function ensureTerrain(
  s: SceneState,
  entry: HeightsEntry,
  wish: TerrainWish = {},
): Promise<boolean> | boolean {
  const avy = s.options.cellSource?.avy;
  if (entry.dead || !avy) return false;
  if (entry.avyTer?.dead) {
    Object.assign(entry, { avyTer: null, avyTerKey: null, avyTerSig: null, avyTerProv: false });
  }
  if (entry.avyTer && !entry.avyTerProv) return true;
  const tier = avyTierForTexelM(Math.max(...entry.texelM));
  if (!tier || !avy.supports(tier)) {
    entry.avyTerDone = true;
    return false;
  }
  const around = s.cov && neighboursOf(s, entry);
  const rasterKey = `${tier}/merc_${s.manifest?.version ?? ''}_${entry.key}|${around?.sig ?? ''}`;
  const isMine = !entry._avyTerLow || wish.low === true;
  if (entry.avyTerKey === rasterKey && isMine) return entry._avyTerP ?? Boolean(entry.avyTer);
  if (entry.avyTer && entry.avyTerSig === around?.sig) return true;
  const isEarly = s.now() - (entry.avyTerT ?? 0) < UPGRADE_MS;
  if (entry.avyTer && around?.prov && isEarly) {
    entry.avyTerWait ??= s.options.clock.after(UPGRADE_WAIT_MS, () => {
      entry.avyTerWait = null;
      markNodes(s, entry);
      s.wake();
    });
    return false;
  }
  entry.avyTerKey = rasterKey;
  entry.avyTerT = s.now();
  entry._avyTerLow = wish.low === true;
  entry._avyTerGen = (entry._avyTerGen ?? 0) + 1;
  entry._avyTerP = compute(s, entry, tier, rasterKey, around, wish);
  return entry._avyTerP;
}

async function compute(
  s: SceneState,
  entry: HeightsEntry,
  tier: AvyTier,
  rasterKey: string,
  around: NeighbourSources | null,
  { low = false, alive, force }: TerrainWish,
): Promise<boolean> {
  const { cellSource, prepare } = s.options;
  const generation = entry._avyTerGen;
  const isNewest = () => entry._avyTerGen === generation && entry.avyTerKey === rasterKey;
  const isOn = () => force || s.features.AVY || s.shared.layerMode.value === LAYER_AVALANCHE;
  const isWanted = () => !s.disposed && !entry.dead && isOn() && alive?.() !== false;
  const ask = () => {
    if (!isWanted() || !isNewest()) return null;
    const heights = { u16: heightsToDecimetresU16(entry.h), N: entry.N };
    const margin = around && marginOf(s, entry, around);
    return cellSource?.avy.terrain(rasterKey, tier, heights, entry.rect, isWanted, margin, { low });
  };
  const made = await Promise.resolve(
    prepare ? prepare(ask, isWanted, low ? IDLE : FOREGROUND) : ask(),
  ).catch(() => null);
  if (!isNewest()) return Boolean(entry.avyTer);
  entry._avyTerP = null;
  entry._avyTerLow = false;
  if (!made) {
    entry.avyTerKey = null;
    // A tile that only idle work had asked for may be wanted by now.
    if (low && !entry.dead && markNodes(s, entry)) s.changed();
    return false;
  }
  entry.avyTer = made;
  entry.avyTerSig = around?.sig ?? null;
  entry.avyTerProv = around?.prov ?? false;
  entry.avyTerDone = true;
  entry._avyIdleLow = low;
  if (entry.avyTerProv) s.avalanche.provisional.add(entry);
  else s.avalanche.provisional.delete(entry);
  const isSeen = markNodes(s, entry);
  if (!low) s.wake();
  else if (isSeen) s.changed();
  return true;
}

function neighboursOf(s: SceneState, entry: HeightsEntry): NeighbourSources {
  const { z, x, y } = entry;
  const source = (nz: number, nx: number, ny: number) => s.cov?.heightsSource(nz, nx, ny) ?? null;
  entry.avyNbIdeal ??= idealNeighbours(z, x, y, source);
  return neighbourSources(z, x, y, entry.avyNbIdeal, (...tile) => {
    return s.liveHeights(key(...tile)) ?? null;
  });
}

function marginOf(
  s: SceneState,
  { h, N, z, x, y, rect }: HeightsEntry,
  { src }: NeighbourSources,
): HeightMargin {
  const { lat0 } = s.frame;
  return {
    ...baseSpacing(rect, N, z, y, lat0),
    block: (pn) => heightsToDecimetresU16(buildBlock(h, N, pn, src, z, x, y)),
    rows: (pn) => rowScale(z, y, N, pn, lat0),
  };
}

/** Lets the next field sync look at all nodes that draw the tile; answers whether one is seen. */
function markNodes(s: SceneState, entry: HeightsEntry): boolean {
  let isSeen = false;
  for (const node of s.nodes.values()) {
    if (node.hSrc !== entry) continue;
    node._needsFieldSync = true;
    isSeen ||= node.mesh.visible;
  }
  return isSeen;
}

/** A tile of heights has landed: it may be the neighbour that others waited for. */
export function neighbourArrived(s: SceneState): void {
  const { provisional } = s.avalanche;
  for (const entry of provisional) {
    if (entry.dead) provisional.delete(entry);
    else markNodes(s, entry);
  }
}

/** Most neighbours asked for in one pass. */
const AVY_PREFETCH = 24;

/** Neighbours that visible provisional tiles still wait for. */
export function missingNeighbours(s: SceneState): Tile[] {
  const { provisional } = s.avalanche;
  if (!provisional.size || !s.features.AVY) return [];
  const tiles: Tile[] = [];
  const seen = new Set<HeightsEntry>();
  for (const { hSrc, leaving, mesh } of s.drawn.values()) {
    if (leaving || !mesh.visible || seen.has(hSrc) || !provisional.has(hSrc)) continue;
    seen.add(hSrc);
    for (const tile of hSrc.avyNbIdeal ?? []) {
      if (tile && !s.liveHeights(key(...tile)) && tiles.length < AVY_PREFETCH) tiles.push(tile);
    }
  }
  return tiles;
}

export function forgetTile(s: SceneState, entry: HeightsEntry): void {
  entry.avyTer = null;
  entry.avyTerKey = null;
  entry._avyTerGen = (entry._avyTerGen ?? 0) + 1;
  entry.avyTerWait?.();
  entry.avyTerWait = null;
  s.avalanche.provisional.delete(entry);
}
