// The day and the hour in a few signs.
import { fmtDate } from '../../core/days/dates.ts';

/** "Thu 24 Dec", as the page's language has it. */
export const dayText = (date: string): string => fmtDate(date);

/** Midnight at the day's end is 24:00. */
export const clockText = (minutes: number): string =>
  [minutes / 60, minutes % 60].map((part) => String(Math.floor(part)).padStart(2, '0')).join(':');
