// The days and hours of a line's view, with a forecast or without one.
import { innsbruckToday } from '../../core/days/dates.ts';
import {
  advanceDay,
  viennaDay,
  viennaInstant,
  viennaMinutes,
} from '../../core/days/vienna-clock.ts';
import type { CoveredDay } from '../../weather/clock/covered-days.ts';

const HOUR_MS = 3_600_000;
const HOUR_MIN = 60;
const STEP_MIN = 5;
const LAST_STEP = 1435;

/** Place of a local time on the forecast's axis of hours, NaN beside it. */
export function hourPosition(t: readonly number[], date: string, minutes: number): number {
  const pos = (viennaInstant(date, minutes) - t[0]!) / HOUR_MS;
  return pos >= 0 && pos <= t.length - 1 ? pos : Number.NaN;
}

/**
 * The days of a forecast, each by the minutes that it reaches. Around a change of the clocks, the service's days begin
 * an hour beside ours: nobody looks for a day of one hour.
 */
export function forecastDays(
  t: readonly number[],
  hasDate: (iso: string) => boolean,
): CoveredDay[] {
  const [from, to] = [t[0]!, t.at(-1)!];
  const [first, last] = [viennaDay(from), viennaDay(to)];
  const days: CoveredDay[] = [];
  for (let date = first; date <= last; date = advanceDay(date, 1)) {
    const lo = date === first ? STEP_MIN * Math.ceil(viennaMinutes(from) / STEP_MIN) : 0;
    const hi = date === last ? STEP_MIN * Math.floor(viennaMinutes(to) / STEP_MIN) : LAST_STEP;
    if (hi - lo >= HOUR_MIN && hasDate(date)) days.push({ date, lo, hi });
  }
  return days;
}

/** Without a forecast: the days around today that the page has, as far back as a forecast reaches. */
export function plainDays(nowMs: number, hasDate: (iso: string) => boolean): CoveredDay[] {
  const today = innsbruckToday(nowMs);
  return Array.from({ length: 10 }, (_, i) => advanceDay(today, i - 3))
    .filter((date) => date === today || hasDate(date))
    .map((date) => ({ date, lo: 0, hi: LAST_STEP }));
}
