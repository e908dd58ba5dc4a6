// What the shown day means for a tour. Pure.
import { labelled, number, t } from '../../core/language/i18n.ts';
import { type AvyBadge, avyBadge } from '../core/day-texts.ts';
import { wayText } from '../core/texts.ts';
import type { TourDayRecord } from '../core/tour-day.ts';

export interface ConditionsView {
  /** Of a tour that the day's ranking lists. */
  readonly score: string | null;
  /** Why it is not listed, in a sentence of its own. */
  readonly refusal: string | null;
  /** Snow, and the way to it. */
  readonly snow: string;
  readonly avalanche: AvyBadge | null;
}

const NOT_LISTED = /^not (on today['’]?s list|listed)$/i;

function newSnow({ new1, new3, new5 }: TourDayRecord): string {
  if (new3 != null) return t('{n} cm new snow in 3 days', { n: number(Math.round(new3)) });
  if (new5 != null) return t('{n} cm new snow in 5 days', { n: number(Math.round(new5)) });
  return new1 ? t('{n} cm new snow', { n: number(Math.round(new1)) }) : '';
}

function depth({ dmean }: TourDayRecord): string {
  return dmean ? t('{n} cm mean depth', { n: number(Math.round(dmean)) }) : '';
}

/** How far the skis are carried. */
function carry({ carry: metres }: TourDayRecord): string {
  if (metres == null) return '';
  if (metres === 0) return t('ski from car');
  return t('{d} carry', { d: wayText(metres) });
}

function refusalOf({ why }: TourDayRecord): string {
  const heading = t("Not on today's list");
  const reason = why.trim();
  const isSaid = !reason || NOT_LISTED.test(reason);
  const words = isSaid ? '' : t(reason);
  const adds = words && words.toLowerCase() !== heading.toLowerCase();
  return adds ? labelled(heading, words) : heading;
}

export function conditionsOf(record: TourDayRecord): ConditionsView {
  const { listed, score, note } = record;
  const told = listed ? [newSnow, depth, carry] : [depth, carry];
  const snow = told
    .map((tell) => tell(record))
    .filter(Boolean)
    .join(' · ');
  if (!listed) return { score: null, refusal: refusalOf(record), snow, avalanche: null };
  const badge = avyBadge(record);
  // The ranking's own sentence may be about the way down alone: it never stands in for the danger.
  const words = badge && !note?.includes(badge.text) ? [badge.text, note] : [note];
  return {
    score: Number.isFinite(score) ? number(Math.round(score)) : '—',
    refusal: null,
    snow,
    avalanche: badge && { cls: badge.cls, text: words.filter(Boolean).join(' · ') },
  };
}
