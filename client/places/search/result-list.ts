// The elements of the search's list. All texts come from files and go in as text.
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { kindMark } from '../labels/kind-signs.ts';
import { resultLine } from './result-words.ts';
import { isTour, type SearchResult, type SearchTourRow } from './tour-rows.ts';

export interface RowParts {
  /** Unique in the page. */
  readonly id: string;
  readonly index: number;
  /** What found the row; empty when it is listed unasked. */
  readonly query: string;
  /** A town near it, and its range, where the reader needs them to know it. */
  readonly where: string;
  /** A tour's days, or one line on the day; null for neither. */
  readonly day: Node | string | null;
}

export function resultRow(row: SearchResult, parts: RowParts): HTMLButtonElement {
  const isPublished = 'published' in row && row.published;
  const button = h(
    'button',
    `sr k-${row.kind.replace(/[^\w-]/g, '')}${isPublished ? ' k-pub' : ''}`,
    isTour(row) ? h('i') : kindMark(row.kind),
    h('span', 'n', row.name),
    h('span', 'm', resultLine(row, parts.query, parts.where)),
    parts.day === null ? null : dayElement(parts.day),
  );
  button.id = parts.id;
  button.role = 'option';
  button.ariaSelected = 'false';
  button.tabIndex = -1; // the focus stays in the field, whose arrow keys reach it
  button.dataset.i = String(parts.index);
  return button;
}

const dayElement = (day: Node | string) => h('span', typeof day === 'string' ? 'm td' : 'td', day);

export const message = (text: string) => h('div', 'sr-msg', text);

export function group(title: string, rows: readonly Node[]): HTMLElement {
  const heading = h('div', 'sr-div', title);
  heading.ariaHidden = 'true'; // a listbox holds options and groups, and the group has its name
  const made = h('div', '', heading, ...rows);
  made.role = 'group';
  made.ariaLabel = title;
  return made;
}

export function finderEntry(): HTMLButtonElement {
  return h(
    'button',
    'sr-adv lrow',
    h(
      'span',
      '',
      t('Advanced ski tour finder'),
      h('small', '', t("Filters · near you · the day's conditions")),
    ),
  );
}

/** Rows whose day was not known yet learn it in place. */
export function paintDays(
  list: HTMLElement,
  results: readonly SearchResult[],
  dayOf: (row: SearchTourRow) => Node | string | null,
): void {
  for (const line of list.querySelectorAll('.sr > .td')) {
    const row = results[Number((line.parentElement as HTMLElement).dataset.i)];
    const day = row && isTour(row) ? dayOf(row) : null;
    if (day !== null) line.replaceWith(dayElement(day));
  }
}
