// The numbers that decide where a variant leaves the main line and joins it again. Metres, but for the
// factors.

export const VAR = {
  /** Paint this close lies on the main line: a share of the brush's radius, between two bounds. */
  ON_FRAC: 0.5,
  ON_MIN_M: 30,
  ON_MAX_M: 80,
  /** The same for the first and the last sample: people start a little beside the line. */
  END_FRAC: 1,
  END_MIN_M: 60,
  END_MAX_M: 200,
  /** Paint that leaves the main line for less is no variant. */
  MIN_OWN_M: 80,
  /** A variant that ends this much higher, and climbs this many times what it descends, is a climb. */
  NET_UP_M: 30,
  UP_RATIO: 1.5,
  /** Where the main line passes twice, the fitting pass may be this much farther away. */
  PASS_M: 150,
  /** A descent leaves from a top this near to its paint: in brush radii, and at least. */
  TOP_FACTOR: 2,
  TOP_MIN_M: 400,
  /** A descent begins no more than this below the highest paint near its start … */
  SPLIT_CLIMB_M: 5,
  SPLIT_LOOK_M: 200,
  /** … for which its start moves up the main line by at most this. */
  SPLIT_BACK_M: 600,
  /** A leg isn't cut this near to its end, and is cut at a vertex this near. */
  CUT_MIN_M: 40,
  CUT_VERTEX_M: 25,
  /** Ground this near to the main line is dearer, on the line itself by this factor … */
  AVOID_R_M: 45,
  AVOID_K: 3,
  /** … but not around the places where the variant leaves and joins. */
  FREE_SPLIT_M: 150,
  FREE_JOIN_M: 120,
  /** A variant joins where it climbs no more than this, and no farther away than that. */
  JOIN_CLIMB_M: 10,
  JOIN_FACTOR: 2,
  JOIN_MAX_M: 400,
} as const;

export type VariantNumbers = { readonly [Key in keyof typeof VAR]: number };
