// Where things lie on the strip's canvas. CSS pixels.
import { isRide } from '../../route/document/modes.ts';
import { BAND_H, snowScale } from '../../route/profile/scales.ts';
import { endOf, pointAt, type StripLine } from './strip-line.ts';

const LEFT = 54;
const RIGHT = 8;
const BOTTOM = 13;
const BAR_GAP = 2;
const ABOVE_BARS = 6;
/** From the plot's top to the canvas's, with flags and without. */
const TOP = { flags: 30, plain: 24 };
/** Room above a mark for its picture and its name. */
const NEEDED = { summit: 30, hut: 34, stop: 32 };
const LEAST_PLOT = 32;
/** Lower marks never reach the top. */
const HIGH = 0.25;
/** Narrower canvases write heights without their unit. */
const NARROW = 520;

export interface Plot {
  readonly w: number;
  readonly h: number;
  readonly x0: number;
  readonly x1: number;
  readonly y0: number;
  readonly y1: number;
  /** Bottom of the last bar. */
  readonly ybEnd: number;
  /** Metres. */
  readonly lo: number;
  readonly hi: number;
  /** Heights without holes. */
  readonly hh: Float64Array;
  /** Pixels a metre of snow, NaN without any. */
  readonly kpx: number;
  readonly isNarrow: boolean;
  X(s: number): number;
  Y(height: number): number;
  /** Top of a bar. */
  barY(row: number): number;
}

/** Of the known values; no range without any. */
export function rangeOf(values: ArrayLike<number>): readonly [low: number, high: number] {
  let [low, high] = [Infinity, -Infinity];
  for (let i = 0; i < values.length; i++) {
    if (values[i]! < low) low = values[i]!;
    if (values[i]! > high) high = values[i]!;
  }
  return [low, high];
}

function heightRange(H: Float64Array): readonly [number, number] {
  let [lo, hi] = rangeOf(H);
  if (!(hi > lo)) [lo, hi] = [lo - 50, lo + 50];
  // The lowest ground stands above the foot, where it can hold snow.
  return [lo - Math.max(30, 0.18 * (hi - lo)), hi];
}

function filled(H: Float64Array): Float64Array {
  const hh = H.slice();
  for (let i = 1; i < hh.length; i++) if (Number.isNaN(hh[i])) hh[i] = hh[i - 1]!;
  return hh;
}

/** Where along the line names stand, and the room that each needs. */
function* marksOf(line: StripLine): Generator<readonly [s: number, needed: number]> {
  if (line.legs[0]?.stopFrom) yield [0, NEEDED.stop];
  for (const [leg, { summit, hut, stop }] of line.legs.entries()) {
    const s = endOf(line, leg);
    if (summit) yield [s, NEEDED.summit];
    if (hut) yield [s, NEEDED.hut];
    if (stop) yield [s, NEEDED.stop];
  }
}

export function plotOf(
  line: StripLine,
  { w, h, bars, hasFlags }: { w: number; h: number; bars: number; hasFlags: boolean },
): Plot {
  const [x0, x1] = [LEFT, w - RIGHT];
  const rowsH = bars * (BAND_H + BAR_GAP);
  const y1 = h - BOTTOM - rowsH - ABOVE_BARS;
  const yb = y1 + ABOVE_BARS;
  const [lo, hi] = heightRange(line.H);
  const hh = filled(line.H);
  let top = hasFlags ? TOP.flags : TOP.plain;
  for (const [s, needed] of marksOf(line)) {
    const share = (hh[pointAt(line, s)]! - lo) / (hi - lo);
    if (share > HIGH) top = Math.max(top, Math.ceil((needed - y1 * (1 - share)) / share));
  }
  const y0 = Math.max(TOP.plain, Math.min(top, Math.max(TOP.plain, y1 - LEAST_PLOT)));
  const Y = (height: number) => y1 - ((y1 - y0) * (height - lo)) / (hi - lo);
  const mountain = hh.map((height) => (Number.isFinite(height) ? y1 - Y(height) : 0));
  return {
    w,
    h,
    x0,
    x1,
    y0,
    y1,
    ybEnd: yb + rowsH - BAR_GAP,
    lo,
    hi,
    hh,
    kpx: snowScale(mountain, line.DP, line.TH),
    isNarrow: w < NARROW,
    X: (s) => (line.L ? x0 + ((x1 - x0) * s) / line.L : x0),
    Y,
    barY: (row) => yb + row * (BAND_H + BAR_GAP),
  };
}

/**
 * Points that follow each other in one section for as long as `key` says the same; null breaks. What only the ground's
 * slope parts is one section: a shape of its own for each would show as stripes.
 */
export function* runsOf<Key>(
  line: StripLine,
  key: (i: number) => Key | null,
): Generator<{ readonly key: Key; readonly from: number; readonly to: number }> {
  const goesOn = (i: number) =>
    i > 0 && (line.LEG[i] === line.LEG[i - 1] || line.legs[line.LEG[i]!]!.isCut);
  let from = 0;
  let held: Key | null = null;
  for (let i = 0; i <= line.S.length; i++) {
    const now = i < line.S.length ? key(i) : null;
    if (i < line.S.length && now === held && goesOn(i)) continue;
    if (held !== null) yield { key: held, from, to: i - 1 };
    [from, held] = [i, now];
  }
}

/** Asked once for each pixel of a section: a long track has several points on one. */
export function perPixel<Value>(
  { S, LEG }: StripLine,
  { X }: Plot,
  read: (i: number) => Value,
): (i: number) => Value {
  let [column, leg] = [Number.NaN, -1];
  let held: Value;
  return (i) => {
    const now = Math.round(2 * X(S[i]!));
    if (now !== column || LEG[i] !== leg) {
      column = now;
      leg = LEG[i]!;
      held = read(i);
    }
    return held;
  };
}

export const ridesOf = (line: StripLine): number[] =>
  line.legs.flatMap((leg, i) => (isRide(leg) ? [i] : []));
