// Where the popover of the map's extras stands: on the bar, and at least as wide. Pure; CSS pixels of the
// window.
const EDGE = 14;
const ABOVE_BAR = 8;
const WIDTH = 920;
const COMPACT_BELOW = 900;

/** The part of the window's width that no panel or card covers. */
export interface FreeWidth {
  readonly left: number;
  readonly right: number;
}

export function goodiesPlace(
  bar: { readonly left: number; readonly top: number; readonly width: number },
  free: FreeWidth,
  windowH: number,
) {
  const widest = free.right - free.left - 2 * EDGE;
  const width = Math.round(Math.min(widest, Math.max(bar.width, WIDTH)));
  const centred = bar.left + bar.width / 2 - width / 2;
  const left = Math.max(free.left + EDGE, Math.min(free.right - width - EDGE, centred));
  return {
    width,
    left: Math.round(left),
    bottom: Math.round(windowH - bar.top + ABOVE_BAR),
    isCompact: width < COMPACT_BELOW,
  };
}

/** The wider side of a card that stands in it. */
export const besideCard = (free: FreeWidth, card: FreeWidth): FreeWidth =>
  card.left - free.left > free.right - card.right
    ? { ...free, right: card.left }
    : { ...free, left: card.right };
