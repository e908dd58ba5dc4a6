// The heights of all drawn ground in a window as one grid, over which light can be followed. Pure. Row 0 is
// north, column 0 west; a sample stands for the middle of its square.
import type { Frame } from '../geo/frame.ts';
import { lat2v } from '../geo/mercator.ts';
import type { MercNode } from '../merc/node.ts';
import type { ShadowWindow } from './shadow-window.ts';

export type MosaicNode = Pick<MercNode, 'z' | 'rect' | 'hRect'> & {
  readonly hSrc: Pick<MercNode['hSrc'], 'z' | 'x' | 'y' | 'N' | 'h' | 'dead'>;
};

/** Lowest and highest metre written; both 0 where there is no ground. */
export interface MosaicSpan {
  readonly lo: number;
  readonly hi: number;
}

/** Rows between two moments at which the work may rest. */
const ROWS_AT_ONCE = 16;

function isIn({ rect: [x, z, width, depth], hSrc }: MosaicNode, { x0, z0, S }: ShadowWindow) {
  return (
    x <= x0 + S &&
    x + width >= x0 &&
    z <= z0 + S &&
    z + depth >= z0 &&
    !hSrc.dead &&
    hSrc.h.length > 0
  );
}

/** Changes with the window, and with every node that comes, goes or gets other heights in it. */
export function mercMosaicSignature(nodes: Iterable<MosaicNode>, w: ShadowWindow): string {
  let count = 0;
  let sum = 0;
  for (const node of nodes) {
    if (!isIn(node, w)) continue;
    const { z, x, y } = node.hSrc;
    count++;
    sum = (31 * sum + 17 * z + ((x + 3 * y + Math.trunc(node.rect[0])) | 0)) % 1e9;
  }
  return `m:${[w.x0, w.z0, w.S, count, sum].join()}`;
}

/**
 * Writes N x N metres into `dst`, NaN where no ground is loaded; where nodes overlap the finer heights
 * stand. It takes some 15 ms on a fast machine, so it rests every few rows.
 */
export function* mosaicSteps(
  dst: Float32Array,
  N: number,
  w: ShadowWindow,
  nodes: Iterable<MosaicNode>,
  frame: Frame,
): Generator<void, MosaicSpan> {
  dst.fill(Number.NaN);
  const found = [...nodes]
    .filter((node) => isIn(node, w))
    .sort((a, b) => a.hSrc.z - b.hSrc.z || a.z - b.z);
  const pitch = w.S / N;
  const rowV = Float64Array.from({ length: N }, (_, j) =>
    lat2v(frame.toGeo(0, w.z0 + (j + 0.5) * pitch)[1]),
  );
  let [lo, hi] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  for (const { rect, hRect, hSrc } of found) {
    const [left, , share] = hRect;
    const { N: cells, h } = hSrc;
    const [firstI, endI] = range(rect[0], rect[2], w.x0, pitch, N);
    const [firstJ, endJ] = range(rect[1], rect[3], w.z0, pitch, N);
    for (let j = firstJ; j < endJ; j++) {
      // Tiles are linear in Mercator rows, the window in latitude.
      const fz = clamp((rowV[j] * 2 ** hSrc.z - hSrc.y) * cells, cells);
      const row = Math.min(cells - 1, Math.floor(fz));
      const south = fz - row;
      for (let i = firstI; i < endI; i++) {
        const east = (w.x0 + (i + 0.5) * pitch - rect[0]) / rect[2];
        const fx = clamp((left + east * share) * cells, cells);
        const column = Math.min(cells - 1, Math.floor(fx));
        const at = row * (cells + 1) + column;
        const k = fx - column;
        const north = h[at] + (h[at + 1] - h[at]) * k;
        const below = h[at + cells + 1] + (h[at + cells + 2] - h[at + cells + 1]) * k;
        const metres = north + (below - north) * south;
        if (Number.isNaN(metres)) continue;
        dst[j * N + i] = metres;
        if (metres < lo) lo = metres;
        if (metres > hi) hi = metres;
      }
      if (j % ROWS_AT_ONCE === 0) yield;
    }
  }
  return lo <= hi ? { lo, hi } : { lo: 0, hi: 0 };
}

const clamp = (value: number, most: number) => Math.min(most, Math.max(0, value));

/** The samples whose middles lie between `from` and `from + length`. */
function range(from: number, length: number, origin: number, pitch: number, N: number) {
  const index = (at: number) => clamp(Math.ceil((at - origin) / pitch - 0.5), N);
  return [index(from), index(from + length)] as const;
}

/** All of it in one go. */
export function mercMosaicHeights(...of: Parameters<typeof mosaicSteps>): MosaicSpan {
  const steps = mosaicSteps(...of);
  for (;;) {
    const step = steps.next();
    if (step.done) return step.value;
  }
}
