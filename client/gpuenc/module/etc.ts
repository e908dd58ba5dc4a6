// ETC colours: the block is cut into halves, side by side or one above the other. Each has one colour,
// and for each pixel one of four steps lighter or darker.
import { pixel, quantised, scaled, writePixel } from './block.ts';

/** Eight pairs of a small and a large step. */
const STEPS: usize = memory.data<u8>([
  2, 8, 5, 17, 9, 29, 13, 42, 18, 60, 24, 80, 33, 106, 47, 183,
]);

function smallStep(pair: i32): i32 {
  return i32(load<u8>(STEPS + usize(pair * 2)));
}

function largeStep(pair: i32): i32 {
  return i32(load<u8>(STEPS + usize(pair * 2), 1));
}

/** Place by rows of a half's pixel. Stacked halves are rows 0 and 1, and 2 and 3. */
function placeInHalf(isStacked: bool, half: i32, at: i32): i32 {
  return isStacked ? half * 8 + at : ((at >> 1) << 2) | (half * 2 + (at & 1));
}

let error: f32 = 0;

export function encodeEtc(out: usize): void {
  const beside = encodeHalves(false);
  const besideError = error;
  if (besideError === 0) {
    store<u64>(out, bswap(beside));
    return;
  }
  const stacked = encodeHalves(true);
  store<u64>(out, bswap(error < besideError ? stacked : beside));
}

/** Leaves the squared error in `error`. */
function encodeHalves(isStacked: bool): u64 {
  const first = mean(isStacked, 0);
  const second = mean(isStacked, 1);
  const fine = f32x4(31, 31, 31, 0);
  let a = quantised(first, fine);
  let b = quantised(second, fine);
  const apart = i32x4.sub(b, a);
  const isNear = !v128.any_true(
    v128.or(i32x4.gt_s(apart, i32x4.splat(3)), i32x4.lt_s(apart, i32x4.splat(-4))),
  );
  let head: u64 = isStacked ? 1 : 0;
  if (isNear) {
    // Five bits for the first colour, three for how far the second is from it.
    head |= 2 | (packed(a, 27) | packed(v128.and(apart, i32x4.splat(7)), 24));
    a = v128.or(i32x4.shl(a, 3), i32x4.shr_u(a, 2));
    b = v128.or(i32x4.shl(b, 3), i32x4.shr_u(b, 2));
  } else {
    const coarse = f32x4(15, 15, 15, 0);
    a = quantised(first, coarse);
    b = quantised(second, coarse);
    head |= packed(a, 28) | packed(b, 24);
    a = i32x4.mul(a, i32x4.splat(17));
    b = i32x4.mul(b, i32x4.splat(17));
  }
  error = 0;
  const low = encodeHalf(isStacked, 0, f32x4.convert_i32x4_s(a));
  const high = encodeHalf(isStacked, 1, f32x4.convert_i32x4_s(b));
  const pairs = ((low >> 32) << 5) | ((high >> 32) << 2);
  return ((head | pairs) << 32) | ((low | high) & 0xffffffff);
}

function mean(isStacked: bool, half: i32): v128 {
  let sum = f32x4.splat(0);
  for (let i = 0; i < 8; i++) sum = f32x4.add(sum, pixel(placeInHalf(isStacked, half, i)));
  return scaled(sum, 1.0 / 8.0);
}

/** Red at the given bit, green and blue a byte lower each. */
function packed(colour: v128, shift: i32): u64 {
  return (
    u64(
      (i32x4.extract_lane(colour, 0) << shift) |
        (i32x4.extract_lane(colour, 1) << (shift - 8)) |
        (i32x4.extract_lane(colour, 2) << (shift - 16)),
    ) & 0xffffffff
  );
}

/** How much lighter each pixel of the half is than its colour: the sum over three channels. */
const LIGHTER: usize = memory.data(32, 16);

/** Adds to `error`. Answers the steps' pair in the upper 32 bits, the half's pixels in the lower ones. */
function encodeHalf(isStacked: bool, half: i32, colour: v128): u64 {
  let squares = f32x4.splat(0);
  for (let i = 0; i < 8; i++) {
    const off = f32x4.sub(pixel(placeInHalf(isStacked, half, i)), colour);
    squares = f32x4.add(squares, f32x4.mul(off, off));
    store<f32>(LIGHTER + (usize(i) << 2), channelSum(off));
  }
  const firstFour = f32x4.abs(v128.load(LIGHTER));
  const lastFour = f32x4.abs(v128.load(LIGHTER, 16));
  let pair = 0;
  let gain: f32 = f32.MAX_VALUE;
  for (let each = 0; each < 8; each++) {
    const gains = f32x4.add(gainOf(each, firstFour), gainOf(each, lastFour));
    const sum = channelSum(gains) + f32x4.extract_lane(gains, 3);
    if (sum >= gain) continue;
    gain = sum;
    pair = each;
  }
  error += channelSum(squares) + gain;
  const between = f32(smallStep(pair) + largeStep(pair)) * 1.5;
  let pixels: u64 = 0;
  for (let i = 0; i < 8; i++) {
    const lighter = load<f32>(LIGHTER + (usize(i) << 2));
    const at = placeInHalf(isStacked, half, i);
    // The standard counts down the columns.
    const bit = ((at & 3) << 2) | (at >> 2);
    if (abs(lighter) > between) pixels |= 1 << bit;
    if (lighter < 0) pixels |= 0x10000 << bit;
  }
  return (u64(pair) << 32) | pixels;
}

/** What the better step of a pair changes in four pixels' squared errors. */
function gainOf(pair: i32, lighter: v128): v128 {
  return f32x4.min(
    gainOfStep(f32(smallStep(pair)), lighter),
    gainOfStep(f32(largeStep(pair)), lighter),
  );
}

/** Each channel's error e becomes e - step: the squares change by 3 step² - 2 step (sum of e). */
function gainOfStep(step: f32, lighter: v128): v128 {
  return scaled(f32x4.sub(f32x4.splat(3 * step), f32x4.add(lighter, lighter)), step);
}

function channelSum(colour: v128): f32 {
  return (
    f32x4.extract_lane(colour, 0) + f32x4.extract_lane(colour, 1) + f32x4.extract_lane(colour, 2)
  );
}

/** False for the kinds of block that only ETC2 has. */
export function decodeEtc(block: usize, corner: usize, rowBytes: usize): bool {
  const head = bswap(load<u32>(block));
  const pixels = bswap(load<u32>(block, 4));
  const isStacked = (head & 1) !== 0;
  for (let half = 0; half < 2; half++) {
    const pair = i32(head >> (half === 0 ? 5 : 2)) & 7;
    for (let i = 0; i < 8; i++) {
      const at = placeInHalf(isStacked, half, i);
      const bit = ((at & 3) << 2) | (at >> 2);
      const step = ((pixels >> bit) & 1) !== 0 ? largeStep(pair) : smallStep(pair);
      const off = ((pixels >> (16 + bit)) & 1) !== 0 ? -step : step;
      let rgba: u32 = 0xff000000;
      for (let channel = 0; channel < 3; channel++) {
        const value = halfColour(head, half, channel);
        if (value < 0) return false;
        rgba |= u32(max(0, min(255, value + off))) << (channel * 8);
      }
      writePixel(corner, rowBytes, at & 3, at >> 2, rgba);
    }
  }
  return true;
}

/** -1 when the second colour leaves its range, which marks another kind of block. */
function halfColour(head: u32, half: i32, channel: i32): i32 {
  const byte = i32(head >> (24 - channel * 8)) & 255;
  if ((head & 2) === 0) return (half === 0 ? byte >> 4 : byte & 15) * 17;
  const apart = ((byte & 7) ^ 4) - 4;
  const value = (byte >> 3) + (half === 0 ? 0 : apart);
  return value < 0 || value > 31 ? -1 : (value << 3) | (value >> 2);
}
