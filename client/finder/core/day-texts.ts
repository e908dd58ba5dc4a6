// What a tour's day says in a few words. It tells what the check against the avalanche bulletin found, and never
// calls a tour safe. Pure.
import { onDay } from '../../core/days/day-words.ts';
import { number, t } from '../../core/language/i18n.ts';
import { newSnowText } from './new-snow.ts';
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
    return {
      cls: 'warn',
      text: `${word} · ${t('{n} m of 30°+ in the problem zones', { n: number(cm) })}`,
    };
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
