// Days and times as people read them. A product's day is a UTC day, "today" and clock times are
// Vienna's.
import { locale, number, t } from '../language/i18n.ts';
import { siteMs } from './site-clock.ts';
import { advanceDay, TZ, utcMidnightMs, viennaDay, viennaMinutes } from './vienna-clock.ts';

const HOUR_MS = 3_600_000;

/** YYYY-MM-DD. `now` is the device's time. */
export const innsbruckToday = (now: Date | number = Date.now()) => viennaDay(siteMs(Number(now)));

/** Minutes after midnight there. `nowMs` is the device's time. */
export const innsbruckMinutes = (nowMs: number) => viennaMinutes(siteMs(nowMs));

export const addDays = advanceDay;

export function fmtDate(
  iso: string,
  options: Intl.DateTimeFormatOptions = { weekday: 'short', day: 'numeric', month: 'short' },
): string {
  return formatter({ ...options, timeZone: 'UTC' }).format(utcMidnightMs(iso));
}

export const weekday = (iso: string, long = false) =>
  fmtDate(iso, { weekday: long ? 'long' : 'short' });

/** What has come or gone in so many days. */
export const inDays = (what: string, n: number) =>
  n === 1 ? t('{what} in 1 day', { what }) : t('{what} in {n} days', { what, n });

const CLOCK = { hour: '2-digit', minute: '2-digit', timeZone: TZ } as const;

export const fmtTime = (instant: string) => fmtInstant(instant, CLOCK);

export const fmtDateTime = (instant: string) =>
  fmtInstant(instant, { weekday: 'short', day: 'numeric', month: 'short', ...CLOCK });

function fmtInstant(instant: string, options: Intl.DateTimeFormatOptions): string {
  const ms = Date.parse(instant);
  return Number.isNaN(ms) ? '' : formatter(options).format(ms);
}

const formatters = new Map<string, Intl.DateTimeFormat>();

/** Making one costs far more than using it, and lists of days use hundreds. */
function formatter(options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat {
  const key = JSON.stringify(options);
  let made = formatters.get(key);
  if (!made) {
    made = new Intl.DateTimeFormat(locale, options);
    formatters.set(key, made);
  }
  return made;
}

/** Since an instant that the site has told. `nowMs` is the device's time. */
export function hoursAgo(instant: string, nowMs = Date.now()): number | undefined {
  const ms = Date.parse(instant);
  return Number.isNaN(ms) ? undefined : (siteMs(nowMs) - ms) / HOUR_MS;
}

export interface RunInfo {
  date: string | undefined;
  hour: number | undefined;
  label: string;
  utc?: string;
}

/** `run` is YYYYMMDDHH, UTC. */
export function runInfo(run: string | undefined): RunInfo {
  const [, year, month, day, hour] = /^(\d{4})(\d{2})(\d{2})(\d{2})$/.exec(run ?? '') ?? [];
  if (hour === undefined) return { date: undefined, hour: undefined, label: t('unknown run') };
  return {
    date: `${year}-${month}-${day}`,
    hour: Number(hour),
    label: runLabel(hour),
    utc: `${hour} UTC`,
  };
}

function runLabel(hour: string): string {
  if (hour === '12') return t('evening run');
  if (hour === '00') return t('morning run');
  return t('{hour} UTC run', { hour });
}

export const leadLabel = (leadH: number | undefined) =>
  leadH ? t('{n} h ahead', { n: number(leadH) }) : t('day of');
