// The European avalanche danger scale, by level: 0 is no rating, 1 low, 5 very high.

export const LEVEL_NAMES = [
  'no rating',
  'low',
  'moderate',
  'considerable',
  'high',
  'very high',
] as const;

export const DANGER_COLORS = [
  '#c8c8c8',
  '#ccff66',
  '#ffff00',
  '#ff9900',
  '#ff0000',
  '#7a0000',
] as const;

/** Metres: what a bulletin's "treeline" means where nobody knows it better. */
export const TREELINE = 1900;

/** Metres: so near a region's treeline, nobody can tell on which side of it a place lies. */
export const TREELINE_BAND_M = 150;
