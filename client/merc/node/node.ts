// A node: one Web Mercator tile as the scene draws it. Everybody may read these records; only the
// scene writes them.
import type { Box3, Texture } from 'three';
import type { UnitRect, WorldRect } from '../../geo/rectangles.ts';
import type { NodeUniforms } from '../../ground/shader/terrain-uniforms.ts';
import type { HeightsEntry } from '../heights/heights-entry.ts';
import type { SeamLine } from './seams.ts';

/** The node's own uniforms. Those that all nodes share are the range's. */
export interface NodeMaterial {
  readonly uniforms: NodeUniforms;
  /** All numbers of these as the shader takes them, and its textures in their order. */
  readonly values: Float32Array;
  readonly textures: readonly Texture[];
}

export interface NodeMesh {
  visible: boolean;
  /** Metres that its triangles may lie off the heights. */
  mayBeOffM: number;
  /** Metres along the view to the node's middle when it was last drawn. */
  awayM: number;
}

/**
 * World z of the fraction v from a node's north to its south edge, whose rows are not evenly spaced:
 * (1 - v) z0 + v z1 + v (v - 1) (c0 + c1 v + c2 v²).
 */
export interface RowPolynomial {
  readonly z0: number;
  readonly z1: number;
  readonly c0: number;
  readonly c1: number;
  readonly c2: number;
}

export interface MercNode {
  readonly z: number;
  readonly x: number;
  readonly y: number;
  /** "z/x/y". */
  readonly key: string;
  readonly rect: WorldRect;
  readonly poly: RowPolynomial;
  /** World box, refilled whenever the node is culled. */
  readonly boxObj: Box3;
  readonly mat: NodeMaterial;
  /** `visible` says whether it is in view. */
  readonly mesh: NodeMesh;

  // Heights. The tile may be an ancestor's; `srcZ` is its level, `hRect` the node's part of it.
  hSrc: HeightsEntry;
  srcZ: number;
  hRect: UnitRect;
  /** Metres between the samples drawn. */
  srcTexelM: readonly [eastWest: number, northSouth: number];
  /** The surface that the node morphs from or to; null at rest. */
  pSrc: HeightsEntry | null;
  pRect: UnitRect | null;
  /** World z of the 129 rows of vertices, made when first asked for. */
  surfaceRows: Float64Array | null;

  // Slope layer: metres to either side over which it measures.
  slopeReachM: number;
  /** 0 where it is not used. */
  slopeSkiReachM: number;

  // Leaving: an ancestor, `mergeTarget`, takes the node's place once its morph is done.
  leaving: boolean;
  mergeTarget: string | null;
  leaveDone: boolean;

  /** The scene's `surfaceRevision` with which its surface last changed; infinite until there is one. */
  movedAt: number;

  // Seams. Bit 0 north, 1 east, 2 south, 3 west: that edge draws the heights agreed with its
  // neighbours, 129 a side in the same order, from the west or the north.
  edgeFlags: number;
  seamHeights: Float32Array | null;
  /** What was last copied into each side. */
  seamFrom: (SeamLine | null)[];
  /** Infinite without any. */
  seamMin: number;
  seamMax: number;

  // Picture: key, level (-1 for none) and tail of the one shown, tail of the one fading out.
  picKey: string | null;
  picZ: number;
  picTail: string;
  picTailP: string;
  /** The tail last searched for. */
  picSearchTail: string | null;
  /** A summer picture stands in for a winter one. */
  picSeasonFallback: boolean;
  /** The node's key and those of all its ancestors, whose pictures it may show. */
  readonly picAncestors: readonly string[];

  // Data: identity of what is bound, "" for none.
  fieldSigA: string;
  fieldSigB: string;
  lcSig: string;
  avyRegSig: string;
  /** Snow was decided on at least once. */
  fieldInit: boolean;
  /** Still borrowed from an ancestor or from the nodes before it. */
  fieldSeed: boolean;
  avyTerSeed: boolean;
  /** The day that the bound snow belongs to. */
  fieldEpoch: string | null;
  /** The next field sync must look at the node. */
  _needsFieldSync: boolean;
}
