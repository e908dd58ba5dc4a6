// The kind of ETC2 block for smooth ground such as snow: each channel is a plane through three values,
// at the first pixel, and four pixels to its right and below it.
import { row, sum, writePixel } from './block.ts';

/** The three values of each channel as they are coded. Green has 7 bits, the others 6. */
const CODES: usize = memory.data(36, 4);
const CORNER = 0;
const RIGHT = 1;
const BELOW = 2;

function code(channel: i32, point: i32): u32 {
  return load<u32>(CODES + (usize(channel * 3 + point) << 2));
}

function setCode(channel: i32, point: i32, value: f32): i32 {
  const most: f32 = channel === 1 ? 127 : 63;
  const steps = u32(nearest(max<f32>(0, min<f32>(255, value)) * (most / 255)));
  store<u32>(CODES + (usize(channel * 3 + point) << 2), steps);
  return expanded(channel, steps);
}

function expanded(channel: i32, steps: u32): i32 {
  return channel === 1 ? (steps << 1) | (steps >> 6) : (steps << 2) | (steps >> 4);
}

/** Finds the planes that suit the block best; answers the squared error. */
export function fitPlanes(): f32 {
  return fitPlane(0) + fitPlane(1) + fitPlane(2);
}

function fitPlane(channel: i32): f32 {
  const first = row(channel, 0);
  const second = row(channel, 1);
  const third = row(channel, 2);
  const fourth = row(channel, 3);
  // Places counted from the middle; their squares add up to 20 over the block.
  const places = f32x4(-1.5, -0.5, 0.5, 1.5);
  const outer = f32x4.sub(fourth, first);
  const inner = f32x4.sub(third, second);
  const columns = f32x4.add(f32x4.add(first, second), f32x4.add(third, fourth));
  const perColumn = sum(f32x4.mul(columns, places)) * (1.0 / 20.0);
  const perRow = (sum(outer) * 1.5 + sum(inner) * 0.5) * (1.0 / 20.0);
  const start = sum(columns) * (1.0 / 16.0) - 1.5 * (perColumn + perRow);

  const corner = setCode(channel, CORNER, start);
  const toRight = setCode(channel, RIGHT, start + 4 * perColumn) - corner;
  const toBelow = setCode(channel, BELOW, start + 4 * perRow) - corner;
  let errors = f32x4.splat(0);
  for (let y = 0; y < 4; y++) {
    const from = 4 * corner + y * toBelow + 2;
    const quarters = i32x4.add(
      i32x4.splat(from),
      i32x4.mul(i32x4.splat(toRight), i32x4(0, 1, 2, 3)),
    );
    const values = i32x4.max_s(
      i32x4.splat(0),
      i32x4.min_s(i32x4.splat(255), i32x4.shr_s(quarters, 2)),
    );
    const miss = f32x4.sub(row(channel, y), f32x4.convert_i32x4_s(values));
    errors = f32x4.add(errors, f32x4.mul(miss, miss));
  }
  return sum(errors);
}

/** The planes that were found last, highest byte first. */
export function planesBlock(): u64 {
  const red = code(0, CORNER);
  const green = code(1, CORNER);
  const blue = code(2, CORNER);
  let head =
    (red << 25) |
    ((green >> 6) << 24) |
    ((green & 63) << 17) |
    ((blue >> 5) << 16) |
    (((blue >> 3) & 3) << 11) |
    ((blue & 7) << 7) |
    ((code(0, RIGHT) >> 1) << 2) |
    2 |
    (code(0, RIGHT) & 1);
  // Read as two near colours, red and green must stay in their range and blue must leave it: that is
  // how a decoder tells this kind of block.
  if (nearSum(head >> 24) < 0) head |= 0x80000000;
  if (nearSum(head >> 16) < 0) head |= 0x800000;
  const isHigh = ((blue >> 3) & 3) + ((blue >> 1) & 3) > 3;
  head |= isHigh ? 0xe000 : 0x400;
  const tail =
    (code(1, RIGHT) << 25) |
    (code(2, RIGHT) << 19) |
    (code(0, BELOW) << 13) |
    (code(1, BELOW) << 6) |
    code(2, BELOW);
  return (u64(head) << 32) | u64(tail);
}

/** Five bits, and three that say how far the second colour is from them. */
export function nearSum(byte: u32): i32 {
  return i32((byte >> 3) & 31) + ((i32(byte & 7) ^ 4) - 4);
}

export function decodePlanes(head: u32, tail: u32, out: usize, rowBytes: usize): void {
  const red = (head >> 25) & 63;
  const green = ((head >> 18) & 64) | ((head >> 17) & 63);
  const blue = ((head >> 11) & 32) | ((head >> 8) & 24) | ((head >> 7) & 7);
  const rightRed = ((head >> 1) & 62) | (head & 1);
  for (let y = 0; y < 4; y++) {
    for (let x = 0; x < 4; x++) {
      const rgba =
        0xff000000 |
        planeAt(0, red, rightRed, (tail >> 13) & 63, x, y) |
        (planeAt(1, green, tail >> 25, (tail >> 6) & 127, x, y) << 8) |
        (planeAt(2, blue, (tail >> 19) & 63, tail & 63, x, y) << 16);
      writePixel(out, rowBytes, x, y, rgba);
    }
  }
}

function planeAt(channel: i32, corner: u32, right: u32, below: u32, x: i32, y: i32): u32 {
  const from = expanded(channel, corner);
  const toRight = expanded(channel, right) - from;
  const toBelow = expanded(channel, below) - from;
  return u32(max(0, min(255, (4 * from + x * toRight + y * toBelow + 2) >> 2)));
}
