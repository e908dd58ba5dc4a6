// ASTC 4 x 4, of which two kinds of block are enough: opaque ones with eight steps between two colours,
// and ones with alpha and four steps. The ends have a byte a channel in both.
import { quantised, row, writePixel } from './block.ts';
import { chooseSteps, fitLine, lineFrom, lineTo, refineLine, stepAt } from './line.ts';

/** Kind of steps, then one partition, then the ends: RGB or RGBA from bit 13 on. */
const OPAQUE_HEAD: u64 = 0x53 | (8 << 13);
const ALPHA_HEAD: u64 = 0x42 | (12 << 13);
const HEAD_BITS: u64 = 17;

let bestLow: u64 = 0;
let bestHigh: u64 = 0;
let bestError: f32 = 0;

export function encodeAstc(out: usize): void {
  const isOpaque = isBlockOpaque();
  const lastStep: f32 = isOpaque ? 7 : 3;
  bestError = f32.MAX_VALUE;
  fitLine();
  tryLine(isOpaque, lastStep);
  if (bestError > 0 && refineLine(lastStep)) tryLine(isOpaque, lastStep);
  store<u64>(out, bestLow);
  store<u64>(out, bestHigh, 8);
}

function isBlockOpaque(): bool {
  const least = f32x4.min(f32x4.min(row(3, 0), row(3, 1)), f32x4.min(row(3, 2), row(3, 3)));
  return i32x4.all_true(f32x4.eq(least, f32x4.splat(255)));
}

function tryLine(isOpaque: bool, lastStep: f32): void {
  const most = f32x4.splat(255);
  let first = quantised(lineFrom, most);
  let second = quantised(lineTo, most);
  // The darker end first: the other order means another coding.
  if (rgbSum(first) > rgbSum(second)) {
    const swap = first;
    first = second;
    second = swap;
  }
  const error = chooseSteps(f32x4.convert_i32x4_s(first), f32x4.convert_i32x4_s(second), lastStep);
  if (error >= bestError) return;
  bestError = error;
  const stepBits = isOpaque ? 3 : 2;
  let steps: u64 = 0;
  for (let i = 0; i < 16; i++) steps = (steps << stepBits) | mirrored(stepAt(i), stepBits);
  const ends =
    endPair(first, second, 0) |
    (endPair(first, second, 1) << 16) |
    (endPair(first, second, 2) << 32) |
    (isOpaque ? 0 : endPair(first, second, 3) << 48);
  bestLow = (isOpaque ? OPAQUE_HEAD : ALPHA_HEAD) | (ends << HEAD_BITS);
  bestHigh = (ends >> (64 - HEAD_BITS)) | (steps << (64 - 16 * stepBits));
}

function rgbSum(colour: v128): i32 {
  return (
    i32x4.extract_lane(colour, 0) + i32x4.extract_lane(colour, 1) + i32x4.extract_lane(colour, 2)
  );
}

function endPair(first: v128, second: v128, channel: i32): u64 {
  const shift = channel * 8;
  return u64(((bytes(first) >> shift) & 255) | (((bytes(second) >> shift) & 255) << 8));
}

function bytes(colour: v128): u32 {
  return (
    i32x4.extract_lane(colour, 0) |
    (i32x4.extract_lane(colour, 1) << 8) |
    (i32x4.extract_lane(colour, 2) << 16) |
    (i32x4.extract_lane(colour, 3) << 24)
  );
}

/** Steps stand from the block's last bit downwards, each with its lowest bit first. */
function mirrored(step: u32, stepBits: i32): u32 {
  return (((step & 1) << 2) | (step & 2) | (step >> 2)) >> (3 - stepBits);
}

/** False for a block of any other kind. */
export function decodeAstc(block: usize, corner: usize, rowBytes: usize): bool {
  const low = load<u64>(block);
  const high = load<u64>(block, 8);
  const head = low & ((1 << HEAD_BITS) - 1);
  const isOpaque = head === OPAQUE_HEAD;
  if (!isOpaque && head !== ALPHA_HEAD) return false;
  const ends = (low >> HEAD_BITS) | (high << (64 - HEAD_BITS));
  const stepBits = isOpaque ? 3 : 2;
  const channels = isOpaque ? 3 : 4;
  for (let i = 0; i < 16; i++) {
    const place = u32(high >> (64 - (i + 1) * stepBits)) & ((1 << stepBits) - 1);
    const step = mirrored(place, stepBits);
    // In 64ths, as the standard rounds them.
    let weight = isOpaque ? (step << 3) | step : step * 21;
    if (weight > 32) weight++;
    let rgba: u32 = isOpaque ? 0xff000000 : 0;
    for (let channel = 0; channel < channels; channel++) {
      const pair = u32(ends >> (channel * 16));
      const from = ((pair & 255) << 8) | 0x80;
      const to = (pair & 0xff00) | 0x80;
      rgba |= ((from * (64 - weight) + to * weight + 32) >> 14) << (channel * 8);
    }
    writePixel(corner, rowBytes, i & 3, i >> 2, rgba);
  }
  return true;
}
