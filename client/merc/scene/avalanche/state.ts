// What the scene keeps of the avalanche layer on its nodes.
import type { DataTexture, Texture } from 'three';
import type { UnitRect } from '../../../geo/rectangles.ts';
import { type AvyLayer, NO_AVY_LAYER } from '../../../ground/avy-layer.ts';
import { EMPTY_RGBA } from '../../../ground/placeholders.ts';
import { isLeaving, LAYER_AVALANCHE } from '../../../ground/shader/layer-codes.ts';
import type { HeightsEntry } from '../../heights/heights-entry.ts';
import { MercLRU } from '../../merc-lru.ts';
import type { NodeTexEntry } from '../../node/node-textures.ts';
import type { SceneState } from '../state.ts';

/** What a node wore when it left, for whoever takes its place. Its textures belong to their caches. */
export interface AvyMemoEntry {
  readonly avyTer: Texture;
  readonly avyDim: readonly [number, number, number, number];
  readonly avyTerRect: UnitRect;
  readonly avyReg: Texture;
  readonly avyRegRect: UnitRect;
}

/** A raster of bytes, small enough to be kept by the hundred. */
export interface AvyRawEntry<Data> {
  readonly data: Data;
  dispose(): void;
}

/** Terrain of one coarse node, joined from that of its level 13 tiles. */
export interface AvyIdleTerrain extends NodeTexEntry {
  readonly tex: DataTexture;
  readonly n: number;
  readonly bytes: number;
}

export interface IdleState {
  /** By level 13 tile: terrain and heights. By node: terrain. */
  readonly z13: MercLRU<AvyRawEntry<Uint8Array>>;
  readonly raw: MercLRU<AvyRawEntry<Uint16Array>>;
  readonly nodes: MercLRU<AvyIdleTerrain>;
  /** Nodes without any, and level 13 tiles that the release lacks. */
  readonly failed: Set<string>;
  readonly missing: Set<string>;
}

export interface AvalancheState {
  readonly regions: MercLRU<NodeTexEntry>;
  /** Terrain put together for a node that takes over from many. */
  readonly seeds: MercLRU<NodeTexEntry>;
  readonly memos: Map<string, AvyMemoEntry>;
  /** Tiles whose terrain was computed while a neighbour was missing. */
  readonly provisional: Set<HeightsEntry>;
  readonly idle: IdleState;
  /** The layer that nodes were last looked at with. */
  seenLayer: AvyLayer | null;
  /** Frames are drawn until then, for what fades in. */
  fadeUntilMs: number;
  cancelFade: (() => void) | undefined;
  /** Draws the frame in which ground that has waited long enough is covered. */
  cancelWait: (() => void) | undefined;
}

const SEEDS = 64;

/** Idle work's share of the memory by device. Full, all of them stay under the limit that stops the work. */
const IDLE_CAPS = {
  desktop: { z13: 320, nodes: 160, raw: 48 },
  phone: { z13: 96, nodes: 64, raw: 48 },
  lowPerf: { z13: 0, nodes: 0, raw: 0 },
};

export function makeAvalancheState(
  regionsCap: number,
  device: keyof typeof IDLE_CAPS,
): AvalancheState {
  const caps = IDLE_CAPS[device];
  return {
    regions: new MercLRU(regionsCap),
    seeds: new MercLRU(SEEDS),
    memos: new Map(),
    provisional: new Set(),
    idle: {
      z13: new MercLRU(caps.z13),
      raw: new MercLRU(caps.raw),
      nodes: new MercLRU(caps.nodes),
      failed: new Set(),
      missing: new Set(),
    },
    seenLayer: null,
    fadeUntilMs: 0,
    cancelFade: undefined,
    cancelWait: undefined,
  };
}

export const isLive = (texture: Texture): boolean =>
  texture !== EMPTY_RGBA && !texture.userData.dead;

/** The layer is shown, or still fades out. */
export function wantsAvalanche({ options, shared }: SceneState): boolean {
  const hasLayer = (options.cellSource?.avy ?? NO_AVY_LAYER) !== NO_AVY_LAYER;
  const isShown = shared.layerMode.value === LAYER_AVALANCHE;
  return hasLayer && (isShown || isLeaving(shared, LAYER_AVALANCHE));
}
