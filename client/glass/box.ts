// Boxes in CSS pixels, y downward. Pure.
export type Box = readonly [left: number, top: number, right: number, bottom: number];
export type Point = readonly [x: number, y: number];

export const hasArea = ([x0, y0, x1, y1]: Box): boolean => x1 > x0 && y1 > y0;

/** Where both are; without area when they don't meet. */
export const overlap = (a: Box, b: Box): Box => [
  Math.max(a[0], b[0]),
  Math.max(a[1], b[1]),
  Math.min(a[2], b[2]),
  Math.min(a[3], b[3]),
];

/** `a` in `b`, but for half a pixel. */
export const lies = (a: Box, within: Box): boolean =>
  a[0] >= within[0] - 0.5 &&
  a[1] >= within[1] - 0.5 &&
  a[2] <= within[2] + 0.5 &&
  a[3] <= within[3] + 0.5;

export const boxOf = ({ left, top, right, bottom }: DOMRectReadOnly): Box => [
  left,
  top,
  right,
  bottom,
];
