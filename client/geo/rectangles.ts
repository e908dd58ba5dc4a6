// The rectangles that the map passes around: lists of four numbers that no compiler tells apart, so
// a type says which four they are.

/** Metres of the range's frame, from the north-west corner. */
export type WorldRect = readonly [x: number, z: number, width: number, depth: number];

/** The same ground by two corners. */
export type WorldCorners = readonly [west: number, north: number, east: number, south: number];

/** Degrees. */
export type GeoBox = readonly [west: number, south: number, east: number, north: number];

/** A part of a texture or tile whose sides are 1 long, `top` counted from the north. */
export type UnitRect = readonly [left: number, top: number, width: number, height: number];
