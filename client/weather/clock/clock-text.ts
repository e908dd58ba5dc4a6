// The day and the hour in a few signs.
import { utcMidnightMs } from '../../core/days/vienna-clock.ts';
import { locale } from '../../core/language/i18n.ts';

let formatter: Intl.DateTimeFormat | undefined;

/** "Thu 24 Dec", as the page's language has it. */
export function dayText(date: string): string {
  formatter ??= new Intl.DateTimeFormat(locale, {
    weekday: 'short',
    day: 'numeric',
    month: 'short',
    timeZone: 'UTC',
  });
  return formatter.format(utcMidnightMs(date));
}

/** Midnight at the day's end is 24:00. */
export const clockText = (minutes: number): string =>
  [minutes / 60, minutes % 60].map((part) => String(Math.floor(part)).padStart(2, '0')).join(':');
