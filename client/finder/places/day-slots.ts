// The elements of a tour's day beside its name. Where nothing is known, a dash says why; beside a depth of snow it would
// pass for a minus.
import './day-slots.css';
import { fmtDate } from '../../core/days/dates.ts';
import { isToday, onDay } from '../../core/days/day-words.ts';
import { h } from '../../core/dom.ts';
import { daySlots, waySnow } from '../core/day-texts.ts';
import type { TourDayAnswer } from '../core/tour-day.ts';

function dash(why: string): HTMLElement {
  const sign = h('span', 'tg-none', '–');
  sign.title = why;
  sign.role = 'img';
  sign.ariaLabel = why;
  return sign;
}

/** Of any day but today. */
const dayName = (date: string | null) => (date && !isToday(date) ? fmtDate(date) : '');

export function slotsHTML(record: TourDayAnswer, date: string | null): HTMLElement {
  const day = dayName(date);
  const slots = daySlots(record, date);
  const known = slots
    .filter(({ value }) => value)
    .map(({ value, label }) => h('span', '', h('b', '', value), label && ` ${label}`));
  const told = known.length ? known : [dash(slots.map(({ why }) => why).join('\n'))];
  return h('span', 'tg-slots', ...told, day && h('span', '', day));
}

export function waySnowHTML(record: TourDayAnswer, date: string | null): HTMLElement {
  const words = waySnow(record, date);
  return h(
    'span',
    'tg-way',
    words
      ? [words, dayName(date)].filter(Boolean).join(' · ')
      : dash(onDay(date, "Today's snow on this way is not in the daily table yet")),
  );
}
