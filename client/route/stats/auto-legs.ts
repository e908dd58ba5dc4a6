// Proposes how each stretch of a line is travelled, from the ground below it.
import type { LonLat } from '../../geo/lon-lat.ts';
import type { Mode } from '../document/types.ts';
import type { DenseLine } from '../line/densify.ts';
import { lineOf } from '../line/polyline.ts';
import { segmentUpDown, type UpDownPiece } from './up-down.ts';

/** Metres climbed within a descent at which it ends; less is the noise of the heights. */
export const SKI_CLIMB_MAX_M = 5;
/** A lower rise within a descent is walked with the skis carried, never skinned. */
const SKI_CLIMB_BOOT_M = 30;

export interface AutoLeg {
  readonly i0: number;
  readonly i1: number;
  readonly mode: Mode;
  /** The biggest reversal within the leg, in metres. */
  readonly counter: number;
}

export interface AutoLegOptions {
  /** Metres that a climb must lose, and a descent regain, before it ends. */
  readonly thr?: number;
  readonly climbThr?: number;
  readonly up?: Mode;
  readonly down?: Mode;
  /** Steeper than this over `bootLen` metres, nobody skins. Degrees. */
  readonly bootFrom?: number;
  readonly bootLen?: number;
  /** Height and length up to which a rise within a descent is walked, in metres. */
  readonly bootMaxM?: number;
  readonly shortLenM?: number;
}

const angle = (rise: number, run: number) =>
  run > 0 ? (Math.atan2(rise, run) * 180) / Math.PI : 0;

/** A level stretch climbs only where its neighbours do. */
function directionOf(pieces: readonly UpDownPiece[], index: number): number {
  const { dir, dh } = pieces[index]!;
  if (dir || dh) return dir || Math.sign(dh);
  const beside = [pieces[index - 1]?.dir, pieces[index + 1]?.dir];
  return beside.includes(1) && !beside.includes(-1) ? 1 : -1;
}

/** Stretches of a climb too steep to skin, as pairs of samples. */
function steepStretches(
  s: ArrayLike<number>,
  h: ArrayLike<number>,
  { i0, i1 }: UpDownPiece,
  bootFrom: number,
  bootLen: number,
): [from: number, to: number][] {
  const found: [number, number][] = [];
  let from = -1;
  for (let i = i0; i <= i1; i++) {
    let end = i;
    while (end < i1 && s[end]! - s[i]! < bootLen) end++;
    const run = s[end]! - s[i]!;
    const isSteep = run >= 0.9 * bootLen && angle(h[end]! - h[i]!, run) >= bootFrom;
    if (isSteep && from < 0) from = i;
    if (isSteep || from < 0) continue;
    found.push([from, end]);
    from = -1;
    i = end;
  }
  if (from >= 0) found.push([from, i1]);
  return found;
}

/** Legs that cover the whole line; `s` and `h` are metres along it and above the sea. */
export function autoLegs(
  s: ArrayLike<number>,
  h: ArrayLike<number>,
  options: AutoLegOptions = {},
): AutoLeg[] {
  const { thr = 25, climbThr = thr, up = 'skin', down = 'ski' } = options;
  const { bootFrom = 38, bootLen = 40 } = options;
  const { bootMaxM = SKI_CLIMB_BOOT_M, shortLenM = 400 } = options;
  const last = s.length - 1;
  const pieces = segmentUpDown(h, thr, { riseThr: climbThr });
  const directions = pieces.map((_, index) => directionOf(pieces, index));
  const legs: AutoLeg[] = [];
  for (const [index, piece] of pieces.entries()) {
    const { i0, i1, dh, counter } = piece;
    if (directions[index]! < 0) {
      legs.push({ i0, i1, mode: down, counter });
      continue;
    }
    const length = s[i1]! - s[i0]!;
    const isStep =
      directions[index - 1] === -1 &&
      (directions[index + 1] ?? -1) === -1 &&
      dh < bootMaxM &&
      length <= shortLenM;
    const base = isStep ? 'walk' : up;
    if (isStep && length < bootLen) {
      legs.push({ i0, i1, mode: angle(dh, length) >= bootFrom ? 'boot' : 'walk', counter });
      continue;
    }
    let at = i0;
    for (const [from, to] of steepStretches(s, h, piece, bootFrom, bootLen)) {
      if (from > at) legs.push({ i0: at, i1: from, mode: base, counter });
      legs.push({ i0: Math.max(from, at), i1: to, mode: 'boot', counter: 0 });
      at = to;
    }
    if (at < i1) legs.push({ i0: at, i1, mode: base, counter });
  }
  if (legs.length === 0) return [{ i0: 0, i1: last, mode: up, counter: 0 }];
  // Samples without a height at either end join the nearest leg.
  legs[0] = { ...legs[0]!, i0: 0 };
  legs.push({ ...legs.pop()!, i1: last });
  return legs.filter(({ i0, i1 }) => i1 > i0);
}

/** A mapped line goes up or down by so many metres before it is another leg: more where that would make too many. */
export const TURN_M = 40;
const MOST_LEGS = 1000;
/** Nobody's bootpack is guessed from a recording. */
const NEVER_DEG = 90;

export interface MeasuredLine extends DenseLine {
  /** Metres, one entry a sample. */
  readonly h: ArrayLike<number>;
}

/** Recorded lines, cut by the ground under them. */
export function trackLegs(
  lines: readonly MeasuredLine[],
  turnM = TURN_M,
): { readonly mode: Mode; readonly coords: readonly LonLat[] }[] {
  const cut = lines.flatMap((line) => {
    const points = lineOf(line);
    return autoLegs(line.s, line.h, { thr: turnM, bootFrom: NEVER_DEG }).map(
      ({ mode, i0, i1 }) => ({ mode, coords: points.slice(i0, i1 + 1) }),
    );
  });
  if (cut.length > Math.max(MOST_LEGS, lines.length)) return trackLegs(lines, 2 * turnM);
  return cut;
}

export interface ModeLeg {
  readonly mode: Mode;
  /** Over open ground: along no lift, run or road, and not there and back. */
  readonly free: boolean;
  /** Metres. */
  readonly up: number;
  readonly down: number;
  readonly length: number;
}

/**
 * The modes of legs in order of travel, without skins that go on or off for a few metres. A drawn tour goes by
 * `decideModes` instead.
 */
export function needlessTransitions(
  legs: readonly ModeLeg[],
  { gain = 15, len = 400, stub = 80 }: { gain?: number; len?: number; stub?: number } = {},
): Mode[] {
  const modes: Mode[] = [];
  const isDown = (mode?: Mode) => mode === 'ski' || mode === 'piste';
  for (const [index, leg] of legs.entries()) {
    const before = modes.at(-1);
    const after = legs[index + 1]?.mode;
    modes.push(leg.mode);
    if (!leg.free || !after) continue;
    const isShort = leg.length <= len;
    if (leg.mode === 'skin') {
      if (isDown(before) && isDown(after) && leg.up <= gain && isShort) modes[index] = 'ski';
      else if (leg.length > stub) continue;
      else if (after === 'boot' ? before !== 'skin' : before === 'boot' && after !== 'skin') {
        modes[index] = 'boot';
      }
    } else if (leg.mode === 'ski' && before === 'skin' && after === 'skin') {
      if (leg.down <= gain && isShort) modes[index] = 'skin';
    }
  }
  return modes;
}
