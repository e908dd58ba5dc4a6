// S3TC DXT1: two colours of 5, 6 and 5 bits, and for each pixel one of four steps between them.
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

/** By steps from the first colour to the second, two bits each: their numbers are 0, 2, 3, 1. */
const STEP_CODES: u32 = 0b01_11_10_00;

let best: u64 = 0;
let bestError: f32 = 0;

export function encodeBc1(out: usize): void {
  bestError = f32.MAX_VALUE;
  fitLine();
  tryLine();
  if (bestError > 0 && refineLine()) tryLine();
  store<u64>(out, best);
}

function tryLine(): void {
  let first = pack(lineFrom);
  let second = pack(lineTo);
  // The other order means three steps and black.
  if (first < second) {
    const swap = first;
    first = second;
    second = swap;
  }
  const from = unpack(first);
  const axis = f32x4.sub(unpack(second), from);
  const perStep: f32 = first === second ? 0 : 3 / dot(axis, axis);
  let steps: u32 = 0;
  let error: f32 = 0;
  for (let i = 0; i < 16; i++) {
    const off = f32x4.sub(pixel(i), from);
    const step = max<f32>(0, min<f32>(3, nearest(dot(off, axis) * perStep)));
    const along = step * (1.0 / 3.0);
    const miss = f32x4.sub(off, scaled(axis, along));
    error += dot(miss, miss);
    steps |= ((STEP_CODES >> (u32(step) * 2)) & 3) << (i * 2);
    place(i, along);
  }
  if (error >= bestError) return;
  bestError = error;
  best = u64(first) | (u64(second) << 16) | (u64(steps) << 32);
}

function pack(colour: v128): u32 {
  const parts = quantised(colour, f32x4(31, 63, 31, 0));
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
