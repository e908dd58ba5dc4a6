// The avalanche terrain of a route's own height grid, by the rules that colour the map.
import { coarseGrid, msaGrid, NO_SLAB_MSA, SLAB_MAX_DEG } from '../terrain/features.ts';
import { padFor } from '../terrain/lattice.ts';
import type { FallGrid } from './fall-line.ts';

/** Heights farther apart than this hold no disc of samples. */
const COARSE_M = 20;
const COARSE_PAD = 2;

export interface RouteGrid extends FallGrid {
  /** World metres of the north-west sample: x east, z south. */
  readonly x0: number;
  readonly z0: number;
  /** Metres by rows from the north, NaN for no data. */
  readonly H: Float32Array;
  /** "10 m" or "30 m". */
  readonly res: string;
}

export interface RouteFeatures {
  /** Degrees, NaN for no data, `NO_SLAB_MSA` where the ground is too steep for a slab. */
  readonly msa: Float32Array;
  readonly mask: Uint8Array;
  readonly own: Float32Array;
  readonly coarse: boolean;
}

export function gridFeatures({ w, h, dx, dz, H }: RouteGrid): RouteFeatures {
  const coarse = dx > COARSE_M;
  const pad = coarse ? COARSE_PAD : padFor(dx, dz);
  const [W, Hh] = [w + 2 * pad, h + 2 * pad];
  const padded = new Float32Array(W * Hh).fill(Number.NaN);
  for (let y = 0; y < h; y++) padded.set(H.subarray(y * w, (y + 1) * w), (y + pad) * W + pad);
  const grid = coarse
    ? coarseGrid(padded, W, Hh, pad, dx, dz)
    : msaGrid(padded, W, Hh, pad, dx, dz);
  const msa = grid.msa.map((degrees, k) => (grid.own[k] >= SLAB_MAX_DEG ? NO_SLAB_MSA : degrees));
  return { msa, mask: grid.mask, own: grid.own, coarse };
}
