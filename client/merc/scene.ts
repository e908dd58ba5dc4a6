// The terrain scene: tiles in, ground out. This file puts it together and holds its state; what it does
// lies in scene/, a subject a file, as functions that are handed the scene:
//
//   update.ts     a frame's pass: which nodes are wanted, drawn, let go and read for
//   heights.ts    which tile a node reads, and reading it
//   nodes.ts      nodes with their meshes, materials and animations
//   merges.ts     many nodes that give way to one
//   queries.ts    the drawn surface: heights, picks, resolutions
//   pictures.ts   imagery on nodes
//   fields.ts     snow and land cover on nodes
//   avalanche.ts  avalanche terrain on nodes, and avalanche-idle.ts what is computed ahead of need
//   preload.ts    reading for where the camera is going to be
//   caches.ts     what is kept, and which reads are held back while the camera moves
//   budgets.ts    changing both limits while the scene lives
//   census.ts     what it draws and costs; starting over after a lost context; the end
//
// Rules that know no scene lie beside this file, as do the records that both share.
import type { MercNode } from './node.ts';

/** How snow and land cover take part in the life of nodes. */
export interface FieldHooks {
  /** A node was made: lets it start on what its ancestors show. Answers whether there was any. */
  _seedFields(node: MercNode): boolean;
  /** A node was removed: keeps what it showed for whoever follows it. */
  _rememberFields(node: MercNode): void;
  /** `leaving` are about to be replaced by the node `targetKey`, which is to start on what they show. */
  _composeMergeFields(targetKey: string, leaving: readonly MercNode[]): void;
}

/** The same for the avalanche layer. */
export interface AvyHooks {
  _seedAvy(node: MercNode): boolean;
  _rememberAvy(node: MercNode): void;
  _composeMergeAvy(targetKey: string, leaving: readonly MercNode[]): void;
  /** Heights have come that a tile's avalanche terrain was computed without. */
  _avyNbArrived(): void;
}

export const NO_FIELD_HOOKS: FieldHooks = {
  _seedFields: () => false,
  _rememberFields: () => {},
  _composeMergeFields: () => {},
};

export const NO_AVY_HOOKS: AvyHooks = {
  _seedAvy: () => false,
  _rememberAvy: () => {},
  _composeMergeAvy: () => {},
  _avyNbArrived: () => {},
};
