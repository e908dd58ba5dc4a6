// How the danger levels painted on far ground are packed, and how they give way to computed terrain.

/** Metres of height that a row of the colour table stands for, and its rows. */
export const LUT_STEP_M = 20;
export const LUT_ROWS = 256;
/** Opacity that each entry is stored with. */
export const FAR_ALPHA = 178 / 255;
/** Seconds in which a node's new terrain takes over. */
export const FADE_VUROR_S = 0.45;
