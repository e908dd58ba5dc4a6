// When a day file is valid. Only what it says of itself counts, never the address it came from.
import { advanceDay, isDay, viennaDay, viennaInstant } from '../../core/days/vienna-clock.ts';
import type { AvalancheDayFile } from '../day-file.ts';
import type { Period } from '../selected-state.ts';

const HOUR_MS = 3_600_000;
/** Bulletins are filed under a day by the same rule. */
const MIN_OVERLAP_H = 6;
/** Minutes after midnight in Vienna that stand for a half of the day, or for the whole of it. */
const MORNING_MIN = 9 * 60;
const NOON_MIN = 12 * 60;
const AFTERNOON_MIN = 15 * 60;

export interface StatedValidity {
  readonly day: string | null;
  /** ISO date-times in UTC, and the same as milliseconds. */
  readonly from: string | null;
  readonly to: string | null;
  readonly fromMs: number | null;
  readonly toMs: number | null;
  /** It has a start or an end. */
  readonly stated: boolean;
}

export const isoDay = (text: unknown): string | null => (isDay(text) ? text : null);

/** Milliseconds. A time without an offset is none: browsers would read it as their own local time. */
export function parseTs(text: unknown): number | null {
  if (typeof text !== 'string') return null;
  if (!/^\d{4}-\d\d-\d\dT\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d:\d\d)$/.test(text)) return null;
  const ms = Date.parse(text);
  return Number.isNaN(ms) ? null : ms;
}

export function validRange(doc: AvalancheDayFile | null | undefined): StatedValidity {
  const parts = [...(doc?.bulletins ?? []), ...Object.values(doc?.coverage ?? {})];
  const fromMs = instants(parts.map(({ from }) => from)).at(0) ?? null;
  const toMs = instants(parts.map(({ to }) => to)).at(-1) ?? null;
  return {
    day: isoDay(doc?.day),
    from: isoTime(fromMs),
    to: isoTime(toMs),
    fromMs,
    toMs,
    stated: fromMs !== null || toMs !== null,
  };
}

/** In order, without those that are no times. */
const instants = (texts: readonly (string | undefined)[]) =>
  texts
    .map(parseTs)
    .filter((ms) => ms !== null)
    .sort((a, b) => a - b);

const isoTime = (ms: number | null) => (ms === null ? null : new Date(ms).toISOString());

/** Null when the file states no times. */
export function overlapsDay(
  doc: AvalancheDayFile | null | undefined,
  day: string,
  minH = MIN_OVERLAP_H,
): boolean | null {
  const { stated, fromMs, toMs } = validRange(doc);
  if (!stated) return null;
  const start = Math.max(fromMs ?? Number.NEGATIVE_INFINITY, viennaInstant(day, 0));
  const end = Math.min(toMs ?? Number.POSITIVE_INFINITY, viennaInstant(advanceDay(day, 1), 0));
  return end - start >= minH * HOUR_MS;
}

/** From the start up to, but not at, the end. Null when the file states no times. */
export function coversMs(doc: AvalancheDayFile | null | undefined, ms: number): boolean | null {
  const { stated, fromMs, toMs } = validRange(doc);
  if (!stated) return null;
  return (fromMs === null || ms >= fromMs) && (toMs === null || ms < toMs);
}

/** The instant that a day and its half are judged by. */
export function periodMs(day: string, period: Period | null | undefined, now: number): number {
  if (period) return viennaInstant(day, period === 'morning' ? MORNING_MIN : AFTERNOON_MIN);
  return viennaDay(now) === day ? now : viennaInstant(day, NOON_MIN);
}
