// How the two values of a slider move: in whole steps, inside the scale, and never past each other. Pure.
import { clamp } from '../../core/clamp.ts';

export type Pair = readonly [lo: number, hi: number];
/** 0 moves the lower value, 1 the upper one. */
export type Which = 0 | 1;

export interface Scale {
  readonly min: number;
  readonly max: number;
  /** 1 unless given; 0 for whole numbers without steps. */
  readonly step?: number;
  /** The least distance between the two values; a step unless given. */
  readonly gap?: number;
}

const BIG_STEPS = 10;

/** Steps such as 0.1 add up to 0.30000000000000004. */
function withDecimalsOf(value: number, step: number): number {
  const decimals = String(step).split('.')[1]?.length ?? 0;
  return Number(value.toFixed(decimals));
}

export function snapTo(value: number, { min, max, step = 1 }: Scale): number {
  const stepped = step > 0 ? Math.round((value - min) / step) * step + min : value;
  return clamp(withDecimalsOf(stepped, step), min, max);
}

/** Where a value lies on the scale, 0 to 1. */
export const fracOf = (value: number, { min, max }: Scale): number =>
  max > min ? (value - min) / (max - min) : 0;

export const valueFromFrac = (frac: number, scale: Scale): number =>
  snapTo(scale.min + clamp(frac, 0, 1) * (scale.max - scale.min), scale);

export function movePair([lo, hi]: Pair, which: Which, value: number, scale: Scale): Pair {
  const { min, max, step = 0, gap = step } = scale;
  const snapped = snapTo(value, scale);
  return which === 0
    ? [clamp(snapped, min, Math.max(min, hi - gap)), hi]
    : [lo, clamp(snapped, Math.min(max, lo + gap), max)];
}

/** The one that a press at a value takes; half way between the two it is the upper one. */
export function nearestThumb([lo, hi]: Pair, value: number): Which {
  const toLo = Math.abs(value - lo);
  const toHi = Math.abs(value - hi);
  return toLo < toHi || (toLo === toHi && value < lo) ? 0 : 1;
}

/** Where a key moves a value; null for a key that is not the slider's. */
export function keyValue(key: string, value: number, scale: Scale, shift = false): number | null {
  const step = scale.step || 1;
  const small = shift ? BIG_STEPS * step : step;
  switch (key) {
    case 'ArrowRight':
    case 'ArrowUp':
      return value + small;
    case 'ArrowLeft':
    case 'ArrowDown':
      return value - small;
    case 'PageUp':
      return value + BIG_STEPS * step;
    case 'PageDown':
      return value - BIG_STEPS * step;
    case 'Home':
      return scale.min;
    case 'End':
      return scale.max;
    default:
      return null;
  }
}

/** The whole scale is chosen. */
export const isFull = ([lo, hi]: Pair, { min, max }: Scale): boolean => lo <= min && hi >= max;

/** "1,200" and "1.200" are one number to whoever types whole ones. */
const GROUPED = /^-?\d{1,3}(?:[.,]\d{3})+$/;

/** A number as people write it, with or without its unit. Null for anything else. */
export function typedValue(text: string, step = 1): number | null {
  const written = text.replace(/[^\d.,-]/g, '');
  const isGrouped = Number.isInteger(step) && GROUPED.test(written);
  const plain = isGrouped ? written.replace(/[.,]/g, '') : written.replace(',', '.');
  const value = Number(plain.replaceAll(',', ''));
  return plain && Number.isFinite(value) ? value : null;
}
