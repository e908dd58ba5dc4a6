// The columns of the finder's list, and the line above them that names them.
import { onDay } from '../../core/days/day-words.ts';
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';

/** Also the class of its cells. */
export type ColumnKey = 'avy' | 'asp' | 'gr' | 'up' | 'fun' | 'eff' | 'vs' | 'new' | 'acc' | 'src';

export interface Column {
  readonly key: ColumnKey;
  /** English, as is what it tells about the column. */
  readonly head: string;
  readonly tip: string;
  /** Where the whole name is too wide. */
  readonly short?: string;
}

export const COLUMNS: readonly Column[] = [
  {
    key: 'avy',
    head: 'Avalanche',
    tip: "Today's check against the avalanche bulletin: a check, not a judgment",
  },
  { key: 'asp', head: 'Aspect', short: 'Asp.', tip: 'Aspects of the fun descent' },
  {
    key: 'gr',
    head: 'Grade',
    tip: "The source's grade, or the steepest ground on the line where it gives none (marked *)",
  },
  { key: 'up', head: 'Climb', tip: 'Metres climbed' },
  {
    key: 'fun',
    head: 'Skiing',
    tip: 'Metres of fun descent (10° or steeper) and the heights it spans',
  },
  {
    key: 'eff',
    head: 'Effort',
    tip: 'Hours of the whole tour. The bar shows road and flat, skinning and bootpack; the rest is the way down',
  },
  {
    key: 'vs',
    head: 'vs region',
    short: 'vs reg.',
    tip: 'Snow along the descent against the regional average',
  },
  { key: 'new', head: 'New snow', short: 'New', tip: 'New snow on the fun descent' },
  { key: 'acc', head: 'Access', short: '', tip: 'How the start is reached' },
  { key: 'src', head: 'Sources', tip: 'Sources and photos' },
];

/**
 * Stands above the rows, in line with their cells. Rows name their cells themselves to who cannot see it. `date` is
 * the shown day, YYYY-MM-DD.
 */
export function columnHeadHtml(date?: string | null): HTMLElement {
  const cells = COLUMNS.map(({ key, head, short = head, tip }) => {
    const cell = h('span', `c ${key}`, short && t(short));
    cell.title = `${t(head)}: ${onDay(date, tip)}`;
    return cell;
  });
  const line = h('div', 'tg-heads', h('span', 'tg-cols', ...cells));
  line.ariaHidden = 'true';
  return line;
}
