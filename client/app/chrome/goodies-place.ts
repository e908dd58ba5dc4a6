// Where the popover of the map's extras stands: on the bar, and at least as wide. Pure; CSS pixels of the
// window.
const EDGE = 14;
const ABOVE_BAR = 8;
const WIDTH = 920;
const COMPACT_BELOW = 900;

export function goodiesPlace(
  bar: { readonly left: number; readonly top: number; readonly width: number },
  windowW: number,
  windowH: number,
) {
  const widest = windowW - 2 * EDGE;
  const width = Math.round(Math.min(widest, Math.max(bar.width, WIDTH)));
  const centred = bar.left + bar.width / 2 - width / 2;
  const left = Math.max(EDGE, Math.min(windowW - width - EDGE, centred));
  return {
    width,
    left: Math.round(left),
    bottom: Math.round(windowH - bar.top + ABOVE_BAR),
    isCompact: width < COMPACT_BELOW,
  };
}
