// ASTC 4 x 4, of which two kinds of block are enough: opaque ones with eight steps between two colours,
// and ones with alpha and four steps. The ends have a byte a channel in both.
import {
  dot,
  fitLine,
  lineFrom,
  lineTo,
  pixel,
  place,
  quantised,
  refineLine,
  scaled,
  writePixel,
} from './block.ts';

/** Kind of steps, then one partition, then the ends: RGB or RGBA from bit 13 on. */
const OPAQUE_HEAD: u64 = 0x53 | (8 << 13);
const ALPHA_HEAD: u64 = 0x42 | (12 << 13);
const HEAD_BITS: u64 = 17;

let bestLow: u64 = 0;
let bestHigh: u64 = 0;
let bestError: f32 = 0;

export function encodeAstc(out: usize): void {
  let isOpaque = true;
  for (let i = 0; i < 16; i++) isOpaque = isOpaque && f32x4.extract_lane(pixel(i), 3) === 255;
  bestError = f32.MAX_VALUE;
  fitLine();
  tryLine(isOpaque);
  if (bestError > 0 && refineLine()) tryLine(isOpaque);
  store<u64>(out, bestLow);
  store<u64>(out, bestHigh, 8);
}

function tryLine(isOpaque: bool): void {
  const most = f32x4.splat(255);
  let first = quantised(lineFrom, most);
  let second = quantised(lineTo, most);
  // The darker end first: the other order means another coding.
  if (rgbSum(first) > rgbSum(second)) {
    const swap = first;
    first = second;
    second = swap;
  }
  const from = f32x4.convert_i32x4_s(first);
  const axis = f32x4.sub(f32x4.convert_i32x4_s(second), from);
  const length2 = dot(axis, axis);
  const lastStep: f32 = isOpaque ? 7 : 3;
  const stepBits = isOpaque ? 3 : 2;
  const perStep: f32 = length2 === 0 ? 0 : lastStep / length2;
  let steps: u64 = 0;
  let error: f32 = 0;
  for (let i = 0; i < 16; i++) {
    const off = f32x4.sub(pixel(i), from);
    const step = max<f32>(0, min<f32>(lastStep, nearest(dot(off, axis) * perStep)));
    const along = step / lastStep;
    const miss = f32x4.sub(off, scaled(axis, along));
    error += dot(miss, miss);
    steps |= u64(mirrored(u32(step), stepBits)) << (64 - (i + 1) * stepBits);
    place(i, along);
  }
  if (error >= bestError) return;
  bestError = error;
  const ends =
    endPair(first, second, 0) |
    (endPair(first, second, 1) << 16) |
    (endPair(first, second, 2) << 32) |
    (isOpaque ? 0 : endPair(first, second, 3) << 48);
  bestLow = (isOpaque ? OPAQUE_HEAD : ALPHA_HEAD) | (ends << HEAD_BITS);
  bestHigh = (ends >> (64 - HEAD_BITS)) | steps;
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
