// How deep a place lies inside the forecast's area: its colours fade out toward the border. Pure.
import { toHalf } from '../../core/raster/to-half.ts';
import { cellId, cellIndex, cellRect, cellSW, type Frame } from '../../geo/frame.ts';
import type { WorldRect } from '../../geo/rectangles.ts';

/** Distances are straight between these, so few will do. */
const TEXELS_A_CELL = 4;
/** Metres; less than a cell's shorter side, so that a cell's neighbours tell all. */
export const FARTHEST_M = 6000;
const FAR_INSIDE = toHalf(FARTHEST_M);

export interface BorderRaster {
  /** Half floats by rows from the north: metres to the border, negative outside. */
  readonly halves: Uint16Array<ArrayBuffer>;
  readonly w: number;
  readonly h: number;
  readonly rect: WorldRect;
}

/** Null without cells. */
export function forecastBorder(frame: Frame, cells: readonly string[]): BorderRaster | null {
  if (!cells.length) return null;
  const places = cells.map((cell) => cellSW(cell).map((deg) => cellIndex(deg + 0.05)));
  const columns = places.map(([column]) => column);
  const rows = places.map(([, row]) => row);
  // One cell more on each side holds the outside.
  const [west, east] = [Math.min(...columns) - 1, Math.max(...columns) + 1];
  const [south, north] = [Math.min(...rows) - 1, Math.max(...rows) + 1];
  const [x, z, cellW, cellH] = cellRect(frame, cellId(west, north));
  const [nColumns, nRows] = [east - west + 1, north - south + 1];
  const inside = new Uint8Array(nColumns * nRows);
  for (const [column, row] of places) inside[(north - row) * nColumns + column - west] = 1;
  const isInside = (column: number, row: number) =>
    column >= 0 && row >= 0 && column < nColumns && row < nRows
      ? inside[row * nColumns + column]
      : 0;

  /** `u` and `v` count cells from the north-west corner. */
  function metresInside(u: number, v: number): number {
    const [column, row] = [Math.floor(u), Math.floor(v)];
    const here = isInside(column, row);
    let nearest = FARTHEST_M;
    for (let dy = -1; dy <= 1; dy++) {
      for (let dx = -1; dx <= 1; dx++) {
        if (isInside(column + dx, row + dy) === here) continue;
        const east = dx && (dx > 0 ? column + 1 - u : u - column);
        const south = dy && (dy > 0 ? row + 1 - v : v - row);
        nearest = Math.min(nearest, Math.hypot(east * cellW, south * cellH));
      }
    }
    return here ? nearest : -nearest;
  }

  /** Most cells are, and so as deep as is told throughout. */
  function isFarFromBorder(column: number, row: number): boolean {
    const here = isInside(column, row);
    for (let dy = -1; dy <= 1; dy++) {
      for (let dx = -1; dx <= 1; dx++) {
        if (isInside(column + dx, row + dy) !== here) return false;
      }
    }
    return true;
  }

  const [w, h] = [nColumns * TEXELS_A_CELL, nRows * TEXELS_A_CELL];
  const halves = new Uint16Array(w * h);
  const farOutside = toHalf(-FARTHEST_M);
  for (let row = 0; row < nRows; row++) {
    for (let column = 0; column < nColumns; column++) {
      const isFar = isFarFromBorder(column, row);
      const far = isInside(column, row) ? FAR_INSIDE : farOutside;
      for (let j = row * TEXELS_A_CELL; j < (row + 1) * TEXELS_A_CELL; j++) {
        for (let i = column * TEXELS_A_CELL; i < (column + 1) * TEXELS_A_CELL; i++) {
          halves[j * w + i] = isFar
            ? far
            : toHalf(metresInside((i + 0.5) / TEXELS_A_CELL, (j + 0.5) / TEXELS_A_CELL));
        }
      }
    }
  }
  return { halves, w, h, rect: [x, z, nColumns * cellW, nRows * cellH] };
}

/** Whether all of a rectangle lies as deep inside as is told. */
export function isFarInside(
  { halves, w, h, rect: [x, z, width, depth] }: BorderRaster,
  [west, north, across, down]: WorldRect,
): boolean {
  // Between two texels, both count.
  const columnOf = (at: number) => Math.min(w - 1, Math.max(0, ((at - x) / width) * w - 0.5));
  const rowOf = (at: number) => Math.min(h - 1, Math.max(0, ((at - z) / depth) * h - 0.5));
  const [first, last] = [Math.floor(columnOf(west)), Math.ceil(columnOf(west + across))];
  const lastRow = Math.ceil(rowOf(north + down));
  for (let row = Math.floor(rowOf(north)); row <= lastRow; row++) {
    for (let column = first; column <= last; column++) {
      if (halves[row * w + column] !== FAR_INSIDE) return false;
    }
  }
  return true;
}
