// What the shown day means for a tour. Pure.
import { joined } from '../../core/joined.ts';
import { number, t } from '../../core/language/i18n.ts';
import { cm } from '../../core/language/units.ts';
import type { TourDanger } from '../../tour/danger/tour-danger.ts';
import {
  type AvyBadge,
  avyBadge,
  carryText,
  refusalText,
  steepText,
  toldScore,
} from '../core/day-texts.ts';
import { newSnowText } from '../core/new-snow.ts';
import { isChecked, type TourDayRecord } from '../core/tour-day.ts';

export interface ConditionsView {
  /** Of a tour that the day's ranking lists. */
  readonly score: string | null;
  /** Why it is not listed, in a sentence of its own. */
  readonly refusal: string | null;
  /** Snow, and the way to it. */
  readonly snow: string;
  readonly levels: TourDanger | null;
  /** What the check against them found, and the levels that it went by if those are others. */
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
  return dmean ? t('{depth} mean depth', { depth: cm(dmean) }) : '';
}

const carry = (record: TourDayRecord) => carryText(record, t('ski from car'));

/** What the ranking went by has to do until the tour's own line has been read. */
const rankedDanger = ({ l: level, sub, src }: TourDayRecord): TourDanger | null =>
  level && src !== 'none' ? { level, sub, halves: [], isEstimate: src === 'estimate' } : null;

/** `date` is the record's day, YYYY-MM-DD, and `along` the danger along the line, where that is known. */
export function conditionsOf(
  record: TourDayRecord,
  date: string | null,
  along: TourDanger | null = null,
): ConditionsView {
  const { listed, note, src, checkedBy = src } = record;
  const told = listed ? [newSnowText, depth, carry] : [depth, carry];
  const snow = joined(...told.map((tell) => tell(record)));
  const levels = along ?? rankedDanger(record);
  if (!listed) {
    const refusal = refusalText(record, date);
    return { score: null, refusal, snow, levels, avalanche: null, basis: null };
  }
  const score = toldScore(record);
  const badge = avyBadge(record, date);
  const isTold = levels !== null && levels.level === record.l;
  const found = isTold ? steepText(record) : badge?.text;
  // The ranking's own sentence may be about the way down alone: it never stands in for the danger.
  const words = found && !note?.includes(found) ? [found, note] : [note];
  return {
    score: score === null ? '—' : number(Math.round(score)),
    refusal: null,
    snow,
    levels,
    avalanche: badge && { cls: badge.cls, text: joined(...words) },
    basis: t(BASIS[isChecked(record) ? checkedBy : 'none']),
  };
}
