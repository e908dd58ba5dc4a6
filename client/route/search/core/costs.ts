// What a step over the ground costs. A profile is a block of numbers, NaN where it has no such
// parameter: every comparison with one fails, and so does the test for being set.
import { degrees, grade } from './angles.ts';

export const PROFILE_SIZE: i32 = 25;
export const KIND: i32 = 0;
export const V_FLAT: i32 = 1;
export const V_UP: i32 = 2;
export const V_DOWN: i32 = 3;
export const IDEAL: i32 = 4;
export const KICK: i32 = 5;
export const WALK_MAX: i32 = 6;
export const LINE_EASY: i32 = 7;
export const LINE_MAX: i32 = 8;
export const LOSS_FACTOR: i32 = 9;
export const DOWN_EASY: i32 = 10;
export const AVY_FROM: i32 = 11;
export const CLIFF: i32 = 12;
export const SIDE: i32 = 13;
export const SIDE_FROM: i32 = 14;
export const RISK: i32 = 15;
export const FLAT_BELOW: i32 = 16;
export const GLIDE_FROM: i32 = 17;
export const FLAT_FACTOR: i32 = 18;
export const UP_FACTOR: i32 = 19;
export const UP_PER_M: i32 = 20;
export const POWDER_FULL: i32 = 21;
export const POWDER_GAIN: i32 = 22;
export const TRAVERSE: i32 = 23;
export const TRAVERSE_FROM: i32 = 24;

const CLIFF_FACTOR: f64 = 6;

function isSet(value: f64): boolean {
  return value > 0 || value < 0;
}

/** Steep ground is where avalanches start, and cliffs are worse. `s` is in degrees. */
function steepFactor(p: Float64Array, s: f64): f64 {
  const cliff: f64 = s > p[CLIFF] ? CLIFF_FACTOR : 1;
  if (!(s > p[AVY_FROM]) || p[RISK] <= 0) return cliff;
  const k = (s - p[AVY_FROM]) / 5;
  return (1 + p[RISK] * k * k) * cliff;
}

/** Seconds on foot or skins for `L` metres with `dh` metres of height, on ground of `s` degrees. */
function timeCost(p: Float64Array, L: f64, dh: f64, s: f64): f64 {
  const a = degrees(Math.abs(dh) / L);
  let t: f64 = 0;
  if (dh < 0) {
    const k = a / p[DOWN_EASY];
    t = (L / p[V_FLAT]) * (1 + k * k);
    if (isSet(p[V_DOWN])) t += -dh / p[V_DOWN];
    // Height given away has to be climbed again.
    t += (p[LOSS_FACTOR] * -dh) / p[V_UP];
  } else if (isSet(p[IDEAL])) {
    const walked = a > p[IDEAL] ? (dh / grade(p[IDEAL])) * (1 + p[KICK]) : L;
    t = walked / p[V_FLAT] + dh / p[V_UP];
    if (a > p[WALK_MAX]) t *= 1 + (a - p[WALK_MAX]) * 0.5;
  } else {
    t = L / p[V_FLAT] + dh / p[V_UP];
    if (a > p[LINE_EASY]) {
      const k = (a - p[LINE_EASY]) / (p[LINE_MAX] - p[LINE_EASY]);
      t *= a <= p[LINE_MAX] ? 1 + 2 * k * k : 3 + 1.5 * (a - p[LINE_MAX]);
    }
  }
  if (isSet(p[SIDE]) && s - a > p[SIDE_FROM]) {
    const k = Math.min(1, (s - a - p[SIDE_FROM]) / 20);
    t *= 1 + p[SIDE] * k * k;
  }
  return t * steepFactor(p, s);
}

/** Metres on skis, dearer where it is flat, uphill or across the slope, cheaper in `pw` m of new snow. */
function distCost(p: Float64Array, L: f64, dh: f64, s: f64, pw: f64): f64 {
  let f: f64 = 1;
  if (dh > 0) f = p[UP_FACTOR] + (p[UP_PER_M] * dh) / L;
  else {
    const fall = -dh / L;
    const a = degrees(fall);
    if (a <= p[FLAT_BELOW]) f = p[FLAT_FACTOR];
    else if (a < p[GLIDE_FROM]) {
      const share = (a - p[FLAT_BELOW]) / (p[GLIDE_FROM] - p[FLAT_BELOW]);
      f = p[FLAT_FACTOR] + (1 - p[FLAT_FACTOR]) * share;
    }
    if (pw > 0) f *= 1 - p[POWDER_GAIN] * Math.min(1, pw / p[POWDER_FULL]);
    if (isSet(p[TRAVERSE]) && s > p[TRAVERSE_FROM]) {
      const q = 1 - Math.min(1, fall / grade(Math.min(s, 60)));
      f *= 1 + p[TRAVERSE] * q * q * Math.min(1, (s - p[TRAVERSE_FROM]) / 15);
    }
  }
  return L * f * steepFactor(p, s);
}

export function stepCost(p: Float64Array, L: f64, dh: f64, s: f64, pw: f64): f64 {
  return p[KIND] === 0 ? timeCost(p, L, dh, s) : distCost(p, L, dh, s, pw);
}

/** Never more than what is left to pay over `distance` metres and `dh` metres of height. */
export function leastCost(p: Float64Array, distance: f64, dh: f64, hasPowder: boolean): f64 {
  if (p[KIND] !== 0) return hasPowder ? distance * (1 - p[POWDER_GAIN]) : distance;
  return distance / p[V_FLAT] + (dh > 0 ? dh / p[V_UP] : 0);
}
