// What the scene keeps of the snow and land cover on its nodes.
import type { Texture } from 'three';
import type { UnitRect } from '../../geo/rectangles.ts';
import { MercLRU } from '../merc-lru.ts';
import type { MercNode } from '../node/node.ts';
import type { NodeTexEntry } from '../node/node-textures.ts';
import { FIELD_BYTES, type NodeFieldPlan } from '../node-fields.ts';

/** What a node showed when it left, for whoever takes its place. */
export interface FieldMemo {
  readonly texA: Texture;
  readonly texB: Texture | null;
  readonly rect: UnitRect;
  readonly epoch: string;
  readonly ovTile: number;
}

/** While it is open, nodes that get their first snow wait for each other. */
export interface RevealGate {
  readonly waiting: Set<MercNode>;
  released: boolean;
  cancel: () => void;
}

export interface FieldState {
  readonly textures: MercLRU<NodeTexEntry>;
  readonly landcover: MercLRU<NodeTexEntry>;
  readonly areaPlans: Map<string, NodeFieldPlan>;
  readonly pointPlans: Map<string, NodeFieldPlan>;
  readonly ids: WeakMap<object, number>;
  nextId: number;
  seenRev: number;
  seenSnowRev: number;
  pending: boolean;
  readonly memos: Map<string, FieldMemo>;
  /** Signatures of the day's textures that are being made for a node. */
  readonly begun: WeakMap<MercNode, { epoch: string; fieldA: string; fieldB: string }>;
  /** Null after something was bound or remembered. */
  inUse: ReadonlySet<Texture | null> | null;
  reveal: RevealGate | null;
}

/** Snow takes as much of its room as it has bytes: far nodes wear larger textures than near ones. */
const roomOf = ({ tex }: NodeTexEntry): number => (tex.image.data?.byteLength ?? 0) / FIELD_BYTES;

export const makeFieldState = (room: number): FieldState => ({
  textures: new MercLRU(room, { sizeOf: roomOf }),
  landcover: new MercLRU(room),
  areaPlans: new Map(),
  pointPlans: new Map(),
  ids: new WeakMap(),
  nextId: 1,
  seenRev: -1,
  seenSnowRev: 0,
  pending: false,
  memos: new Map(),
  begun: new WeakMap(),
  inUse: null,
  reveal: null,
});
