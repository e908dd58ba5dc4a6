// The half of the day that the bulletins are read for, and the words that name one.
import { viennaDay, viennaMinutes } from '../../core/days/vienna-clock.ts';
import type { PeriodKey } from '../day-file.ts';
import type { Period } from '../selected-state.ts';

const NOON_MIN = 720;

/** From the page's word to that of the day file. */
const PERIOD_KEY = { morning: 'earlier', afternoon: 'later' } as const;

/** Clock words in the prose of the services that fix a half of the day. */
const TIME_EARLIER: readonly string[] = ['morning', 'early_morning', 'first_half_night'];
const TIME_LATER: readonly string[] = [
  'afternoon',
  'during_day',
  'from_midday',
  'second_half_day',
  'late_day',
];
/** An order within one sentence, no time of day. */
export const TIME_ORDINAL: readonly string[] = ['first', 'next'];

export const otherHalf = (half: Period): Period => (half === 'morning' ? 'afternoon' : 'morning');

const isPeriod = (word: unknown): word is Period => word === 'morning' || word === 'afternoon';

/** The day file's key, from either way of naming a period. */
export function periodKey(word: string | null | undefined): PeriodKey | null {
  if (isPeriod(word)) return PERIOD_KEY[word];
  return word === 'earlier' || word === 'later' || word === 'all_day' ? word : null;
}

/** And back. */
export const pageHalf = (key: PeriodKey | null): Period | null =>
  key === 'earlier' ? 'morning' : key === 'later' ? 'afternoon' : null;

/** Whether what is given for `per` counts in the asked period. The whole day takes part in both halves. */
export const isInPeriod = (per: string | null | undefined, asked: PeriodKey | null) =>
  !per || per === 'all_day' || !asked || asked === 'all_day' || per === asked;

export function periodOfTime(time: string | null | undefined): 'earlier' | 'later' | null {
  if (!time) return null;
  if (TIME_EARLIER.includes(time)) return 'earlier';
  return TIME_LATER.includes(time) ? 'later' : null;
}

export interface PeriodWish {
  /** What somebody chose; anything but a period leaves it to the clock. */
  readonly period?: string | null;
  /** The page's sun clock, minutes after midnight in Vienna. */
  readonly minutes?: number | null;
  readonly day?: string | null;
  readonly now: number;
  /** Nothing where nobody knows: then finite minutes are taken for one. */
  readonly hasSun?: boolean | null;
}

/** A day ahead opens with its morning, unless the sun clock is set. */
export function periodOf({ period, minutes, day, now, hasSun }: PeriodWish): Period {
  if (isPeriod(period)) return period;
  const clockMin = Number.isFinite(minutes) ? Number(minutes) : undefined;
  const hasClock = hasSun ?? clockMin !== undefined;
  if (!hasClock && day && day > viennaDay(now)) return 'morning';
  return (clockMin ?? viennaMinutes(now)) < NOON_MIN ? 'morning' : 'afternoon';
}
