// Reads a tile's raster at a point with the very arithmetic of the ground's shader, so that what is
// told there is what is drawn.
import { decodeMsa, FINE_CREST, FINE_WALL, WALL } from './features.ts';

const clamp01 = (t: number) => Math.min(1, Math.max(0, t));

export interface TerrainReading {
  /** Degrees, `WALL`, or NaN for no data. */
  readonly msa: number;
  /** How much of the steep ground faces critical aspects, 0 to 1. */
  readonly aof: number;
  readonly mask: number;
}

/**
 * (u, v) runs from 0 to 1 from the north-west; `aofOf` answers how much of a mask is critical. What is
 * no data or a wall never blends with its neighbours: the nearest texel alone decides on it.
 */
export function interpTerrain(
  u8: Uint8Array,
  n: number,
  u: number,
  v: number,
  aofOf: (mask: number) => number,
  stride = n,
): TerrainReading {
  const last = n - 1;
  const px = clamp01(u) * last;
  const py = clamp01(v) * last;
  const nearest = (Math.floor(py + 0.5) * stride + Math.floor(px + 0.5)) * 2;
  const mask = u8[nearest + 1];
  if (u8[nearest] === 0) return { msa: Number.NaN, aof: 0, mask };
  if (u8[nearest] === 255) return { msa: WALL, aof: 0, mask };

  const [x0, y0] = [Math.floor(px), Math.floor(py)];
  const [fx, fy] = [px - x0, py - y0];
  let [weights, msa, aof] = [0, 0, 0];
  for (const [y, wy] of [
    [y0, 1 - fy],
    [Math.min(last, y0 + 1), fy],
  ]) {
    for (const [x, wx] of [
      [x0, 1 - fx],
      [Math.min(last, x0 + 1), fx],
    ]) {
      const at = (y * stride + x) * 2;
      const weight = wx * wy;
      if (u8[at] === 0 || u8[at] === 255 || !(weight > 0)) continue;
      weights += weight;
      msa += (weight * (u8[at] - 1)) / 4;
      aof += weight * aofOf(u8[at + 1]);
    }
  }
  return { msa: msa / weights, aof: aof / weights, mask };
}

export interface FineReading {
  readonly wall: boolean;
  readonly crest: boolean;
  /** Degrees, NaN for no data. */
  readonly slope: number;
}

/** The nearest sample of the fine block; `w` is the raster's width in texels. */
export function interpFine(
  u8: Uint8Array,
  w: number,
  fineY: number,
  fn: number,
  u: number,
  v: number,
): FineReading {
  const x = Math.floor(clamp01(u) * (fn - 1) + 0.5);
  const y = Math.floor(clamp01(v) * (fn - 1) + 0.5);
  const at = ((fineY + y) * w + x) * 2;
  const flags = u8[at];
  const slope = decodeMsa(u8[at + 1]);
  return { wall: (flags & FINE_WALL) !== 0, crest: (flags & FINE_CREST) !== 0, slope };
}
