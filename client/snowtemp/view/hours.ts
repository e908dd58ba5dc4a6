// The days and hours of a line's view, with a forecast or without one.
import { innsbruckToday } from '../../core/days/dates.ts';
import { advanceDay, utcMidnightMs } from '../../core/days/vienna-clock.ts';
import type { CoveredDay } from '../../weather/clock/covered-days.ts';
import type { EnsembleForcing } from '../forcing/answer.ts';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
const DAY_MS = 24 * HOUR_MS;
const STEP_MIN = 5;
const LAST_STEP = 1435;

type Hours = Pick<EnsembleForcing, 't' | 'offset'>;

/** Place of a local time on the forecast's axis of hours, NaN beside it. */
export function hourPosition(
  t: readonly number[],
  date: string,
  minutes: number,
  offset: number,
): number {
  const ms = utcMidnightMs(date) + minutes * MINUTE_MS - 1000 * offset;
  const pos = (ms - t[0]!) / HOUR_MS;
  return pos >= 0 && pos <= t.length - 1 ? pos : Number.NaN;
}

/** The days of a forecast, each by the minutes that it reaches. */
export function forecastDays(
  { t, offset }: Hours,
  hasDate: (iso: string) => boolean,
): CoveredDay[] {
  const [from, to] = [t[0]! + 1000 * offset, t.at(-1)! + 1000 * offset];
  const days: CoveredDay[] = [];
  for (let start = Math.floor(from / DAY_MS) * DAY_MS; start <= to; start += DAY_MS) {
    const step = STEP_MIN * MINUTE_MS;
    const lo = Math.max(0, STEP_MIN * Math.ceil((from - start) / step));
    const hi = Math.min(LAST_STEP, STEP_MIN * Math.floor((to - start) / step));
    const date = new Date(start).toISOString().slice(0, 10);
    if (lo <= hi && hasDate(date)) days.push({ date, lo, hi });
  }
  return days;
}

/** Without a forecast: the days around today that the page has. */
export function plainDays(nowMs: number, hasDate: (iso: string) => boolean): CoveredDay[] {
  const today = innsbruckToday(nowMs);
  return Array.from({ length: 8 }, (_, i) => advanceDay(today, i - 1))
    .filter((date) => date === today || hasDate(date))
    .map((date) => ({ date, lo: 0, hi: LAST_STEP }));
}
