// What to do with tours whose steep slopes lie in the day's avalanche problems.
import { fmtDate } from '../../../core/days/dates.ts';
import { onDay } from '../../../core/days/day-words.ts';
import { h } from '../../../core/dom.ts';
import { labelled, t } from '../../../core/language/i18n.ts';
import { checkOf, type DayCheck } from '../../core/day-check.ts';
import type { FinderFilterState } from '../filter-state.ts';
import type { KnownDay } from '../known-day.ts';
import { hint } from './fields.ts';
import type { Popover } from './popover.ts';

/**
 * Offers the three ways of treating tours by the day's avalanche check as radio buttons, with a
 * line under them on what that check went by. A choice goes into the filter state at once. The
 * line is taken from what is known of the day for the present list, and is written anew whenever
 * the list is refreshed.
 */
const CHOICES: readonly (readonly [value: FinderFilterState['avy'], name: string])[] = [
  ['pass', 'Passes the bulletin check'],
  ['warn', 'Show with a warning'],
  ['all', 'Show all'],
];

/**
 * The number of services is text, so it is compared with '1' to choose the singular.
 */
function bulletinWords(check: DayCheck | null): string {
  if (!check) return t('no avalanche bulletin');
  if (check.against !== 'bulletin') return t('no official bulletin: Velmora estimates only');
  return check.services === '1'
    ? t('avalanche bulletins from one service')
    : t('avalanche bulletins from {n} services', { n: check.services });
}

/** Empty until the tours have come. */
export function dayWords({ date, index, isChecked, isCut }: KnownDay): string {
  if (!date) return '';
  // A failed reading is told only where no check is known; if some of the tours were checked, the
  // words go on to the index.
  if (isCut && !isChecked) {
    return `${labelled(fmtDate(date), t('not all conditions of this day could be read'))}.`;
  }
  if (!index) return onDay(date, "Today's check is not published for this day.");
  // An index without a check still gets a sentence, since null reads as no bulletin.
  return `${labelled(fmtDate(date), bulletinWords(checkOf(index)))}.`;
}

export const avalanche: Popover = {
  title: 'Avalanche today',
  fields: ['avy'],
  mount(body, context) {
    const { state, change, settle, parts } = context;
    const rows = CHOICES.map(([avy, name]) => {
      const button = h('input');
      button.type = 'radio';
      // The common name makes the browser keep just one of the three chosen.
      button.name = 'finder-avalanche';
      button.checked = state.avy === avy;
      button.addEventListener('change', () => {
        change({ avy });
        settle();
      });
      return h('label', 'lrow', button, t(name));
    });
    const group = h('div', 'radios', ...rows);
    group.role = 'radiogroup';
    group.ariaLabel = onDay(parts.date(), 'Avalanche today');
    const line = h('p', 'day');
    const write = () => {
      line.textContent = dayWords(context.found().day);
    };
    // Written once here, because `refreshed` comes only with a later change of the list.
    write();
    const about = t(
      "A check of the line against the day's bulletin, not a judgment of the day. Tours it filters are hidden, marked or shown as you choose.",
    );
    body.append(group, line, hint(about));
    return { refreshed: write };
  },
};
