/**
 * Metres to the look point. Nearer than `d0` the map is a landscape with imagery, seen from the side;
 * from `d1` on it lies flat under a camera that looks down.
 */
export const MAP = { d0: 20_000, d1: 26_000 } as const;
