// Where a control's tooltip stands. Pure; CSS pixels of the window.
const GAP = 10;
const EDGE = 8;
/** Controls that begin beyond this share of the window stand at its right edge. */
const RIGHT_SHARE = 0.86;

type Box = Pick<DOMRect, 'left' | 'top' | 'bottom' | 'width' | 'height'>;

export function tooltipPlace(
  control: Box,
  tip: { readonly width: number; readonly height: number },
  windowW: number,
  windowH: number,
): { readonly x: number; readonly y: number } {
  const middle = control.left + control.width / 2;
  const below = control.bottom + GAP;
  const isBelow = below + tip.height <= windowH - EDGE;
  const [x, y] =
    control.left > RIGHT_SHARE * windowW
      ? [control.left - GAP - tip.width, control.top + (control.height - tip.height) / 2]
      : [middle - tip.width / 2, isBelow ? below : control.top - GAP - tip.height];
  const within = (value: number, size: number, window: number) =>
    Math.round(Math.max(EDGE, Math.min(window - EDGE - size, value)));
  return { x: within(x, tip.width, windowW), y: within(y, tip.height, windowH) };
}
