// A tour's day beside its name: its score, the new snow, the avalanche danger. What is not known is a dash that says so.
import './day-slots.css';
import { fmtDate } from '../../core/days/dates.ts';
import { isToday, onDay } from '../../core/days/day-words.ts';
import { h } from '../../core/dom.ts';
import { number, sense, t } from '../../core/language/i18n.ts';
import { newSnow, newSnowText } from '../core/new-snow.ts';
import { wayText } from '../core/texts.ts';
import type { RankedDayEntry } from './day-table.ts';

export interface DaySlot {
  readonly value: string;
  readonly label: string;
  /** Why there is no value. */
  readonly why: string;
}

const snowOf = ({ new_cm, new3_cm, new5_cm }: RankedDayEntry) => ({
  ...{ new1: new_cm, new3: new3_cm, new5: new5_cm },
});

const isGiven = (value: unknown): value is number => Number.isFinite(value);

/** `date` is the entry's day, YYYY-MM-DD. */
export function daySlots(
  entry: RankedDayEntry | null | undefined,
  date?: string | null,
): DaySlot[] {
  const { score } = entry ?? {};
  const fresh = entry && newSnow(snowOf(entry));
  return [
    {
      value: isGiven(score) ? number(Math.round(score)) : '',
      label: sense('score (after its number)'),
      why: onDay(date, "Today's score is not available for this tour yet"),
    },
    {
      value: fresh?.depth ?? '',
      label: fresh?.words ?? '',
      why: t('New snow for this tour is not in the daily table yet'),
    },
    {
      value: entry ? danger(entry) : '',
      label: '',
      why: onDay(date, "Today's avalanche check is not available for this tour yet"),
    },
  ];
}

function dash(why: string): HTMLElement {
  const sign = h('span', 'tg-none', '–');
  sign.title = why;
  sign.role = 'img';
  sign.ariaLabel = why;
  return sign;
}

/** Of any day but today. */
const dayName = (date: string | null) => (date && !isToday(date) ? fmtDate(date) : '');

export function slotsHTML(
  entry: RankedDayEntry | null | undefined,
  date: string | null,
): HTMLElement {
  const day = dayName(date);
  const slots = daySlots(entry, date).map(({ value, label, why }) =>
    value ? h('span', '', h('b', '', value), label && ` ${label}`) : dash(why),
  );
  return h('span', 'tg-slots', ...slots, day && h('span', '', day));
}

/** Empty where the day knows none. */
export function danger({ avy_level: level, listed, why }: RankedDayEntry): string {
  const isFlagged = listed === false && why === 'avalanche';
  if (isFlagged)
    return `${isGiven(level) ? t('avalanche {n}', { n: level }) : t('avalanche')} (${t('flagged')})`;
  return isGiven(level) ? t('avalanche {n}', { n: level }) : '';
}

/** The snow on a way, in one line; empty when nothing is known. */
export function waySnow(entry: RankedDayEntry | null | undefined): string {
  if (!entry) return '';
  const { depth_cm: depth, carry_m: carry } = entry;
  return [
    isGiven(depth) && t('{n} cm base', { n: number(Math.round(depth)) }),
    newSnowText(snowOf(entry)),
    isGiven(carry) && (carry > 0 ? t('{d} carry', { d: wayText(carry) }) : t('ski from start')),
    danger(entry),
  ]
    .filter(Boolean)
    .join(' · ');
}

export function waySnowHTML(
  entry: RankedDayEntry | null | undefined,
  date: string | null,
): HTMLElement {
  const words = waySnow(entry);
  return h(
    'span',
    'tg-way',
    words
      ? [words, dayName(date)].filter(Boolean).join(' · ')
      : dash(onDay(date, "Today's snow on this way is not in the daily table yet")),
  );
}
