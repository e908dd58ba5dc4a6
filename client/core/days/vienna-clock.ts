// Wall-clock time in Europe/Vienna: minutes after local midnight to instants and back, and the
// address key that carries a set shadow time.

export const TZ = 'Europe/Vienna';
export const SUN_PARAM = 'sun';

const MINUTE_MS = 60_000;
const HOUR_MS = 3_600_000;
const DAY_MS = 86_400_000;
const DAY_MIN = 1440;

let wallClock: Intl.DateTimeFormat | undefined;
const offsets = new Map<number, number>();

/** Clocks change on the hour, so the slow formatter is asked once an hour of time. */
function offsetMs(ms: number): number {
  const hourMs = Math.floor(ms / HOUR_MS) * HOUR_MS;
  let offset = offsets.get(hourMs);
  if (offset === undefined) {
    offset = formattedMs(hourMs) - hourMs;
    offsets.set(hourMs, offset);
  }
  return offset;
}

/** The wall clock's fields read as if they were UTC. */
function formattedMs(ms: number): number {
  wallClock ??= new Intl.DateTimeFormat('en-GB', {
    timeZone: TZ,
    hourCycle: 'h23',
    year: 'numeric',
    month: 'numeric',
    day: 'numeric',
    hour: 'numeric',
    minute: 'numeric',
  });
  const field: Record<string, number> = {};
  for (const { type, value } of wallClock.formatToParts(ms)) field[type] = Number(value);
  return Date.UTC(field.year, field.month - 1, field.day, field.hour, field.minute);
}

/** The wall clock as if it were UTC, to the minute. */
const wallMs = (ms: number) => Math.floor(ms / MINUTE_MS) * MINUTE_MS + offsetMs(ms);

/** 00:00 UTC of a day written YYYY-MM-DD. */
export const utcMidnightMs = (iso: string) => Date.parse(`${iso}T00:00:00Z`);

const isoDay = (ms: number) => new Date(ms).toISOString().slice(0, 10);

/** The date in Vienna, YYYY-MM-DD. */
export const viennaDay = (ms: number) => isoDay(wallMs(ms));

/** Minutes after midnight in Vienna, 0 to 1439. */
export const viennaMinutes = (ms: number) => (wallMs(ms) % DAY_MS) / MINUTE_MS;

/**
 * The instant of a wall-clock time. In the spring gap the clock shows an hour more; of a time that
 * comes twice in autumn, it is the later.
 */
export function viennaInstant(iso: string, minutes: number): number {
  const wall = utcMidnightMs(iso) + Math.round(minutes) * MINUTE_MS;
  const estimate = wall - offsetMs(wall);
  return wall - offsetMs(estimate);
}

export function hhmm(minutes: number): string {
  const time = ((Math.round(minutes) % DAY_MIN) + DAY_MIN) % DAY_MIN;
  const two = (n: number) => String(n).padStart(2, '0');
  return `${two(Math.floor(time / 60))}:${two(time % 60)}`;
}

/** The wall clock with its offset, such as 2027-01-20T09:30:00+01:00. */
export function viennaStamp(ms: number): string {
  const [day, minutes] = [viennaDay(ms), viennaMinutes(ms)];
  const offsetMin = offsetMs(ms) / MINUTE_MS;
  const seconds = new Date(ms).toISOString().slice(17, 19);
  return `${day}T${hhmm(minutes)}:${seconds}${offsetMin < 0 ? '-' : '+'}${hhmm(Math.abs(offsetMin))}`;
}

export const advanceDay = (iso: string, days: number) => isoDay(utcMidnightMs(iso) + days * DAY_MS);

/** Whole days from one date to another. */
export const daysBetween = (from: string, to: string) =>
  Math.round((utcMidnightMs(to) - utcMidnightMs(from)) / DAY_MS);

/** A date of the calendar, written YYYY-MM-DD: there is no 31 February. */
export function isDay(text: unknown): text is string {
  if (typeof text !== 'string' || !/^[12]\d{3}-\d{2}-\d{2}$/.test(text)) return false;
  const ms = utcMidnightMs(text);
  return !Number.isNaN(ms) && isoDay(ms) === text;
}

/** Reads "0930", "930" and "9:30"; anything else is no time. */
export function parseSunParam(value: string | null | undefined): number | undefined {
  const [, hours, minutes] = /^(\d{1,2}):?(\d{2})$/.exec(value ?? '') ?? [];
  if (hours === undefined || Number(hours) > 23 || Number(minutes) > 59) return undefined;
  return Number(hours) * 60 + Number(minutes);
}

export const sunParam = (minutes: number) => hhmm(minutes).replace(':', '');
