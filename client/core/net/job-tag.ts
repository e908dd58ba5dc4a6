// What a download is for. The scheduler reads `kind`, `bytes` and `avyIdle`; all else serves the
// rules that order the downloads.

export interface JobTag {
  /** "nq" raster, "merc-h" height tile, "merc-img" node picture, "img" picture, "vec" vector file. */
  kind?: string;
  url?: string;
  /** Size that an index declares; 0 when none does. */
  bytes?: number;
  what?: 'field' | 'heights' | 'mercsnow' | 'route' | 'overview';
  /** Id of the 0.1 degree cell, such as "E0111_N0469". */
  cell?: string;
  /** Day of a field, YYYY-MM-DD. */
  day?: string;
  tier?: string;
  /** Read ahead for another day, and the generation of the plan that asked. */
  prefetch?: boolean;
  gen?: number;
  /** Survives a jump to another place. */
  keep?: boolean;
  lon?: number;
  lat?: number;
  /** The map extra that a vector file belongs to. */
  layer?: string;
  /** A node of the terrain scene, by tile number and world box. */
  merc?: boolean;
  z?: number;
  x?: number;
  y?: number;
  box?: WorldBox;
  /** Error in pixels and distance in metres when it was asked for. */
  px?: number;
  dist?: number;
  inView?: boolean;
  /** The node has no heights yet. */
  hole?: boolean;
  spec?: boolean;
  firstPic?: boolean;
  /** Of a node's picture. */
  key?: string;
  pre?: boolean;
  /** Background work of the avalanche layer: starts only when nothing else is wanted. */
  avyIdle?: boolean;
  /** Written by the priority rule: the job lies near what the user just asked for. */
  focusNear?: boolean;
}

/** Metres in the world as drawn: x east, y up and exaggerated, z south. */
export type WorldPoint = readonly [x: number, y: number, z: number];

export interface WorldBox {
  readonly min: WorldPoint;
  readonly max: WorldPoint;
}
