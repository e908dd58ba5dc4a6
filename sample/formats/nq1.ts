// Writes the raster format that client/core/raster/nq1.ts reads.
import { gzipSync } from 'node:zlib';
import { HEADER_BYTES } from '../../client/core/raster/nq1.ts';

export interface Raster {
  w: number;
  h: number;
  /** Code 0 is no data, any other stands for (code - 1) * scale + offset. */
  frames: readonly (Uint8Array | Uint16Array)[];
  bits?: 8 | 16;
  /** 0 none, 1 left, 2 gradient. */
  spatial?: 0 | 1 | 2;
  /**
   * Guesses each code from the same place in the frame before; the first frame has none and falls
   * back on `spatial`.
   */
  temporal?: boolean;
  scale: number;
  offset: number;
}

/**
 * Stores each code as its difference from a guess. With 16 bits, all low bytes of a frame come
 * first, then all its high bytes.
 */
export function encodeNq1({
  w,
  h,
  frames,
  bits = 16,
  spatial = 2,
  temporal = false,
  scale,
  offset,
}: Raster): Uint8Array<ArrayBuffer> {
  const n = w * h;
  const planes = bits / 8;
  const data = new Uint8Array(HEADER_BYTES + frames.length * n * planes);
  const view = new DataView(data.buffer);
  data.set([0x4e, 0x51, 0x31, 0]);
  view.setUint16(4, w, true);
  view.setUint16(6, h, true);
  view.setUint16(8, frames.length, true);
  view.setUint8(10, bits);
  view.setUint8(11, spatial);
  view.setUint8(12, Number(temporal));
  view.setFloat64(16, scale, true);
  view.setFloat64(24, offset, true);
  const shift = 32 - bits;
  const mask = 2 ** bits - 1;
  frames.forEach((codes, f) => {
    const start = HEADER_BYTES + f * n * planes;
    const before = temporal && f > 0 ? frames[f - 1] : undefined;
    for (let k = 0; k < n; k++) {
      const guess = before ? before[k] : predict(codes, k, w, spatial);
      const residual = ((codes[k] - guess) << shift) >> shift; // within the code's width, signed
      // Small differences of either sign become small numbers: 0, -1, 1, -2 turn into 0, 1, 2, 3.
      // With 16 bits, 65535 after a guess of 0 wraps to -1 and is stored as 1.
      const zigzag = ((residual << 1) ^ (residual >> 31)) & mask;
      data[start + k] = zigzag;
      if (planes === 2) data[start + n + k] = zigzag >> 8;
    }
  });
  return data;
}

function predict(codes: ArrayLike<number>, k: number, w: number, spatial: number): number {
  if (spatial === 0 || k === 0) return 0;
  if (k % w === 0) return codes[k - w];
  if (spatial === 1 || k < w) return codes[k - 1];
  // With 11 on the left, 12 above and 10 diagonally between them, the guess is 13. It may leave
  // the code's range, which the shifts in `encodeNq1` wrap.
  return codes[k - 1] + codes[k - w] - codes[k - w - 1];
}

/** Gzip without a time stamp: the same bytes each time. */
export const gzipStill = (bytes: Uint8Array, level = 6): Buffer => gzipSync(bytes, { level });
