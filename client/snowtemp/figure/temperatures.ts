// The snow's temperature down the line at an hour, and the axis that it is drawn on.
import type { PisteTempResult } from '../compute/job.ts';

/** Of sample `s` between two hours; each sample has `hours` of them. */
export function valueAtHour(
  values: ArrayLike<number>,
  hours: number,
  s: number,
  pos: number,
): number {
  const i = Math.min(hours - 2, Math.floor(pos));
  const from = values[s * hours + i]!;
  return from + (values[s * hours + i + 1]! - from) * (pos - i);
}

export interface LineBand {
  readonly p10: readonly number[];
  readonly p50: readonly number[];
  readonly p90: readonly number[];
}

/**
 * By sample. The middle is that of plain weather; the range covers both the forecast's members and how the
 * run was prepared.
 */
export function compoundBand(
  results: Readonly<Record<string, PisteTempResult | undefined>>,
  samples: number,
  hours: number,
  pos: number,
): LineBand {
  const all = Object.values(results).filter((result) => result !== undefined);
  const at = (s: number, of: (result: PisteTempResult) => Float32Array) =>
    all.map((result) => valueAtHour(of(result), hours, s, pos)).filter(Number.isFinite);
  const outermost = (values: readonly number[], pick: (...values: number[]) => number) =>
    values.length ? pick(...values) : Number.NaN;
  const each = <Value>(value: (s: number) => Value) =>
    Array.from({ length: samples }, (_, s) => value(s));
  const { weather } = results;
  return {
    p50: each((s) => (weather ? valueAtHour(weather.p50, hours, s, pos) : Number.NaN)),
    p10: each((s) =>
      outermost(
        at(s, ({ p10 }) => p10),
        Math.min,
      ),
    ),
    p90: each((s) =>
      outermost(
        at(s, ({ p90 }) => p90),
        Math.max,
      ),
    ),
  };
}

/** Degrees Celsius. */
export interface TempAxis {
  readonly lo: number;
  readonly hi: number;
  readonly step: number;
}

const STEPS = [1, 2, 5, 10, 20];

/** A whole day's axis, so that it stands still while the hours move. Null without a value. */
export function tempAxis(values: readonly number[]): TempAxis | null {
  const known = values.filter(Number.isFinite);
  if (!known.length) return null;
  let lo = Math.min(...known);
  let hi = Math.max(...known);
  // The melting point belongs in the picture when it is near.
  if (lo > 0 && lo < 5) lo = 0;
  if (hi > -3 && hi < 0) hi = 0;
  const step = STEPS.find((each) => (hi - lo) / each <= 3) ?? 20;
  const from = Math.floor(lo / step) * step;
  return { lo: from, hi: Math.max(Math.ceil(hi / step) * step, from + step), step };
}

export interface AxisTick {
  readonly value: number;
  readonly isLabelled: boolean;
}

/** Beyond three steps only every other one has a label, counted from the warm end. */
export function axisTicks({ lo, hi, step }: TempAxis): AxisTick[] {
  const n = Math.round((hi - lo) / step);
  return Array.from({ length: n + 1 }, (_, k) => ({
    value: lo + k * step,
    isLabelled: n <= 2 || (n - k) % 2 === 0,
  }));
}
