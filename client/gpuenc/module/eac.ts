// The alpha half of ETC2 RGBA: one base value, and for each pixel one of eight distances from it.
import { largest, row, sum, valueAt } from './block.ts';

/** Sixteen sets of distances upwards. Those downwards are each one longer: -1 - d. */
const DISTANCES: usize = memory.data<u8>([
  2, 5, 8, 14, 2, 6, 9, 12, 1, 4, 7, 12, 1, 3, 5, 12, 2, 5, 7, 11, 2, 6, 8, 10, 3, 6, 7, 10, 2, 4,
  7, 10, 1, 5, 7, 9, 1, 4, 7, 9, 1, 3, 7, 9, 1, 4, 6, 9, 2, 3, 6, 9, 0, 1, 2, 9, 3, 5, 7, 8, 2, 4,
  6, 8,
]);

/** The one set with a distance of nothing, which is its code 4. */
const LEVEL_SET: u64 = 13;
/**
 * Code 4 is binary 100, repeated here for sixteen pixels at three bits each.
 */
const ALL_LEVEL: u64 = 0x924924924924;

/** Codes 0 to 3 lead down, 4 to 7 up. */
function distance(set: i32, code: i32): i32 {
  // Codes 0 and 4 share a table entry, as do 3 and 7: in set 0 these last give -15 and 14.
  const up = i32(load<u8>(DISTANCES + usize(set * 4 + (code & 3))));
  return code < 4 ? -1 - up : up;
}

/**
 * Encoder and decoder both clamp here, so the errors measured are those of the decoded values.
 */
function moved(base: i32, off: i32): i32 {
  return max(0, min(255, base + off));
}

/**
 * Reads the block that `readBlock` loaded and writes 8 bytes. Each set is tried with just one base
 * and multiplier, derived from the block's range.
 */
export function encodeAlpha(out: usize): void {
  const least = f32x4.min(f32x4.min(row(3, 0), row(3, 1)), f32x4.min(row(3, 2), row(3, 3)));
  const most = f32x4.max(f32x4.max(row(3, 0), row(3, 1)), f32x4.max(row(3, 2), row(3, 3)));
  const low = -i32(largest(f32x4.neg(least)));
  const high = i32(largest(most));
  if (low === high) {
    // With distance 0 the base comes back exactly. The swap puts the base into the first byte,
    // since WebAssembly stores the lowest byte first.
    store<u64>(out, bswap((u64(low) << 56) | (1 << 52) | (LEVEL_SET << 48) | ALL_LEVEL));
    return;
  }
  let set = 0;
  let base = 0;
  let times = 0;
  let leastError = f32.MAX_VALUE;
  for (let each = 0; each < 16; each++) {
    const span = 2 * distance(each, 7) + 1;
    // Rounded up so that the set reaches across the range unless 15 caps it. Values 100 to 200
    // with set 0: span 29, multiplier 4.
    const eachTimes = max(1, min(15, (high - low + span - 1) / span));
    // Half a multiplier above the middle, because the downward reach is one multiplier longer. In
    // that example the base is 152, reaching from 92 to 208.
    const eachBase = min(255, (low + high + eachTimes) >> 1);
    const error = errorOf(each, eachBase, eachTimes);
    if (error >= leastError) continue;
    leastError = error;
    set = each;
    base = eachBase;
    times = eachTimes;
  }
  const head = (u64(base) << 56) | (u64(times) << 52) | (u64(set) << 48);
  store<u64>(out, bswap(head | codesOf(set, base, times)));
}

function errorOf(set: i32, base: i32, times: i32): f32 {
  // More than two byte values can differ, so the first code always replaces it.
  let first = f32x4.splat(256);
  let second = first;
  let third = first;
  let fourth = first;
  for (let code = 0; code < 8; code++) {
    const value = f32x4.splat(f32(moved(base, times * distance(set, code))));
    first = f32x4.min(first, f32x4.abs(f32x4.sub(row(3, 0), value)));
    second = f32x4.min(second, f32x4.abs(f32x4.sub(row(3, 1), value)));
    third = f32x4.min(third, f32x4.abs(f32x4.sub(row(3, 2), value)));
    fourth = f32x4.min(fourth, f32x4.abs(f32x4.sub(row(3, 3), value)));
  }
  return sum(
    f32x4.add(
      f32x4.add(f32x4.mul(first, first), f32x4.mul(second, second)),
      f32x4.add(f32x4.mul(third, third), f32x4.mul(fourth, fourth)),
    ),
  );
}

function codesOf(set: i32, base: i32, times: i32): u64 {
  let codes: u64 = 0;
  for (let i = 0; i < 16; i++) {
    const alpha = i32(valueAt(3, i >> 2, i & 3));
    let miss = 256;
    let nearest = 0;
    for (let code = 0; code < 8; code++) {
      const codeMiss = abs(alpha - moved(base, times * distance(set, code)));
      if (codeMiss >= miss) continue;
      miss = codeMiss;
      nearest = code;
    }
    // The first pixel ends up in the highest three of the 48 bits, where `decodeAlpha` looks for
    // it.
    codes = (codes << 3) | u64(nearest);
  }
  return codes;
}

/** Sets the alpha of pixels whose colour is there. Pixels are counted down the columns. */
export function decodeAlpha(block: usize, corner: usize, rowBytes: usize): void {
  const bits = bswap(load<u64>(block));
  const base = i32(bits >> 56);
  const times = i32(bits >> 52) & 15;
  const set = i32(bits >> 48) & 15;
  for (let i = 0; i < 16; i++) {
    const code = i32(bits >> (45 - 3 * i)) & 7;
    const at = corner + usize(i & 3) * rowBytes + (usize(i >> 2) << 2);
    // Only the fourth byte is written. `decodeEtc` has to run first, because its pixels carry an
    // alpha of 255.
    store<u8>(at, moved(base, times * distance(set, code)), 3);
  }
}
