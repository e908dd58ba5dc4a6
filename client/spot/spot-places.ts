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
  readonly layers: Pick<DOMRect, 'right' | 'top' | 'bottom'> | null;
}

const EDGE = 8;
const ABOVE_BAR = 10;
/** Above and below the tallest card. */
export const CARD_GAPS = EDGE + ABOVE_BAR;
/** The map's controls stand there. */
const CONTROLS = 96;

/**
 * Right below the point, or on its other side where that has no room; above the layers box, or else beside it.
 * Only where the card would lie on its own point there, it covers a part of the box.
 */
export function cardPlace(
  [cx, cy]: readonly [x: number, y: number],
  card: Size,
  { window, topPx, barPx, layers }: Surroundings,
): { x: number; y: number } {
  const right = cx + 14;
  const free = right + card.w > window.w - CONTROLS ? cx - card.w - 14 : right;
  let x = Math.max(EDGE, Math.min(free, window.w - card.w - EDGE));
  const leastY = topPx + EDGE;
  let y = Math.max(leastY, Math.min(cy + 14, barPx - card.h - ABOVE_BAR));
  const isBesideLayers =
    layers !== null && y < layers.bottom + EDGE && y + card.h > layers.top - EDGE;
  if (isBesideLayers && x < layers.right + EDGE) {
    const above = layers.top - card.h - ABOVE_BAR;
    const beside = layers.right + EDGE;
    if (above >= leastY) y = above;
    else if (y > cy || beside > cx || beside + card.w < cx) x = beside;
  }
  return { x, y };
}
