// The heights of all ground in a window as one grid, over which light can be followed. Pure. Row 0 is
// north, column 0 west; a sample stands for the middle of its square.
import type { Frame } from '../geo/frame.ts';
import { lat2v, nid } from '../geo/mercator.ts';
import type { HeightsEntry } from '../merc/heights/heights-entry.ts';
import type { ShadowWindow } from './shadow-window.ts';

export type MosaicTile = Pick<HeightsEntry, 'z' | 'x' | 'y' | 'N' | 'h' | 'rect' | 'dead'>;

/** Rows between two moments at which the work may rest. */
const ROWS_AT_ONCE = 16;
/** Texels between two heights, at least: finer ones would only be skipped over. */
const FINEST = 0.6;

function isIn({ rect: [x, z, width, depth], N, dead }: MosaicTile, w: ShadowWindow, pitch: number) {
  return (
    !dead &&
    width / N >= FINEST * pitch &&
    x < w.x0 + w.S &&
    x + width > w.x0 &&
    z < w.z0 + w.S &&
    z + depth > w.z0
  );
}

/** Changes with the window, and with the tiles that its N x N texels are made of, in whatever order. */
export function mercMosaicSignature(
  tiles: Iterable<MosaicTile>,
  w: ShadowWindow,
  N: number,
): string {
  let count = 0;
  let sum = 0;
  for (const tile of tiles) {
    if (!isIn(tile, w, w.S / N)) continue;
    count++;
    sum += (nid(tile.z, tile.x, tile.y) % 999_983) ** 2;
  }
  return [w.x0, w.z0, w.S, count, sum].join();
}

/**
 * Writes N x N metres into `dst`, NaN where no ground is loaded; where tiles overlap the finer heights
 * stand. It takes some 15 ms on a fast machine, so it rests every few rows.
 */
export function* mosaicSteps(
  dst: Float32Array,
  N: number,
  w: ShadowWindow,
  tiles: Iterable<MosaicTile>,
  frame: Frame,
): Generator<void, void> {
  dst.fill(Number.NaN);
  const pitch = w.S / N;
  const found = [...tiles].filter((tile) => isIn(tile, w, pitch)).sort((a, b) => b.z - a.z);
  const rowV = Float64Array.from({ length: N }, (_, j) =>
    lat2v(frame.toGeo(0, w.z0 + (j + 0.5) * pitch)[1]),
  );
  let missing = N * N;
  for (const { z, y, rect, N: cells, h } of found) {
    if (missing === 0) return;
    const [firstI, endI] = range(rect[0], rect[2], w.x0, pitch, N);
    const [firstJ, endJ] = range(rect[1], rect[3], w.z0, pitch, N);
    for (let j = firstJ; j < endJ; j++) {
      // Tiles are linear in Mercator rows, the window in latitude.
      const fz = clamp((rowV[j] * 2 ** z - y) * cells, cells);
      const row = Math.min(cells - 1, Math.floor(fz));
      const south = fz - row;
      for (let i = firstI; i < endI; i++) {
        const to = j * N + i;
        if (!Number.isNaN(dst[to])) continue; // finer heights are there
        const fx = clamp(((w.x0 + (i + 0.5) * pitch - rect[0]) / rect[2]) * cells, cells);
        const column = Math.min(cells - 1, Math.floor(fx));
        const at = row * (cells + 1) + column;
        const k = fx - column;
        const north = h[at] + (h[at + 1] - h[at]) * k;
        const below = h[at + cells + 1] + (h[at + cells + 2] - h[at + cells + 1]) * k;
        const metres = north + (below - north) * south;
        if (Number.isNaN(metres)) continue;
        dst[to] = metres;
        missing--;
      }
      if (j % ROWS_AT_ONCE === 0) yield;
    }
  }
}

const clamp = (value: number, most: number) => Math.min(most, Math.max(0, value));

/** The samples whose middles lie between `from` and `from + length`. */
function range(from: number, length: number, origin: number, pitch: number, N: number) {
  const index = (at: number) => clamp(Math.ceil((at - origin) / pitch - 0.5), N);
  return [index(from), index(from + length)] as const;
}

/** All of it in one go. */
export function mercMosaicHeights(...of: Parameters<typeof mosaicSteps>): void {
  const steps = mosaicSteps(...of);
  while (!steps.next().done);
}
