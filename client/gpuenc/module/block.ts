// The 4 x 4 pixels at work. Each channel has its own four rows of four values from 0 to 255.

const ROWS: usize = memory.data(256, 16);

/** Channels are red, green, blue and alpha. */
export function row(channel: i32, y: i32): v128 {
  return v128.load(ROWS + (usize(channel * 4 + y) << 4));
}

export function valueAt(channel: i32, x: i32, y: i32): f32 {
  return load<f32>(ROWS + (usize(channel * 16 + y * 4 + x) << 2));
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
  const last = w - 1 - left;
  for (let y = 0; y < 4; y++) {
    const start = pixels + (usize(min(top + y, h - 1) * w + left) << 2);
    const rgba = last >= 3 ? v128.load(start) : endRepeated(start, last);
    setRow(0, y, rgba);
    setRow(1, y, i32x4.shr_u(rgba, 8));
    setRow(2, y, i32x4.shr_u(rgba, 16));
    setRow(3, y, isOpaque ? i32x4.splat(255) : i32x4.shr_u(rgba, 24));
  }
}

function endRepeated(start: usize, last: i32): v128 {
  const end = load<i32>(start + (usize(last) << 2));
  return i32x4(load<i32>(start), last < 1 ? end : load<i32>(start, 4), end, end);
}

/** The value is the lowest byte of each lane. */
function setRow(channel: i32, y: i32, values: v128): void {
  const bytes = v128.and(values, i32x4.splat(255));
  v128.store(ROWS + (usize(channel * 4 + y) << 4), f32x4.convert_i32x4_u(bytes));
}

export function scaled(values: v128, by: f32): v128 {
  return f32x4.mul(values, f32x4.splat(by));
}

/** The sum of each vector's four values. */
export function sums(a: v128, b: v128, c: v128, d: v128): v128 {
  const ab = f32x4.add(v128.shuffle<f32>(a, b, 0, 4, 1, 5), v128.shuffle<f32>(a, b, 2, 6, 3, 7));
  const cd = f32x4.add(v128.shuffle<f32>(c, d, 0, 4, 1, 5), v128.shuffle<f32>(c, d, 2, 6, 3, 7));
  return f32x4.add(v128.shuffle<f32>(ab, cd, 0, 1, 4, 5), v128.shuffle<f32>(ab, cd, 2, 3, 6, 7));
}

export function sum(values: v128): f32 {
  const pairs = f32x4.add(values, v128.shuffle<f32>(values, values, 2, 3, 0, 1));
  return f32x4.extract_lane(pairs, 0) + f32x4.extract_lane(pairs, 1);
}

export function largest(values: v128): f32 {
  const pairs = f32x4.max(values, v128.shuffle<f32>(values, values, 2, 3, 0, 1));
  return max(f32x4.extract_lane(pairs, 0), f32x4.extract_lane(pairs, 1));
}

/** Whole steps from 0 to `most` for each channel of a colour, which goes from 0 to 255. */
export function quantised(colour: v128, most: v128): v128 {
  const steps = f32x4.nearest(f32x4.mul(colour, scaled(most, 1.0 / 255.0)));
  return i32x4.trunc_sat_f32x4_s(f32x4.max(f32x4.splat(0), f32x4.min(most, steps)));
}

export function writePixel(corner: usize, rowBytes: usize, x: i32, y: i32, rgba: u32): void {
  store<u32>(corner + usize(y) * rowBytes + (usize(x) << 2), rgba);
}
