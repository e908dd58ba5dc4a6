// Squares of heights with more samples along their sides than their files have, or fewer. Pure.
import type { NqDecodeResult } from './nq1.ts';

/** Codes between the samples of a square; 0 beside a sample without data. */
function codesOn(side: number, codes: ArrayLike<number>, w: number): Float32Array {
  const scale = (w - 1) / (side - 1);
  const places = Array.from({ length: side }, (_, i) => {
    const at = Math.min(w - 2, Math.floor(i * scale));
    return { at, t: i * scale - at };
  });
  const onto = new Float32Array(side * side);
  for (let r = 0; r < side; r++) {
    const { at: row, t: tz } = places[r]!;
    for (let c = 0; c < side; c++) {
      const { at: column, t: tx } = places[c]!;
      const i = row * w + column;
      const a = codes[i]!;
      const b = codes[i + 1]!;
      const d = codes[i + w]!;
      const e = codes[i + w + 1]!;
      if (a && b && d && e) {
        onto[r * side + c] = (1 - tz) * ((1 - tx) * a + tx * b) + tz * ((1 - tx) * d + tx * e);
      }
    }
  }
  return onto;
}

/** The first frame in whole codes, `side` samples a side. */
export function resampled<Raster extends Pick<NqDecodeResult, 'w' | 'frames'>>(
  raster: Raster,
  side: number,
) {
  const { w, frames } = raster;
  if (w < 2 || w === side) return raster;
  const codes = codesOn(side, frames[0]!, w);
  const whole = new Uint16Array(codes.length);
  for (let i = 0; i < codes.length; i++) whole[i] = codes[i]! + 0.5;
  return { ...raster, w: side, h: side, frames: [whole], filedW: w };
}
