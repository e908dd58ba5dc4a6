// What the shown day means for a tour. Pure.
import { number, t } from '../../core/language/i18n.ts';
import { type AvyBadge, avyBadge, carryText, refusalText, toldScore } from '../core/day-texts.ts';
import { newSnowText } from '../core/new-snow.ts';
import { isChecked, type TourDayRecord } from '../core/tour-day.ts';

export interface ConditionsView {
  /** Of a tour that the day's ranking lists. */
  readonly score: string | null;
  /** Why it is not listed, in a sentence of its own. */
  readonly refusal: string | null;
  /** Snow, and the way to it. */
  readonly snow: string;
  readonly avalanche: AvyBadge | null;
  /** What the score rests on, and whether the danger was looked at. */
  readonly basis: string | null;
}

/** By what the tour was compared with. */
const BASIS = {
  bulletin:
    'From forecast snow, melt and weather along the line, filtered by the avalanche bulletin. Not a hazard assessment.',
  estimate:
    'From forecast snow, melt and weather along the line, filtered by an estimate of the avalanche danger, not by a bulletin. Not a hazard assessment.',
  none: 'From forecast snow, melt and weather along the line, not checked against the avalanche bulletin. Not a hazard assessment.',
} as const;

/** The tour whose line is all but the same, by its lasting id; null where the ranking names none. */
export const twinOf = ({ why }: TourDayRecord): string | null =>
  /^near-duplicate of (.+)$/.exec(why)?.[1] ?? null;

function depth({ dmean }: TourDayRecord): string {
  return dmean ? t('{n} cm mean depth', { n: number(Math.round(dmean)) }) : '';
}

const carry = (record: TourDayRecord) => carryText(record, t('ski from car'));

/** `date` is the record's day, YYYY-MM-DD. */
export function conditionsOf(record: TourDayRecord, date: string | null): ConditionsView {
  const { listed, note, src, checkedBy = src } = record;
  const told = listed ? [newSnowText, depth, carry] : [depth, carry];
  const snow = told
    .map((tell) => tell(record))
    .filter(Boolean)
    .join(' · ');
  if (!listed) {
    return { score: null, refusal: refusalText(record, date), snow, avalanche: null, basis: null };
  }
  const score = toldScore(record);
  const badge = avyBadge(record, date);
  // The ranking's own sentence may be about the way down alone: it never stands in for the danger.
  const words = badge && !note?.includes(badge.text) ? [badge.text, note] : [note];
  return {
    score: score === null ? '—' : number(Math.round(score)),
    refusal: null,
    snow,
    avalanche: badge && { cls: badge.cls, text: words.filter(Boolean).join(' · ') },
    basis: t(BASIS[isChecked(record) ? checkedBy : 'none']),
  };
}
