// How the danger levels painted on far ground are packed, and how they give way to computed terrain.

/** Metres of height that a row of the colour table stands for, and its rows. */
export const LUT_STEP_M = 20;
export const LUT_ROWS = 256;
/** Seconds in which a node's new terrain takes over. */
export const FADE_VUROR_S = 0.45;
/** What is unknown for less may be on its way: to cover it would only make the map flicker. */
export const PATIENCE_S = 2;
/** Then the shader's clock has passed that for sure, though in single precision. */
export const PATIENCE_OVER_MS = 1000 * PATIENCE_S + 100;

/**
 * The computed slopes begin to give way at this share of the distance at which they end. Seen from above, all ground is
 * about as far away as the farthest: a longer way would mix both scales in the whole window, and high risk look elevated.
 */
const FADE_START_FRAC = 0.9;
/** They end this share of the farthest node's size beyond its middle. */
const FADE_END_PAD = 0.35;
/** What is made up in a 60th of a second of the way to new distances. */
export const FADE_EASE = 0.18;

/** Where far colours take over: metres from the camera, by the middle and size of computed nodes. */
export function fadeRange(nodes: readonly { readonly d: number; readonly size: number }[]): {
  start: number;
  end: number;
} {
  if (!nodes.length) return { start: 0, end: 1 };
  const end = Math.max(...nodes.map(({ d, size }) => d + FADE_END_PAD * size));
  return { start: FADE_START_FRAC * end, end };
}
