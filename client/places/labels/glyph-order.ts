// How layers of small markers choose which to draw, so that a moving camera changes no choice: an order
// that knows no camera, and a distance between markers in place of a count of those on the screen.

const GLYPH_SPACING = 0.45;
/** Markers beside the screen take their room too. Half-width in device coordinates, 1 the screen's edge. */
export const GLYPH_EDGE_NDC = 1.3;

export interface GlyphCandidate {
  /** Its card is open. */
  readonly sel: boolean;
  /** Drawn in the last frame. */
  readonly won: boolean;
  readonly s: { readonly sc?: number; readonly _k: string };
}

export function compareStable(a: GlyphCandidate, b: GlyphCandidate): number {
  return (
    Number(b.sel) - Number(a.sel) ||
    (b.s.sc ?? 0) - (a.s.sc ?? 0) ||
    Number(b.won) - Number(a.won) ||
    Number(a.s._k > b.s._k) - Number(a.s._k < b.s._k)
  );
}

/** Least distance between two markers for about `cap` of them in a window of w x h, in CSS pixels. */
export const capSpacing = (w: number, h: number, cap: number): number =>
  GLYPH_SPACING * Math.sqrt((w * h) / Math.max(1, cap));

/** `anc` lists the markers drawn so far: x, y, x, y, … */
export function tooNear(anc: readonly number[], x: number, y: number, r: number): boolean {
  for (let i = 0; i < anc.length; i += 2) {
    if ((anc[i] - x) ** 2 + (anc[i + 1] - y) ** 2 < r * r) return true;
  }
  return false;
}
