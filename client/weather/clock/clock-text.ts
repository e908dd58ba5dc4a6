// A time of day in a few signs.

/** Midnight at the day's end is 24:00. */
export const clockText = (minutes: number): string =>
  [minutes / 60, minutes % 60].map((part) => String(Math.floor(part)).padStart(2, '0')).join(':');
