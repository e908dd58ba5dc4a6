// Two colours and steps between them: how most formats describe a block. A colour is one vector of red,
// green, blue and alpha.
import { largest, row, scaled, sum, sums } from './block.ts';

/** The ends that suit the block best so far. */
export let lineFrom: v128 = f32x4.splat(0);
export let lineTo: v128 = f32x4.splat(0);

/** The sum of the block's colours. */
let total: v128 = f32x4.splat(0);

export function meanColour(): v128 {
  return scaled(total, 1.0 / 16.0);
}

/** Each vector times the weight of its channel, added up. */
function weighted(red: v128, green: v128, blue: v128, alpha: v128, weights: v128): v128 {
  return f32x4.add(
    f32x4.add(
      scaled(red, f32x4.extract_lane(weights, 0)),
      scaled(green, f32x4.extract_lane(weights, 1)),
    ),
    f32x4.add(
      scaled(blue, f32x4.extract_lane(weights, 2)),
      scaled(alpha, f32x4.extract_lane(weights, 3)),
    ),
  );
}

/** How far the pixels are from their mean, laid out as the block itself. */
const OFFS: usize = memory.data(256, 16);

function off(channel: i32, y: i32): v128 {
  return v128.load(OFFS + (usize(channel * 4 + y) << 4));
}

/** Lays the line along the direction in which the colours differ most, as far as they reach. */
export function fitLine(): void {
  total = sums(channelSum(0), channelSum(1), channelSum(2), channelSum(3));
  const mean = meanColour();
  setOffs(0, f32x4.extract_lane(mean, 0));
  setOffs(1, f32x4.extract_lane(mean, 1));
  setOffs(2, f32x4.extract_lane(mean, 2));
  setOffs(3, f32x4.extract_lane(mean, 3));
  const axis = mainAxis(covariances(0), covariances(1), covariances(2), covariances(3));
  let start = f32x4.splat(0);
  let end = f32x4.splat(0);
  for (let y = 0; y < 4; y++) {
    const along = weighted(off(0, y), off(1, y), off(2, y), off(3, y), axis);
    start = f32x4.min(start, along);
    end = f32x4.max(end, along);
  }
  lineFrom = f32x4.add(mean, scaled(axis, -largest(f32x4.neg(start))));
  lineTo = f32x4.add(mean, scaled(axis, largest(end)));
}

function channelSum(channel: i32): v128 {
  return f32x4.add(
    f32x4.add(row(channel, 0), row(channel, 1)),
    f32x4.add(row(channel, 2), row(channel, 3)),
  );
}

function setOffs(channel: i32, mean: f32): void {
  for (let y = 0; y < 4; y++) {
    const values = f32x4.sub(row(channel, y), f32x4.splat(mean));
    v128.store(OFFS + (usize(channel * 4 + y) << 4), values);
  }
}

/** How a channel varies together with each of the four. */
function covariances(channel: i32): v128 {
  let red = f32x4.splat(0);
  let green = f32x4.splat(0);
  let blue = f32x4.splat(0);
  let alpha = f32x4.splat(0);
  for (let y = 0; y < 4; y++) {
    const own = off(channel, y);
    red = f32x4.add(red, f32x4.mul(own, off(0, y)));
    green = f32x4.add(green, f32x4.mul(own, off(1, y)));
    blue = f32x4.add(blue, f32x4.mul(own, off(2, y)));
    alpha = f32x4.add(alpha, f32x4.mul(own, off(3, y)));
  }
  return sums(red, green, blue, alpha);
}

/** Of length 1, or 0 for a block of one colour. */
function mainAxis(red: v128, green: v128, blue: v128, alpha: v128): v128 {
  // The row of the channel that varies most is the nearest start.
  let axis = red;
  let widest = f32x4.extract_lane(red, 0);
  if (f32x4.extract_lane(green, 1) > widest) {
    axis = green;
    widest = f32x4.extract_lane(green, 1);
  }
  if (f32x4.extract_lane(blue, 2) > widest) {
    axis = blue;
    widest = f32x4.extract_lane(blue, 2);
  }
  if (f32x4.extract_lane(alpha, 3) > widest) axis = alpha;
  for (let turn = 0; turn < 3; turn++) {
    axis = weighted(red, green, blue, alpha, unit(axis));
  }
  return unit(axis);
}

function unit(axis: v128): v128 {
  const length = sqrt(sum(f32x4.mul(axis, axis)));
  return length < 1e-3 ? f32x4.splat(0) : scaled(axis, 1 / length);
}

/** The step of each pixel, rows from the top. */
const STEPS: usize = memory.data(64, 16);

export function stepAt(at: i32): u32 {
  return load<u32>(STEPS + (usize(at) << 2));
}

/** Puts each pixel on the nearest step from 0 (`from`) to `last` (`to`); answers the squared error. */
export function chooseSteps(from: v128, to: v128, last: f32): f32 {
  const axis = f32x4.sub(to, from);
  const length2 = sum(f32x4.mul(axis, axis));
  const perStep: f32 = length2 === 0 ? 0 : last / length2;
  const inverse: f32 = 1 / last;
  let error = f32x4.splat(0);
  for (let y = 0; y < 4; y++) {
    const red = f32x4.sub(row(0, y), f32x4.splat(f32x4.extract_lane(from, 0)));
    const green = f32x4.sub(row(1, y), f32x4.splat(f32x4.extract_lane(from, 1)));
    const blue = f32x4.sub(row(2, y), f32x4.splat(f32x4.extract_lane(from, 2)));
    const alpha = f32x4.sub(row(3, y), f32x4.splat(f32x4.extract_lane(from, 3)));
    const along = weighted(red, green, blue, alpha, axis);
    const nearest = f32x4.nearest(scaled(along, perStep));
    const steps = f32x4.max(f32x4.splat(0), f32x4.min(f32x4.splat(last), nearest));
    v128.store(STEPS + (usize(y) << 4), i32x4.trunc_sat_f32x4_s(steps));
    const part = scaled(steps, inverse);
    error = f32x4.add(error, missed(red, part, f32x4.extract_lane(axis, 0)));
    error = f32x4.add(error, missed(green, part, f32x4.extract_lane(axis, 1)));
    error = f32x4.add(error, missed(blue, part, f32x4.extract_lane(axis, 2)));
    error = f32x4.add(error, missed(alpha, part, f32x4.extract_lane(axis, 3)));
  }
  return sum(error);
}

function missed(value: v128, part: v128, reach: f32): v128 {
  const miss = f32x4.sub(value, scaled(part, reach));
  return f32x4.mul(miss, miss);
}

/** The ends with the least squared error while every pixel keeps its step. False when any would do. */
export function refineLine(last: f32): bool {
  let parts = f32x4.splat(0);
  let squares = f32x4.splat(0);
  let red = f32x4.splat(0);
  let green = f32x4.splat(0);
  let blue = f32x4.splat(0);
  let alpha = f32x4.splat(0);
  for (let y = 0; y < 4; y++) {
    const steps = v128.load(STEPS + (usize(y) << 4));
    const part = scaled(f32x4.convert_i32x4_s(steps), 1 / last);
    parts = f32x4.add(parts, part);
    squares = f32x4.add(squares, f32x4.mul(part, part));
    red = f32x4.add(red, f32x4.mul(part, row(0, y)));
    green = f32x4.add(green, f32x4.mul(part, row(1, y)));
    blue = f32x4.add(blue, f32x4.mul(part, row(2, y)));
    alpha = f32x4.add(alpha, f32x4.mul(part, row(3, y)));
  }
  // The normal equations of: colour = (1 - part) from + part to.
  const toTo = sum(squares);
  const fromTo = sum(parts) - toTo;
  const fromFrom: f32 = 16 - sum(parts) - fromTo;
  const determinant = fromFrom * toTo - fromTo * fromTo;
  if (determinant < 1e-3) return false;
  const by: f32 = 1 / determinant;
  const toSum = sums(red, green, blue, alpha);
  const fromSum = f32x4.sub(total, toSum);
  lineFrom = f32x4.sub(scaled(fromSum, toTo * by), scaled(toSum, fromTo * by));
  lineTo = f32x4.sub(scaled(toSum, fromFrom * by), scaled(fromSum, fromTo * by));
  return true;
}
