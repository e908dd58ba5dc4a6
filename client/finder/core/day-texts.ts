// What a tour's day says in a few words. It tells what the check against the avalanche bulletin found, and never
// calls a tour safe. Pure.
import { onDay } from '../../core/days/day-words.ts';
import { isNumber } from '../../core/foreign-json.ts';
import { number, sense, t } from '../../core/language/i18n.ts';
import { newSnow, newSnowText } from './new-snow.ts';
import { wayText } from './texts.ts';
import type { TourDayAnswer, TourDayRecord } from './tour-day.ts';

/** From calm to alarming, with `mid` for what was not told in full. */
export type AvyClass = 'ok' | 'mid' | 'warn' | 'bad';

export interface AvyBadge {
  readonly cls: AvyClass;
  readonly text: string;
}

/** Highest danger level that may look calm. */
const CALM_LEVEL = 2;

function sourceWord({ src, l }: TourDayRecord): string {
  if (src === 'bulletin') return l ? t('level {n}', { n: l }) : t('bulletin');
  if (src === 'estimate') return l ? t('estimate {n}', { n: l }) : t('estimate');
  return t('no bulletin');
}

/** `day` is the one that the record tells of, YYYY-MM-DD. */
export function avyBadge(record: TourDayAnswer, day?: string | null): AvyBadge | null {
  if (!record) return null;
  const { listed, why, src, l, cm } = record;
  if (!listed && why === 'avalanche') {
    const text = onDay(day, "filtered: steep slopes in today's avalanche problem zones");
    return { cls: 'bad', text };
  }
  const word = sourceWord(record);
  if (cm != null && cm > 0) {
    const steep = t('{n} m of 30°+ in the problem zones', { n: number(cm) });
    // The zones of a greater danger take in more.
    const text = record.isRaised ? t('at least {risk}', { risk: steep }) : steep;
    return { cls: 'warn', text: `${word} · ${text}` };
  }
  // Without a measured line or a bulletin with its zones, nothing is known to be free of steep ground.
  if (cm == null || src === 'none') return { cls: 'mid', text: word };
  const isCalm = src === 'bulletin' && l != null && l <= CALM_LEVEL;
  return { cls: isCalm ? 'ok' : 'mid', text: `${word} · ${t('no 30°+ in the problem zones')}` };
}

/** One line for a result row. A near-identical line of a listed tour has none: its twin says it all. */
export function dayLine(record: TourDayAnswer, day?: string | null): string {
  if (!record) return '';
  const { listed, why, score, dmean } = record;
  if (!listed) {
    if (why.startsWith('near-duplicate')) return '';
    return onDay(day, 'Today: not listed ({why})', { why: onDay(day, why || 'no forecast') });
  }
  return [
    onDay(day, 'Today: score {n}', { n: Math.round(score) }),
    newSnowText(record),
    dmean && t('{n} cm base', { n: Math.round(dmean) }),
    avyBadge(record, day)?.text,
  ]
    .filter(Boolean)
    .join(' · ');
}

/** Null where nobody gave one. */
export const toldScore = ({ listed, unscored, score }: TourDayRecord): number | null =>
  listed && !unscored ? score : null;

/** The danger beside a tour's name. Empty where the day knows none. */
export function dangerText({ l: level, listed, why }: TourDayRecord): string {
  const words = isNumber(level) ? t('avalanche {n}', { n: level }) : '';
  const isFlagged = !listed && why === 'avalanche';
  return isFlagged ? `${words || t('avalanche')} (${t('flagged')})` : words;
}

interface DaySlot {
  readonly value: string;
  readonly label: string;
  /** Why there is no value. */
  readonly why: string;
}

/** What stands beside a tour's name: its score, the new snow, the danger. `date` is the record's day, YYYY-MM-DD. */
export function daySlots(record: TourDayAnswer, date?: string | null): DaySlot[] {
  const score = record ? toldScore(record) : null;
  const fresh = record && newSnow(record);
  return [
    {
      value: score === null ? '' : number(Math.round(score)),
      label: sense('score (after its number)'),
      why: onDay(date, "Today's score is not available for this tour yet"),
    },
    {
      value: fresh?.depth ?? '',
      label: fresh?.words ?? '',
      why: t('New snow for this tour is not in the daily table yet'),
    },
    {
      value: record ? dangerText(record) : '',
      label: '',
      why: onDay(date, "Today's avalanche check is not available for this tour yet"),
    },
  ];
}

/** How far the skis are carried; `none` is said of a start on snow. */
export function carryText({ carry }: TourDayRecord, none: string): string {
  if (!isNumber(carry)) return '';
  return carry > 0 ? t('{d} carry', { d: wayText(carry) }) : none;
}

/** The snow on a way, in one line; empty when nothing is known. */
export function waySnow(record: TourDayAnswer): string {
  if (!record) return '';
  const { dmean } = record;
  return [
    isNumber(dmean) && t('{n} cm base', { n: number(Math.round(dmean)) }),
    newSnowText(record),
    carryText(record, t('ski from start')),
    dangerText(record),
  ]
    .filter(Boolean)
    .join(' · ');
}
