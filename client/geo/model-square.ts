// The squares of the forecast: each cell is cut into 360 by 360, an arc-second wide and high, about 21 by
// 31 metres in the Alps. Pure.
import type { WorldCorners, WorldRect } from './rectangles.ts';

const CELL_PX = 360;

export interface ModelPixel {
  /** From the cell's west edge, and from its north edge. */
  readonly col: number;
  readonly row: number;
}

/** Null outside the cell's rectangle. */
export function pixelAtWorld(
  x: number,
  z: number,
  [x0, z0, width, depth]: WorldRect,
): ModelPixel | null {
  const col = Math.floor(((x - x0) / width) * CELL_PX);
  const row = Math.floor(((z - z0) / depth) * CELL_PX);
  return col >= 0 && row >= 0 && col < CELL_PX && row < CELL_PX ? { col, row } : null;
}

/** `n`: into how many the cell is cut each way. */
export function pixelSquare(col: number, row: number, cell: WorldRect, n = CELL_PX): WorldCorners {
  const [x0, z0] = cell;
  const { ew, ns } = pixelSizeM(cell, n);
  return [x0 + col * ew, z0 + row * ns, x0 + (col + 1) * ew, z0 + (row + 1) * ns];
}

const pixelSizeM = ([, , width, depth]: WorldRect, n = CELL_PX) => ({
  ew: width / n,
  ns: depth / n,
});
