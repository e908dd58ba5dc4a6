// S3TC DXT1: two colours of 5, 6 and 5 bits, and for each pixel one of four steps between them.
import { quantised, writePixel } from './block.ts';
import { chooseSteps, fitLine, lineFrom, lineTo, meanColour, refineLine, stepAt } from './line.ts';

const LAST_STEP: f32 = 3;

let best: u64 = 0;
let bestError: f32 = 0;

export function encodeBc1(out: usize): void {
  bestError = f32.MAX_VALUE;
  fitLine();
  tryEnds(pack(lineFrom), pack(lineTo));
  if (bestError > 0 && refineLine(LAST_STEP)) tryEnds(pack(lineFrom), pack(lineTo));
  if (bestError > 0) tryMean();
  store<u64>(out, best);
}

/**
 * Ends whose first step is the mean, which that reaches in thirds of what the ends can tell apart. It
 * keeps snow from changing its hue from block to block.
 */
function tryMean(): void {
  const thirds = f32x4.nearest(
    f32x4.mul(meanColour(), f32x4(93.0 / 255.0, 189.0 / 255.0, 93.0 / 255.0, 0)),
  );
  const first = f32x4.floor(f32x4.div(f32x4.add(thirds, f32x4.splat(1)), f32x4.splat(3)));
  const second = f32x4.sub(thirds, f32x4.add(first, first));
  tryEnds(packed(i32x4.trunc_sat_f32x4_s(first)), packed(i32x4.trunc_sat_f32x4_s(second)));
}

function tryEnds(first: u32, second: u32): void {
  // The other order means three steps and black.
  if (first < second) {
    const swap = first;
    first = second;
    second = swap;
  }
  const error = chooseSteps(unpack(first), unpack(second), LAST_STEP);
  if (error >= bestError) return;
  bestError = error;
  let steps: u32 = 0;
  for (let i = 0; i < 16; i++) steps |= stepAt(i) << (i * 2);
  best = u64(first) | (u64(second) << 16) | (u64(codesOf(steps)) << 32);
}

/** From the first colour to the second the steps are numbered 0, 2, 3, 1. */
function codesOf(steps: u32): u32 {
  return ((steps ^ (steps << 1)) & 0xaaaaaaaa) | ((steps >> 1) & 0x55555555);
}

function pack(colour: v128): u32 {
  return packed(quantised(colour, f32x4(31, 63, 31, 0)));
}

function packed(parts: v128): u32 {
  return (
    (i32x4.extract_lane(parts, 0) << 11) |
    (i32x4.extract_lane(parts, 1) << 5) |
    i32x4.extract_lane(parts, 2)
  );
}

function red(packed: u32): u32 {
  return ((packed >> 8) & 0xf8) | (packed >> 13);
}
function green(packed: u32): u32 {
  return ((packed >> 3) & 0xfc) | ((packed >> 9) & 3);
}
function blue(packed: u32): u32 {
  return ((packed << 3) & 0xf8) | ((packed >> 2) & 7);
}

function unpack(packed: u32): v128 {
  return f32x4(f32(red(packed)), f32(green(packed)), f32(blue(packed)), 255);
}

export function decodeBc1(block: usize, corner: usize, rowBytes: usize): void {
  const first = u32(load<u16>(block));
  const second = u32(load<u16>(block, 2));
  const steps = load<u32>(block, 4);
  for (let i = 0; i < 16; i++) {
    const code = (steps >> (i * 2)) & 3;
    let rgb: u32 = 0;
    if (code === 0) rgb = mixed(first, second, 1, 0);
    else if (code === 1) rgb = mixed(first, second, 0, 1);
    else if (first > second) rgb = mixed(first, second, 4 - code, code - 1);
    else if (code === 2) rgb = mixed(first, second, 1, 1);
    writePixel(corner, rowBytes, i & 3, i >> 2, 0xff000000 | rgb);
  }
}

function mixed(first: u32, second: u32, a: u32, b: u32): u32 {
  const r = (red(first) * a + red(second) * b) / (a + b);
  const g = (green(first) * a + green(second) * b) / (a + b);
  const bl = (blue(first) * a + blue(second) * b) / (a + b);
  return r | (g << 8) | (bl << 16);
}
