// Where a place of the map comes to stand while panels and controls lie over the map. Pure; all lengths are
// CSS pixels of the window.

export interface ScreenPoint {
  readonly x: number;
  readonly y: number;
}

export interface Box {
  readonly left: number;
  readonly top: number;
  readonly right: number;
  readonly bottom: number;
}

/** What is seen around a place that is in view. */
const AROUND = 30;
/** Of the free part: a place that has to move comes this far into it. */
const INSIDE = 0.25;

const areaOf = ({ left, top, right, bottom }: Box): number =>
  Math.max(0, right - left) * Math.max(0, bottom - top);

const isWithin = ({ x, y }: ScreenPoint, box: Box, aroundPx: number): boolean =>
  x > box.left - aroundPx &&
  x < box.right + aroundPx &&
  y > box.top - aroundPx &&
  y < box.bottom + aroundPx;

/** The largest part of `free` at one side of what is taken. */
function beside(free: Box, taken: Box): Box {
  const sides = [
    { ...free, right: Math.min(free.right, taken.left) },
    { ...free, left: Math.max(free.left, taken.right) },
    { ...free, bottom: Math.min(free.bottom, taken.top) },
    { ...free, top: Math.max(free.top, taken.bottom) },
  ];
  return sides.reduce((best, side) => (areaOf(side) > areaOf(best) ? side : best));
}

function into(at: number, from: number, to: number): number {
  if (at >= from + AROUND && at <= to - AROUND) return at;
  const inside = INSIDE * (to - from);
  return Math.max(from + inside, Math.min(at, to - inside));
}

/**
 * A place that nothing covers stays where it is, and any other moves no farther than it must. Null, for one
 * that the map flies to, is the middle of the free part.
 */
export function placeInView(
  at: ScreenPoint | null,
  window: Box,
  taken: readonly Box[],
): ScreenPoint {
  if (at && isWithin(at, window, -AROUND) && !taken.some((box) => isWithin(at, box, AROUND))) {
    return at;
  }
  const { left, top, right, bottom } = taken.reduce(beside, window);
  if (!at) return { x: (left + right) / 2, y: (top + bottom) / 2 };
  return { x: into(at.x, left, right), y: into(at.y, top, bottom) };
}
