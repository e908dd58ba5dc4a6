// Which nodes a view wants: the leaves of a cut through the tile pyramid.
import type { WorldBox, WorldPoint } from '../../core/net/job-tag.ts';
import type { WorldCorners } from '../../geo/rectangles.ts';

export interface MercView {
  readonly cam: WorldPoint;
  /** A length of s metres at r metres is s * K / r CSS pixels long. */
  readonly K: number;
  readonly exag: number;
  toWorld(lon: number, lat: number): readonly [x: number, z: number];
  inFrustum(box: WorldBox): boolean;
  /** Metres; nothing farther is drawn. */
  readonly maxDist: number;
  /** Lowest and highest metres known for a node; null when no tile at or above it has come yet. */
  zRange?(z: number, x: number, y: number): readonly [zmin: number, zmax: number] | null;
  /** `toWorld` of a node's corners, remembered. */
  rectOf?(z: number, x: number, y: number): WorldCorners;
}

export interface CutLeaf {
  readonly z: number;
  readonly x: number;
  readonly y: number;
  /** "z/x/y". */
  readonly key: string;
  /** CSS pixels that 1/256 of the node's width takes. */
  readonly px: number;
  /** Metres from the camera to the node's box. */
  readonly dist: number;
  readonly inView: boolean;
}

export interface WantedCut {
  /** Touching ones are at most a level apart. */
  readonly leaves: readonly CutLeaf[];
  /** Keys of all nodes above the leaves, from the root level down. */
  readonly split: ReadonlySet<string>;
  /** Splitting ended at the node budget. */
  readonly budgetHit: boolean;
}
