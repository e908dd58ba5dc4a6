// Where the spot's card stands beside its point. CSS pixels of the window; pure.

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
