// The alpha half of ETC2 RGBA: one base value, and for each pixel one of eight distances from it.
import { pixel } from './block.ts';

/** Sixteen sets of distances upwards. Those downwards are each one longer: -1 - d. */
const DISTANCES: usize = memory.data<u8>([
  2, 5, 8, 14, 2, 6, 9, 12, 1, 4, 7, 12, 1, 3, 5, 12, 2, 5, 7, 11, 2, 6, 8, 10, 3, 6, 7, 10, 2, 4,
  7, 10, 1, 5, 7, 9, 1, 4, 7, 9, 1, 3, 7, 9, 1, 4, 6, 9, 2, 3, 6, 9, 0, 1, 2, 9, 3, 5, 7, 8, 2, 4,
  6, 8,
]);

/** The one set with a distance of nothing, which is its code 4. */
const LEVEL_SET: u64 = 13;
const ALL_LEVEL: u64 = 0x924924924924;

/** Codes 0 to 3 lead down, 4 to 7 up. */
function distance(set: i32, code: i32): i32 {
  const up = i32(load<u8>(DISTANCES + usize(set * 4 + (code & 3))));
  return code < 4 ? -1 - up : up;
}

/** Pixels are counted down the columns. */
function alphaAt(at: i32): i32 {
  return i32(f32x4.extract_lane(pixel(((at & 3) << 2) | (at >> 2)), 3));
}

export function encodeAlpha(out: usize): void {
  let least = 255;
  let most = 0;
  for (let i = 0; i < 16; i++) {
    least = min(least, alphaAt(i));
    most = max(most, alphaAt(i));
  }
  let best: u64 = (u64(least) << 56) | (1 << 52) | (LEVEL_SET << 48) | ALL_LEVEL;
  let bestError = least === most ? 0 : i32.MAX_VALUE;
  for (let set = 0; set < 16 && bestError > 0; set++) {
    const reach = distance(set, 7);
    const span = 2 * reach + 1;
    const times = max(1, min(15, (most - least + span - 1) / span));
    const base = max(0, min(255, (least + most + times) >> 1));
    let codes: u64 = 0;
    let error = 0;
    for (let i = 0; i < 16 && error < bestError; i++) {
      const alpha = alphaAt(i);
      let nearestMiss = 256;
      let nearestCode = 0;
      for (let code = 0; code < 8; code++) {
        const miss = abs(alpha - moved(base, distance(set, code) * times));
        if (miss >= nearestMiss) continue;
        nearestMiss = miss;
        nearestCode = code;
      }
      error += nearestMiss * nearestMiss;
      codes = (codes << 3) | u64(nearestCode);
    }
    if (error >= bestError) continue;
    bestError = error;
    best = (u64(base) << 56) | (u64(times) << 52) | (u64(set) << 48) | codes;
  }
  store<u64>(out, bswap(best));
}

function moved(base: i32, off: i32): i32 {
  return max(0, min(255, base + off));
}

/** Sets the alpha of pixels whose colour is there. */
export function decodeAlpha(block: usize, corner: usize, rowBytes: usize): void {
  const bits = bswap(load<u64>(block));
  const base = i32(bits >> 56);
  const times = i32(bits >> 52) & 15;
  const set = i32(bits >> 48) & 15;
  for (let i = 0; i < 16; i++) {
    const code = i32(bits >> (45 - 3 * i)) & 7;
    const at = corner + usize(i & 3) * rowBytes + (usize(i >> 2) << 2);
    store<u8>(at, moved(base, distance(set, code) * times), 3);
  }
}
