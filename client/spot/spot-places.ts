// Where the spot's card stands beside its point, and whether a panel covers the point. CSS pixels of the
// window; pure.

export interface Size {
  readonly w: number;
  readonly h: number;
}

export interface Surroundings {
  readonly window: Size;
  /** Where the things at the top end, and where the bar begins. */
  readonly topPx: number;
  readonly barPx: number;
  /** The layers box at the left; null when it is not there. */
  readonly layers: { readonly right: number; readonly top: number } | null;
}

const EDGE = 8;
/** The map's controls stand there. */
const CONTROLS = 96;

/** Right below the point, or on its other side where that has no room. */
export function cardPlace(
  [cx, cy]: readonly [x: number, y: number],
  card: Size,
  { window, topPx, barPx, layers }: Surroundings,
): { x: number; y: number } {
  const right = cx + 14;
  const free = right + card.w > window.w - CONTROLS ? cx - card.w - 14 : right;
  const x = Math.max(EDGE, Math.min(free, window.w - card.w - EDGE));
  let y = Math.min(cy + 14, barPx - card.h - 10);
  if (layers && x < layers.right + EDGE && y + card.h > layers.top - EDGE) {
    y = layers.top - card.h - 10;
  }
  return { x, y: Math.max(y, topPx + EDGE) };
}

/** The part of the window in which the map is seen. */
export interface FreeStrip {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

export const isCovered = (x: number, y: number, { left, top, right, bottom }: FreeStrip): boolean =>
  !(x >= left && x <= right && y >= top && y <= bottom);

const LEAST_FALL = 0.15;

export interface View {
  readonly window: Size;
  /** Metres from the camera to the look point. */
  readonly dist: number;
  /** Radians: the camera's tilt from straight down, and its opening from top to bottom. */
  readonly phi: number;
  readonly fov: number;
}

/**
 * Where the look point must lie so that a place of the same height stands in the middle of the strip:
 * metres from the place, to the right of the view and ahead.
 */
export function aimBeside(strip: FreeStrip, { window, dist, phi, fov }: View) {
  // Of the view's half height.
  const across = (strip.left + strip.right - window.w) / window.h;
  const up = (window.h - strip.top - strip.bottom) / window.h;
  const half = Math.tan(fov / 2);
  // Close to the horizon the strip's middle may lie in the sky.
  const fall = Math.max(LEAST_FALL, Math.cos(phi) - up * half * Math.sin(phi));
  const ahead = (up * half * dist) / fall;
  const depth = dist + ahead * Math.sin(phi);
  return { right: -across * half * depth, ahead: -ahead };
}
