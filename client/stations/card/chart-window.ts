// Which days of a season the chart shows, and where. Pure: places among the days count from 0, -1 is none.

import { stepFor } from '../../look/round-steps.ts';

/** Days in view, unless it is the whole season. */
export const WIN = 28;
const LEAST_DAYS = 7;
/** Where in the window the day of interest stands: the forecast has room at its right. */
const ANCHOR = 0.72;
const NEAR_TODAY = 14;
const ALMOST = 0.01;

/** CSS pixels between the chart's edges and its plot. */
export const PAD = { left: 42, right: 8, top: 17, bottom: 31 } as const;

/** Slots of the window; a short season leaves the last ones empty. */
export const slotsOf = (length: number, isWhole: boolean): number =>
  isWhole ? Math.max(LEAST_DAYS, length) : Math.min(WIN, Math.max(LEAST_DAYS, length));

const lastStart = (length: number, isWhole: boolean): number =>
  isWhole ? 0 : Math.max(0, length - slotsOf(length, false));

export const clampStart = (start: number, length: number, isWhole: boolean): number =>
  Math.min(lastStart(length, isWhole), Math.max(0, start));

export const isWhollyIn = (day: number, start: number, slots: number): boolean =>
  day >= start - ALMOST && day <= start + slots - 1 + ALMOST;

export const isAtStart = (start: number): boolean => start <= ALMOST;
export const isAtEnd = (start: number, length: number): boolean =>
  start >= lastStart(length, false) - ALMOST;

/** The start that puts a day where the day of interest stands. */
export const startFor = (day: number, length: number): number =>
  clampStart(day - Math.round(ANCHOR * slotsOf(length, false)), length, false);

export function homeStart(length: number, today: number, shown: number): number {
  const isShownNear = shown >= 0 && (today < 0 || Math.abs(shown - today) <= NEAR_TODAY);
  const anchor = isShownNear ? shown : today >= 0 ? today : length - 1;
  return startFor(anchor, length);
}

export interface Slots {
  /** The chart's width in CSS pixels. */
  readonly W: number;
  readonly start: number;
  readonly slots: number;
}

export const slotWidth = ({ W, slots }: Slots): number => (W - PAD.left - PAD.right) / slots;

/** Middle of a day's slot. */
export const dayX = (day: number, view: Slots): number =>
  PAD.left + (day + 0.5 - view.start) * slotWidth(view);

export function dayAt(x: number, view: Slots, length: number): number {
  const day = Math.round((x - PAD.left) / slotWidth(view) - 0.5 + view.start);
  return Math.min(length - 1, Math.max(0, day));
}

const STEPS = [1, 2, 2.5, 5, 10, 20, 25, 50, 100, 200, 250, 500, 1000];

/** Heights of the grid lines up to `topCm`, round in a unit of `unitCm`. */
export function ticks(topCm: number, unitCm: number): number[] {
  const top = topCm / unitCm;
  const step = stepFor(STEPS, top, 3);
  return Array.from({ length: Math.floor(top / step + 1e-9) + 1 }, (_, i) => i * step * unitCm);
}
