// Which days of a season the chart shows, and where. Pure: places among the days count from 0, -1 is none.

import { stepFor } from '../../look/round-steps.ts';

/**
 * How many days the chart may show, the first at the start: a graded week, today and tomorrow. Each graded day in view
 * costs a file with all masts of the day.
 */
export const SPANS = { '1 week': 9, '4 weeks': 28, Season: Number.POSITIVE_INFINITY } as const;
export type Span = keyof typeof SPANS;
const LEAST_DAYS = 7;
/** Where in the window the day of interest stands: the forecast has room at its right. */
const ANCHOR = 0.72;
const NEAR_TODAY = 14;
const ALMOST = 0.01;

/** CSS pixels between the chart's edges and its plot. */
export const PAD = { left: 42, right: 8, top: 17, bottom: 31 } as const;

/** Slots of the window; a short season leaves the last ones empty. */
export const slotsOf = (length: number, span: Span): number =>
  Math.min(SPANS[span], Math.max(LEAST_DAYS, length));

const lastStart = (length: number, slots: number): number => Math.max(0, length - slots);

export const clampStart = (start: number, length: number, slots: number): number =>
  Math.min(lastStart(length, slots), Math.max(0, start));

export const isWhollyIn = (day: number, start: number, slots: number): boolean =>
  day >= start - ALMOST && day <= start + slots - 1 + ALMOST;

/** From the first day that is seen, if only in part, up to the one after the last. */
export const daysInView = (start: number, slots: number): readonly [from: number, to: number] => [
  Math.floor(start + ALMOST),
  Math.ceil(start + slots - ALMOST),
];

export const isAtStart = (start: number): boolean => start <= ALMOST;
export const isAtEnd = (start: number, length: number, slots: number): boolean =>
  start >= lastStart(length, slots) - ALMOST;

/** The start that puts a day where the day of interest stands. */
export const startFor = (day: number, length: number, slots: number): number =>
  clampStart(day - Math.round(ANCHOR * slots), length, slots);

export function homeStart(length: number, slots: number, today: number, shown: number): number {
  const isShownNear = shown >= 0 && (today < 0 || Math.abs(shown - today) <= NEAR_TODAY);
  const anchor = isShownNear ? shown : today >= 0 ? today : length - 1;
  return startFor(anchor, length, slots);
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
