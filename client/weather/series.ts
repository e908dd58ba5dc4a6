// Arithmetic over hourly series. A missing value is NaN and stays missing: nothing turns it into 0. A
// stamp of an accumulated quantity (water, snow, sunshine) totals the hour before it.
import { quantile, sortedFinite } from '../core/quantile.ts';
import type { Series } from './answers.ts';

const HOUR = 1 / 24;
const HAIR = 1e-9;

export interface Band {
  readonly p10: number;
  readonly p50: number;
  readonly p90: number;
  /** Values that it was made from. */
  readonly n: number;
}

export function bands(values: Series): Band {
  const sorted = sortedFinite(values);
  const [p10, p50, p90] = [0.1, 0.5, 0.9].map((p) => quantile(sorted, p));
  return { p10, p50, p90, n: sorted.length };
}

/** By hour or by day. */
export interface BandSeries {
  readonly p10: Series;
  readonly p90: Series;
}

function acrossRuns(runs: readonly Series[], length: number): BandSeries {
  const all = Array.from({ length }, (_, i) => bands(runs.map((run) => run[i])));
  return {
    p10: all.map(({ p10 }) => p10),
    p90: all.map(({ p90 }) => p90),
  };
}

export const hourlyBands = (runs: readonly Series[]): BandSeries =>
  acrossRuns(runs, runs[0]?.length ?? 0);

/** Of each run's own day totals: percentiles of totals, never totals of percentiles. */
export const dailyBands = (runs: readonly Series[], x: Series, days: number): BandSeries =>
  acrossRuns(
    runs.map((run) => dailySums(run, x, days)),
    days,
  );

export function dailySums(values: Series, x: Series, days: number): number[] {
  const sums = new Array<number>(days).fill(Number.NaN);
  values.forEach((value, i) => {
    const day = Math.floor(x[i] - HOUR + HAIR);
    if (Number.isNaN(value) || day < 0 || day >= days) return;
    sums[day] = (sums[day] || 0) + value;
  });
  return sums;
}

/** Hours a day that an accumulated series tells of. */
export function dailyHours(values: Series, x: Series, days: number): number[] {
  const hours = new Array<number>(days).fill(0);
  values.forEach((value, i) => {
    if (Number.isNaN(value)) return;
    const [from, to] = [Math.max(0, x[i] - HOUR), Math.min(days, x[i])];
    if (to - from <= HAIR) return;
    const first = Math.floor(from + HAIR);
    const last = Math.floor(to - HAIR);
    if (first === last) hours[first] += 24 * (to - from);
    else {
      hours[first] += 24 * (last - from);
      hours[last] += 24 * (to - last);
    }
  });
  return hours;
}

/** Of an instantaneous series; a day's last midnight belongs to the next day. */
export function dailyMeans(values: Series, x: Series, days: number): number[] {
  const sums = Array.from({ length: days }, () => ({ sum: 0, n: 0 }));
  values.forEach((value, i) => {
    const day = sums[Math.floor(x[i] + HAIR)];
    if (!day || Number.isNaN(value)) return;
    day.sum += value;
    day.n++;
  });
  return sums.map(({ sum, n }) => sum / (n || Number.NaN));
}

/** Of an accumulated series; partial hours count in part. */
export function totalBetween(values: Series, x: Series, from: number, to: number): number {
  let sum = Number.NaN;
  values.forEach((value, i) => {
    const share = 24 * (Math.min(to, x[i]) - Math.max(from, x[i] - HOUR));
    if (Number.isNaN(value) || share <= HAIR) return;
    sum = (sum || 0) + value * share;
  });
  return sum;
}

export function valueAt(
  values: Series | undefined,
  x: Series,
  at: number,
  accumulated = false,
): number {
  if (!values?.length) return Number.NaN;
  if (accumulated) {
    const i = x.findIndex((stamp) => stamp - HOUR <= at && at < stamp + HAIR);
    return i < 0 ? Number.NaN : values[i];
  }
  // At a stamp itself a gap reads as a gap.
  const exact = x.findIndex((stamp) => Math.abs(stamp - at) <= HAIR);
  if (exact >= 0) return values[exact];
  const next = x.findIndex((stamp) => stamp > at);
  if (next === 0) return values[0];
  if (next < 0) return values[values.length - 1];
  const [a, b] = [values[next - 1], values[next]];
  if (Number.isNaN(a)) return b;
  if (Number.isNaN(b)) return a;
  return a + ((b - a) * (at - x[next - 1])) / (x[next] - x[next - 1]);
}

const RAD = Math.PI / 180;

/** Degrees that the wind comes from; NaN for calm or for nothing known. */
export function meanDirection(directions: Series, speeds?: Series): number {
  let [u, v] = [0, 0];
  directions.forEach((direction, i) => {
    const speed = speeds ? speeds[i] : 1;
    if (Number.isNaN(direction) || Number.isNaN(speed)) return;
    u += speed * Math.sin(direction * RAD);
    v += speed * Math.cos(direction * RAD);
  });
  if (Math.hypot(u, v) < HAIR) return Number.NaN;
  return (Math.atan2(u, v) / RAD + 360) % 360;
}
