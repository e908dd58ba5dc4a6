// ETC colours: the block is cut into halves, side by side or one above the other. Each has one colour,
// and for each pixel one of four steps lighter or darker.
import { quantised, row, scaled, sum, sums, writePixel } from './block.ts';
import { decodePlanes, fitPlanes, nearSum, planesBlock } from './etc-plane.ts';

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

/** The columns of the three colours, laid out as their rows are. */
const COLUMNS: usize = memory.data(192, 16);

function turn(channel: i32): void {
  const top = v128.shuffle<f32>(row(channel, 0), row(channel, 1), 0, 4, 1, 5);
  const topEnd = v128.shuffle<f32>(row(channel, 0), row(channel, 1), 2, 6, 3, 7);
  const bottom = v128.shuffle<f32>(row(channel, 2), row(channel, 3), 0, 4, 1, 5);
  const bottomEnd = v128.shuffle<f32>(row(channel, 2), row(channel, 3), 2, 6, 3, 7);
  const at = COLUMNS + (usize(channel) << 6);
  v128.store(at, v128.shuffle<f32>(top, bottom, 0, 1, 4, 5));
  v128.store(at, v128.shuffle<f32>(top, bottom, 2, 3, 6, 7), 16);
  v128.store(at, v128.shuffle<f32>(topEnd, bottomEnd, 0, 1, 4, 5), 32);
  v128.store(at, v128.shuffle<f32>(topEnd, bottomEnd, 2, 3, 6, 7), 48);
}

/** Stacked halves are two rows each, halves side by side two columns. */
function line(isStacked: bool, channel: i32, at: i32): v128 {
  return isStacked ? row(channel, at) : v128.load(COLUMNS + (usize(channel * 4 + at) << 4));
}

let error: f32 = 0;

export function encodeEtc(out: usize): void {
  for (let channel = 0; channel < 3; channel++) turn(channel);
  const beside = encodeHalves(false);
  const besideError = error;
  const stacked = encodeHalves(true);
  const halvesError = min(error, besideError);
  let block = error < besideError ? stacked : beside;
  if (halvesError > 0 && fitPlanes() < halvesError) block = planesBlock();
  store<u64>(out, bswap(block));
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
  return scaled(
    sums(
      f32x4.add(line(isStacked, 0, half * 2), line(isStacked, 0, half * 2 + 1)),
      f32x4.add(line(isStacked, 1, half * 2), line(isStacked, 1, half * 2 + 1)),
      f32x4.add(line(isStacked, 2, half * 2), line(isStacked, 2, half * 2 + 1)),
      f32x4.splat(0),
    ),
    1.0 / 8.0,
  );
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

/** Adds to `error`. Answers the steps' pair in the upper 32 bits, the half's pixels in the lower ones. */
function encodeHalf(isStacked: bool, half: i32, colour: v128): u64 {
  const one = lighter(isStacked, half * 2, colour);
  const two = lighter(isStacked, half * 2 + 1, colour);
  const oneSize = f32x4.abs(one);
  const twoSize = f32x4.abs(two);
  let pair = 0;
  let change = f32.MAX_VALUE;
  for (let each = 0; each < 8; each++) {
    const eachChange = sum(f32x4.add(changeOf(each, oneSize), changeOf(each, twoSize)));
    if (eachChange >= change) continue;
    change = eachChange;
    pair = each;
  }
  error += change;
  const between = f32x4.splat(f32(smallStep(pair) + largeStep(pair)) * 1.5);
  const none = f32x4.splat(0);
  const large =
    pixelBits(isStacked, half * 2, f32x4.gt(oneSize, between)) |
    pixelBits(isStacked, half * 2 + 1, f32x4.gt(twoSize, between));
  const darker =
    pixelBits(isStacked, half * 2, f32x4.lt(one, none)) |
    pixelBits(isStacked, half * 2 + 1, f32x4.lt(two, none));
  return (u64(pair) << 32) | u64((darker << 16) | large);
}

/** How much lighter than the colour four pixels are, summed over the channels. Adds to `error`. */
function lighter(isStacked: bool, at: i32, colour: v128): v128 {
  const red = f32x4.sub(line(isStacked, 0, at), f32x4.splat(f32x4.extract_lane(colour, 0)));
  const green = f32x4.sub(line(isStacked, 1, at), f32x4.splat(f32x4.extract_lane(colour, 1)));
  const blue = f32x4.sub(line(isStacked, 2, at), f32x4.splat(f32x4.extract_lane(colour, 2)));
  error += sum(
    f32x4.add(f32x4.add(f32x4.mul(red, red), f32x4.mul(green, green)), f32x4.mul(blue, blue)),
  );
  return f32x4.add(f32x4.add(red, green), blue);
}

/** A bit for each pixel, counted down the columns as the standard does. */
function pixelBits(isStacked: bool, at: i32, isSet: v128): u32 {
  const four = u32(i32x4.bitmask(isSet));
  if (!isStacked) return four << (at * 4);
  return ((four & 1) | ((four & 2) << 3) | ((four & 4) << 6) | ((four & 8) << 9)) << at;
}

/** What the better step of a pair changes in four pixels' squared errors. */
function changeOf(pair: i32, lighter: v128): v128 {
  return f32x4.min(
    changeByStep(f32(smallStep(pair)), lighter),
    changeByStep(f32(largeStep(pair)), lighter),
  );
}

/** Each channel's error e becomes e - step: the squares change by 3 step² - 2 step (sum of e). */
function changeByStep(step: f32, lighter: v128): v128 {
  return scaled(f32x4.sub(f32x4.splat(3 * step), f32x4.add(lighter, lighter)), step);
}

/** False for the two kinds of block that are never written here. */
export function decodeEtc(block: usize, corner: usize, rowBytes: usize): bool {
  const head = bswap(load<u32>(block));
  const pixels = bswap(load<u32>(block, 4));
  if ((head & 2) !== 0) {
    if (!isInRange(head >> 24) || !isInRange(head >> 16)) return false;
    if (!isInRange(head >> 8)) {
      decodePlanes(head, pixels, corner, rowBytes);
      return true;
    }
  }
  const isStacked = (head & 1) !== 0;
  for (let bit = 0; bit < 16; bit++) {
    const x = bit >> 2;
    const y = bit & 3;
    const half = (isStacked ? y : x) >> 1;
    const pair = i32(head >> (half === 0 ? 5 : 2)) & 7;
    const step = ((pixels >> bit) & 1) !== 0 ? largeStep(pair) : smallStep(pair);
    const off = ((pixels >> (16 + bit)) & 1) !== 0 ? -step : step;
    let rgba: u32 = 0xff000000;
    for (let channel = 0; channel < 3; channel++) {
      const value = halfColour(head, half, channel) + off;
      rgba |= u32(max(0, min(255, value))) << (channel * 8);
    }
    writePixel(corner, rowBytes, x, y, rgba);
  }
  return true;
}

function isInRange(byte: u32): bool {
  return (nearSum(byte) & ~31) === 0;
}

function halfColour(head: u32, half: i32, channel: i32): i32 {
  const byte = (head >> (24 - channel * 8)) & 255;
  if ((head & 2) === 0) return i32(half === 0 ? byte >> 4 : byte & 15) * 17;
  const value = half === 0 ? i32(byte >> 3) : nearSum(byte);
  return (value << 3) | (value >> 2);
}
