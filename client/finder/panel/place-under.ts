// Where a popover stands under the tile that opened it. Pure; CSS pixels, whole ones.
import { clamp } from '../../core/clamp.ts';

interface Edges {
  readonly left: number;
  readonly right: number;
  readonly bottom: number;
}

export interface PlacedUnder {
  readonly left: number;
  readonly top: number;
  readonly maxHeight: number;
  /** Where its pointer stands, from its left edge. */
  readonly tip: number;
}

const MARGIN = 12;
const INSET = 8;
const GAP = 10;
const FOOT = 14;
const LEAST_HEIGHT = 140;
/** So much stays above the foot of the window. */
const LEAST_ROOM = 160;
const CORNER = 18;

/** Inside the finder's own window where it is wide enough. */
export function placeUnder({
  tile,
  frame,
  widthPx,
  view,
}: {
  tile: Edges;
  frame: Edges;
  widthPx: number;
  view: { readonly width: number; readonly height: number };
}): PlacedUnder {
  const fits = frame.right - frame.left >= widthPx + 2 * INSET;
  const low = fits ? Math.max(MARGIN, frame.left + INSET) : MARGIN;
  const high = fits ? Math.min(view.width - MARGIN, frame.right - INSET) : view.width - MARGIN;
  const left = Math.round(Math.max(low, Math.min(tile.left, high - widthPx)));
  const top = Math.round(
    clamp(tile.bottom + GAP, MARGIN, Math.max(MARGIN, view.height - LEAST_ROOM)),
  );
  const middle = (tile.left + tile.right) / 2 - left;
  return {
    left,
    top,
    maxHeight: Math.round(Math.max(LEAST_HEIGHT, view.height - top - FOOT)),
    tip: Math.round(clamp(middle, CORNER, widthPx - CORNER)),
  };
}
