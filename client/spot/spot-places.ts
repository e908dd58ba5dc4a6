// Where the spot's card stands beside its point. CSS pixels of the window; pure.

export interface Size {
  readonly w: number;
  readonly h: number;
}

export interface Surroundings {
  readonly window: Size;
  /** Where the map begins beside what is docked at the left. */
  readonly leftPx: number;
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
  { window, leftPx, topPx, barPx, layers }: Surroundings,
): { x: number; y: number } {
  const leastX = leftPx + EDGE;
  const [left, right] = [cx - card.w - 14, cx + 14];
  const isLeft = right + card.w > window.w - CONTROLS && left >= leastX;
  let x = Math.max(leastX, Math.min(isLeft ? left : right, window.w - card.w - EDGE));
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
