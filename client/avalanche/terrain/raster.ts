// The raster of one height tile: the features on the model's lattice, and below them, where the tile
// is finer, walls and crests at its own detail. One texture for both, since the ground's shader has no
// place for another. Two bytes a texel, by rows from the north.
import { coarseGrid, encodeMsa, type FeatureGrid, fineGrid, msaGrid } from './features.ts';
import { decimate2, modelSteps, padFor } from './lattice.ts';

/** Texel i of a block's side lies at i / (n - 1) of the tile. */
export interface PackedRaster {
  readonly u8: Uint8Array<ArrayBuffer>;
  readonly w: number;
  readonly h: number;
  /** The fine block's first row, -1 for none. */
  readonly fineY: number;
}

export interface TileRaster {
  readonly ter: Uint8Array<ArrayBuffer>;
  readonly w: number;
  readonly h: number;
  readonly fineY: number;
  /** Texels on a side: on the model's lattice, and of the fine block (0 for none). */
  readonly n: number;
  readonly fn: number;
  /** Halvings between the two. */
  readonly steps: number;
  readonly msa: Float32Array;
  readonly mask: Uint8Array;
  readonly own: Float32Array;
  readonly walls: number;
  readonly slabless: number;
  readonly fineWalls: number;
  readonly fineCrests: number;
}

/** `blob` and `fine` are nb x nb and nf x nf texels; `nf` is 0 without a fine block. */
function packTerrain(
  blob: Uint8Array<ArrayBuffer>,
  nb: number,
  fine: Uint8Array | null,
  nf: number,
): PackedRaster {
  if (!fine || nf === 0) return { u8: blob, w: nb, h: nb, fineY: -1 };
  const w = Math.max(nb, nf);
  const u8 = new Uint8Array(w * (nb + nf) * 2);
  copyBlock(blob, nb, u8, w, 0);
  copyBlock(fine, nf, u8, w, nb);
  return { u8, w, h: nb + nf, fineY: nb };
}

function copyBlock(from: Uint8Array, n: number, to: Uint8Array, w: number, firstRow: number): void {
  for (let y = 0; y < n; y++) {
    to.set(from.subarray(y * n * 2, (y + 1) * n * 2), (firstRow + y) * w * 2);
  }
}

/**
 * `Hn` is W x W metres, NaN for no data, of which `pn` on each side belong to the neighbours; `rs`
 * multiplies `dz` in each of its rows. Throws when that margin is too thin for the mode.
 */
export function terrainFromBlock(
  Hn: Float32Array,
  W: number,
  pn: number,
  mode: string,
  dx: number,
  dz: number,
  rs?: Float32Array | null,
): TileRaster {
  const tileSide = W - 2 * pn;
  const steps = mode === 'coarse' ? 0 : modelSteps(dx, dz);
  const m = 2 ** steps;
  const need = mode === 'coarse' ? 2 : padFor(m * dx, m * dz);
  const margin = pn / m;
  if (margin < need || !Number.isInteger(margin)) {
    throw new Error(`terrain block margin ${margin} < ${need} (${steps} steps)`);
  }
  let block = { H: Hn, w: W, h: W };
  for (let step = 0; step < steps; step++) block = decimate2(block.H, block.w, block.h);

  const n = Math.floor((tileSide - 1) / m) + 1;
  const side = n + 2 * need;
  const spare = margin - need;
  if (side + spare > block.w || side > block.h) {
    const size = `${block.w} x ${block.h}`;
    throw new Error(`terrain block ${size} too small for ${side} + ${spare} (${steps} steps)`);
  }
  const heights = cutOut(block.H, block.w, spare, side);
  const factors = rs && Float32Array.from({ length: side }, (_, r) => rowAt(rs, (r + spare) * m));
  const features =
    mode === 'coarse'
      ? coarseGrid(heights, side, side, need, dx, dz, factors)
      : msaGrid(heights, side, side, need, m * dx, m * dz, undefined, factors);

  const fine = steps > 0 ? fineBlock(Hn, W, pn, dx, dz, rs) : null;
  const { u8, w, h, fineY } = packTerrain(
    blobBytes(features),
    n,
    fine?.bytes ?? null,
    fine?.n ?? 0,
  );
  const { msa, mask, own, walls, slabless } = features;
  return {
    ter: u8,
    w,
    h,
    fineY,
    n,
    fn: fine?.n ?? 0,
    steps,
    msa,
    mask,
    own,
    walls,
    slabless,
    fineWalls: fine?.walls ?? 0,
    fineCrests: fine?.crests ?? 0,
  };
}

const rowAt = (rs: Float32Array, row: number) => rs[Math.min(rs.length - 1, row)];

/** The square window of `side` samples from (first, first). */
function cutOut(H: Float32Array, W: number, first: number, side: number): Float32Array {
  if (first === 0 && side === W) return H;
  const out = new Float32Array(side * side);
  for (let y = 0; y < side; y++) {
    const from = (first + y) * W + first;
    out.set(H.subarray(from, from + side), y * side);
  }
  return out;
}

function blobBytes({ msa, mask }: FeatureGrid): Uint8Array<ArrayBuffer> {
  return interleave(encodeMsa(msa), mask);
}

/** The tile at its own detail, with the one sample around it that slopes need. */
function fineBlock(
  Hn: Float32Array,
  W: number,
  pn: number,
  dx: number,
  dz: number,
  rs?: Float32Array | null,
) {
  const n = W - 2 * pn;
  const side = n + 2;
  const factors = rs && Float32Array.from({ length: side }, (_, r) => rowAt(rs, r + pn - 1));
  const fine = fineGrid(cutOut(Hn, W, pn - 1, side), side, side, 1, dx, dz, factors);
  return { n, bytes: interleave(fine.flags, fine.slope), walls: fine.walls, crests: fine.crests };
}

function interleave(r: Uint8Array, g: Uint8Array): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(r.length * 2);
  for (let i = 0; i < r.length; i++) {
    bytes[2 * i] = r[i];
    bytes[2 * i + 1] = g[i];
  }
  return bytes;
}
