// What a tour's day says in a few words. It tells what the check against the avalanche bulletin found, and never
// calls a tour safe. Pure.
import { signed } from '../../bulletins/danger/level-here.ts';
import { onDay } from '../../core/days/day-words.ts';
import { isNumber } from '../../core/foreign-json.ts';
import { joined } from '../../core/joined.ts';
import { labelled, number, sense, t } from '../../core/language/i18n.ts';
import { cm as depthText } from '../../core/language/units.ts';
import { newSnow, newSnowText } from './new-snow.ts';
import { wayText } from './texts.ts';
import {
  CALM_LEVEL,
  isChecked,
  isUncheckedHigh,
  mayPropose,
  type TourDayAnswer,
  type TourDayRecord,
} from './tour-day.ts';

/** From calm to alarming, with `mid` for what was not told in full. */
export type AvyClass = 'ok' | 'mid' | 'warn' | 'bad';

export interface AvyBadge {
  readonly cls: AvyClass;
  readonly text: string;
}

/** Why a listed tour asks for care: its steep ground where the bulletin locates its problems. Empty where nobody found any. */
function steepGround({ cm, isRaised }: TourDayRecord): string {
  if (!cm || cm < 0) return '';
  const steep = t('{n} m of 30°+ in the problem zones', { n: number(cm) });
  // The zones of a greater danger take in more.
  return isRaised ? t('at least {risk}', { risk: steep }) : steep;
}

function sourceWord({ src, l, sub }: TourDayRecord): string {
  const n = l ? signed({ level: l, sub }) : '';
  if (src === 'bulletin') return n ? t('level {n}', { n }) : t('bulletin');
  if (src === 'estimate') return n ? t('estimate {n}', { n }) : t('estimate');
  return t('no bulletin');
}

/** As `steepGround`, and also told where there is none. Empty where nobody looked for it. */
export function steepText(record: TourDayRecord): string {
  // Without a measured line or a bulletin with its zones, nothing is known to be free of steep ground.
  const isFree = record.cm != null && isChecked(record);
  if (steepGround(record) || !isFree) return steepGround(record);
  // The check is of the line alone, and a gentle valley may lie under loaded slopes.
  const isCalm = record.l != null && record.l <= CALM_LEVEL;
  return joined(t('no 30°+ in the problem zones'), !isCalm && t('slopes above not checked'));
}

/** `day` is the one that the record tells of, YYYY-MM-DD. */
export function avyBadge(record: TourDayAnswer, day?: string | null): AvyBadge | null {
  if (!record) return null;
  const { listed, why, src, l, cm } = record;
  if (!listed && why === 'avalanche') {
    const text = onDay(day, "filtered: steep slopes in today's avalanche problem zones");
    return { cls: 'bad', text };
  }
  const steep = steepText(record);
  const text = joined(sourceWord(record), steep);
  if (cm != null && cm > 0) return { cls: 'warn', text };
  const isCalm = steep !== '' && src === 'bulletin' && l != null && l <= CALM_LEVEL;
  return { cls: isCalm ? 'ok' : 'mid', text };
}

const TWIN = 'nearly the same as another tour';
/** Reasons that readers understand. The rankings have others, which are their own affair. */
const REASONS: readonly string[] = ['avalanche', 'too little snow', TWIN];

/** Why the day's list leaves the tour out; empty for a listed tour, and where nobody knows. */
export function refusalText(record: TourDayAnswer, day?: string | null): string {
  if (!record || record.listed) return '';
  const why = record.why.startsWith('near-duplicate') ? TWIN : record.why;
  const words = onDay(day, "Not on today's list");
  return REASONS.includes(why) ? labelled(words, t(why)) : words;
}

interface ObjectionOptions {
  /** The record's day, YYYY-MM-DD. */
  readonly date: string | null;
  /** The reader wants to be warned of tours that the avalanche check takes off the list. */
  readonly isWarned: boolean;
  /** Other tours of the list have a record, and all that is published was read. */
  readonly isRanked: boolean;
}

/** Why a tour stands behind those that may be proposed. Empty for these, and where the line above the list says it. */
export function objectionText(
  record: TourDayAnswer,
  level: number,
  { date, isWarned, isRanked }: ObjectionOptions,
): string {
  if (mayPropose(record, level)) return '';
  if (record && !record.listed) {
    const badge = isWarned ? avyBadge(record, date) : null;
    return badge?.cls === 'bad' ? badge.text : refusalText(record, date);
  }
  if (isUncheckedHigh(record, level)) return t('tour not checked');
  return isRanked ? onDay(date, "Today's score is not available for this tour yet") : '';
}

/** One line for a result row. `level` is the bulletins' own by now. */
export function dayLine(record: TourDayAnswer, day?: string | null, level = 0): string {
  if (!record) return '';
  if (!record.listed) return refusalText(record, day);
  const { dmean } = record;
  const score = toldScore(record, level);
  const told = joined(
    score !== null && onDay(day, 'Today: score {n}', { n: Math.round(score) }),
    newSnowText(record),
    dmean ? t('{depth} base', { depth: depthText(dmean) }) : '',
  );
  return besideDanger(told, record);
}

/** Null where nobody gave one, and for a tour that is not proposed: a score praises it. */
export const toldScore = (record: TourDayRecord, level = 0): number | null =>
  mayPropose(record, level) && !record.unscored ? record.score : null;

/** Why the bulletin behind a danger counts for less. */
const standingWords = ({ src, isPreview, hasEnded }: TourDayRecord) =>
  src === 'bulletin' ? [isPreview && t('preview'), hasEnded && t('bulletin no longer valid')] : [];

/** The danger beside a tour's name, and whose word it is. Without a word on it, a tour with a score would pass for safe. */
export function levelText(record: TourDayRecord, ...notes: readonly string[]): string {
  const { l: level, sub, src } = record;
  if (!isNumber(level)) return t('Avalanche danger unknown');
  const n = signed({ level, sub });
  const words =
    src === 'estimate'
      ? labelled(t('avalanche'), t('estimate {n}', { n }))
      : t('avalanche {n}', { n });
  const about = [...standingWords(record), ...notes].filter(Boolean).join(', ');
  return about ? `${words} (${about})` : words;
}

/** What all rows tell of the danger: as `levelText`, and what speaks against a listed tour. */
export function dangerText(record: TourDayRecord): string {
  if (!record.listed) return levelText(record);
  const steep = steepGround(record).replace(/(\d) /, '$1\u00a0'); // rows wrap: "avalanche 4 · 400" would mislead
  const notes = steep || isChecked(record) ? [] : [t('tour not checked')];
  return joined(levelText(record, ...notes), steep);
}

/** Nothing is told of a tour's day without its danger. */
const besideDanger = (told: string, record: TourDayRecord): string =>
  joined(told, (told || isNumber(record.l)) && dangerText(record));

interface DaySlot {
  /** Empty where nobody knows. */
  readonly value: string;
  readonly label: string;
  /** Why there is no value. */
  readonly why: string;
}

/**
 * What stands beside a tour's name: its score or why the day's list leaves it out, the new snow, the danger. `date` is
 * the record's day, YYYY-MM-DD.
 */
export function daySlots(record: TourDayAnswer, date?: string | null): DaySlot[] {
  const score = record ? toldScore(record) : null;
  const refusal = refusalText(record, date);
  const fresh = record && newSnow(record);
  return [
    {
      value: score === null ? refusal : number(Math.round(score)),
      label: refusal ? '' : sense('score (after its number)'),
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
export function waySnow(record: TourDayAnswer, date?: string | null): string {
  if (!record) return '';
  const { dmean } = record;
  const snow = joined(
    refusalText(record, date),
    isNumber(dmean) && t('{depth} base', { depth: depthText(dmean) }),
    newSnowText(record),
    carryText(record, t('ski from start')),
  );
  return besideDanger(snow, record);
}
