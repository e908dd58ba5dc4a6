// The 4 x 4 pixels at work, and the line through colour space that the formats with two end colours
// start from. A colour is a vector of red, green, blue and alpha from 0 to 255.

/** Rows from the top, 16 bytes a pixel. */
const PIXELS: usize = memory.data(256, 16);

export function pixel(at: i32): v128 {
  return v128.load(PIXELS + (usize(at) << 4));
}

export function colourAt(rgba: usize): v128 {
  const halfWords = i16x8.extend_low_i8x16_u(i32x4.splat(load<u32>(rgba)));
  return f32x4.convert_i32x4_u(i32x4.extend_low_i16x8_u(halfWords));
}

/** Beyond the picture's edge its last pixels repeat. */
export function readBlock(
  pixels: usize,
  w: i32,
  h: i32,
  left: i32,
  top: i32,
  isOpaque: bool,
): void {
  for (let y = 0; y < 4; y++) {
    const row = pixels + (usize(min(top + y, h - 1) * w) << 2);
    for (let x = 0; x < 4; x++) {
      let colour = colourAt(row + (usize(min(left + x, w - 1)) << 2));
      if (isOpaque) colour = f32x4.replace_lane(colour, 3, 255);
      v128.store(PIXELS + (usize(y * 4 + x) << 4), colour);
    }
  }
}

export function dot(a: v128, b: v128): f32 {
  const product = f32x4.mul(a, b);
  return (
    f32x4.extract_lane(product, 0) +
    f32x4.extract_lane(product, 1) +
    f32x4.extract_lane(product, 2) +
    f32x4.extract_lane(product, 3)
  );
}

export function scaled(colour: v128, by: f32): v128 {
  return f32x4.mul(colour, f32x4.splat(by));
}

/** The ends of the line, set by `fitLine` and `refineLine`. */
export let lineFrom: v128 = f32x4.splat(0);
export let lineTo: v128 = f32x4.splat(0);

/** Along the direction in which the block's colours differ most, as far as they reach. */
export function fitLine(): void {
  let sum = f32x4.splat(0);
  for (let i = 0; i < 16; i++) sum = f32x4.add(sum, pixel(i));
  const mean = scaled(sum, 1.0 / 16.0);
  let red = f32x4.splat(0);
  let green = f32x4.splat(0);
  let blue = f32x4.splat(0);
  let alpha = f32x4.splat(0);
  for (let i = 0; i < 16; i++) {
    const off = f32x4.sub(pixel(i), mean);
    red = f32x4.add(red, scaled(off, f32x4.extract_lane(off, 0)));
    green = f32x4.add(green, scaled(off, f32x4.extract_lane(off, 1)));
    blue = f32x4.add(blue, scaled(off, f32x4.extract_lane(off, 2)));
    alpha = f32x4.add(alpha, scaled(off, f32x4.extract_lane(off, 3)));
  }
  // The row of the channel that varies most is the nearest start.
  let axis = red;
  let most = f32x4.extract_lane(red, 0);
  if (f32x4.extract_lane(green, 1) > most) {
    axis = green;
    most = f32x4.extract_lane(green, 1);
  }
  if (f32x4.extract_lane(blue, 2) > most) {
    axis = blue;
    most = f32x4.extract_lane(blue, 2);
  }
  if (f32x4.extract_lane(alpha, 3) > most) axis = alpha;
  for (let turn = 0; turn < 4; turn++) {
    const length = sqrt(dot(axis, axis));
    if (length < 1e-3) break;
    axis = scaled(axis, 1 / length);
    axis = f32x4.add(
      f32x4.add(
        scaled(red, f32x4.extract_lane(axis, 0)),
        scaled(green, f32x4.extract_lane(axis, 1)),
      ),
      f32x4.add(
        scaled(blue, f32x4.extract_lane(axis, 2)),
        scaled(alpha, f32x4.extract_lane(axis, 3)),
      ),
    );
  }
  const length = sqrt(dot(axis, axis));
  axis = length < 1e-3 ? f32x4.splat(0) : scaled(axis, 1 / length);
  let start: f32 = 0;
  let end: f32 = 0;
  for (let i = 0; i < 16; i++) {
    const along = dot(f32x4.sub(pixel(i), mean), axis);
    start = min(start, along);
    end = max(end, along);
  }
  lineFrom = f32x4.add(mean, scaled(axis, start));
  lineTo = f32x4.add(mean, scaled(axis, end));
}

/** How far along the line each pixel was put, 0 to 1: what `refineLine` goes by. */
const PLACES: usize = memory.data(64, 16);

export function place(at: i32, along: f32): void {
  store<f32>(PLACES + (usize(at) << 2), along);
}

/** The ends with the least squared error while every pixel keeps its place. False when any would do. */
export function refineLine(): bool {
  let fromFrom: f32 = 0;
  let fromTo: f32 = 0;
  let toTo: f32 = 0;
  let fromSum = f32x4.splat(0);
  let toSum = f32x4.splat(0);
  for (let i = 0; i < 16; i++) {
    const to = load<f32>(PLACES + (usize(i) << 2));
    const from: f32 = 1 - to;
    fromFrom += from * from;
    fromTo += from * to;
    toTo += to * to;
    fromSum = f32x4.add(fromSum, scaled(pixel(i), from));
    toSum = f32x4.add(toSum, scaled(pixel(i), to));
  }
  const determinant = fromFrom * toTo - fromTo * fromTo;
  if (determinant < 1e-3) return false;
  const by: f32 = 1 / determinant;
  lineFrom = f32x4.sub(scaled(fromSum, toTo * by), scaled(toSum, fromTo * by));
  lineTo = f32x4.sub(scaled(toSum, fromFrom * by), scaled(fromSum, fromTo * by));
  return true;
}

/** Whole steps from 0 to `most` along each channel, which goes from 0 to 255. */
export function quantised(colour: v128, most: v128): v128 {
  const steps = f32x4.nearest(f32x4.mul(colour, f32x4.mul(most, f32x4.splat(1.0 / 255.0))));
  return i32x4.trunc_sat_f32x4_s(f32x4.max(f32x4.splat(0), f32x4.min(most, steps)));
}

export function writePixel(corner: usize, rowBytes: usize, x: i32, y: i32, rgba: u32): void {
  store<u32>(corner + usize(y) * rowBytes + (usize(x) << 2), rgba);
}
