// Positions on the charts' axis: days from the first day's local midnight in Vienna. They are read from
// the local time of a stamp, never from its place in the list, so that a day of 23 or 25 hours moves no
// other day.
import { daysBetween } from '../core/days/vienna-clock.ts';

/** Of a weather window: before today, and from today on. */
export const PAST_DAYS = 2;
export const FORECAST_DAYS = 5;
export const DAYS = PAST_DAYS + FORECAST_DAYS;

/** `time` is "YYYY-MM-DDTHH:MM" by the clock on the wall. */
export function timeX(time: string, start: string): number {
  const [, hour = '0', minute = '0'] = /T(\d+):?(\d+)?/.exec(time) ?? [];
  return daysBetween(start, time.slice(0, 10)) + (Number(hour) + Number(minute) / 60) / 24;
}

export const instantX = (ms: number, start: string, utcOffsetS: number) =>
  timeX(new Date(ms + 1000 * utcOffsetS).toISOString(), start);
