// The days to choose from, latest first. There are up to 370, so they are built when somebody looks and
// kept from day to day.

import { fmtDate } from '../../core/days/dates.ts';
import { siteMs } from '../../core/days/site-clock.ts';
import { h } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import { isOpen } from '../../core/panel-focus.ts';
import { dayLabel, groupOf, rowSubtitle } from '../../forecast/calendar.ts';
import type { DayRow } from '../../forecast/records.ts';
import type { ShellContext } from '../shell-context.ts';
import { fullMoonNight, nextFullMoonNight } from './moon-nights.ts';
import { isUnheardOf } from './unheard-of.ts';

/**
 * Keyed by what groupOf returns. These are English texts that t() turns into the page's language
 * while the list is built.
 */
const HEADINGS = {
  example: 'Example, last winter',
  forecast: 'Forecast',
  today: 'Today',
  archive: 'Archive',
} as const;

export interface DateList {
  /** Moves the mark to the shown day. */
  selectDateInList(): void;
  /** The calendar has new rows. */
  invalidateDateList(): void;
}

function fullMoonMark(): HTMLElement {
  const mark = h('span', '', ' ○');
  mark.title = t('Full moon night');
  return mark;
}

/**
 * A day with nothing published still gets a button, only disabled, so that the buttons stay in
 * step with the rows.
 */
function dayButton(row: DayRow, isUnheard: boolean): HTMLButtonElement {
  const { date } = row;
  // Number drops the leading zero: of '2027-01-05' the slice is '05', shown as 5.
  const day = h('b', '', number(Number(date.slice(8))));
  const month = h('small', '', fmtDate(date, { month: 'short' }));
  const name = h('span', '', dayLabel(row), fullMoonNight(date) && fullMoonMark());
  name.append(h('small', '', rowSubtitle(row, isUnheard)));
  const button = h('button', 'drow lrow', h('span', 'lead', day, month), name);
  button.disabled = !row.any;
  return button;
}

/** Made after the sheets. */
export function createDateList(ctx: ShellContext): DateList {
  const { $, S } = ctx;
  const list = $('dateList');
  /** By the days' indexes; null until they are built. */
  let dateBtns: readonly HTMLButtonElement[] | null = null;
  // What S.offline was at the last build; ensureDateList builds anew when it has changed since.
  let wasOffline = false;

  function selectDateInList(): void {
    // Nothing is lost by leaving here: renderDateList sets the mark itself once the buttons exist.
    if (!dateBtns) return;
    for (const old of list.querySelectorAll('.on')) {
      old.classList.remove('on');
      old.ariaCurrent = null;
    }
    const button = dateBtns[S.dateIdx];
    button?.classList.add('on');
    if (button) button.ariaCurrent = 'date';
  }

  function renderDateList(): void {
    const { rows } = S;
    // Built in the order of the rows, though shown in reverse, so a button's place in this array
    // is the index that setDate takes.
    const buttons = rows.map((row) => dayButton(row, isUnheardOf(row, S)));
    wasOffline = S.offline;
    const shown: HTMLElement[] = [];
    for (let index = rows.length - 1; index >= 0; index--) {
      const group = groupOf(rows[index]);
      // The row at index + 1 was put in the list just before, so a heading appears where the group
      // changes. Rows of archive, archive, today and forecast give Forecast, Today, Archive, with
      // both archive days under the last.
      const isFirst = index === rows.length - 1 || groupOf(rows[index + 1]) !== group;
      if (isFirst) shown.push(h('h3', '', t(HEADINGS[group])));
      shown.push(buttons[index]);
    }
    list.replaceChildren(...shown);
    // Has to be set before selectDateInList, which does nothing while this is null.
    dateBtns = buttons;
    selectDateInList();
    renderNote();
  }

  function renderNote(): void {
    const total = number(S.rows.length);
    const n = number(S.rows.filter(({ any }) => any).length);
    const parts = [t('{n} of {total} days published', { n, total })];
    const night = nextFullMoonNight(siteMs(ctx.runtime.nowMs()));
    if (night) parts.push(t('Next full moon: {date}', { date: fmtDate(night) }));
    $('datesNote').textContent = parts.join(' · ');
  }

  function ensureDateList(): void {
    if (!dateBtns || wasOffline !== S.offline) renderDateList();
  }

  list.addEventListener('click', ({ target }) => {
    // A click may land on the number or the month inside a button. One on a heading finds no
    // button and ends as -1.
    const button = (target as Element).closest('button');
    const index = button && dateBtns ? dateBtns.indexOf(button) : -1;
    if (index < 0) return;
    void ctx.setDate(index);
    ctx.closeSheet('sheetDates');
  });
  ctx.onSheetOpening('sheetDates', ensureDateList);

  return {
    selectDateInList,

    // The old buttons stand for indexes of the old rows, so they are dropped. A closed sheet
    // builds its list at the next opening; an open one gets no such call and is built at once.
    invalidateDateList() {
      dateBtns = null;
      if (isOpen($('sheetDates'))) renderDateList();
    },
  };
}
