// The columns of the finder's list, and the line above them that names them.
import { onDay } from '../../core/days/day-words.ts';
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';

/** Also the class of its cells. */
export type ColumnKey = 'avy' | 'asp' | 'gr' | 'up' | 'fun' | 'eff' | 'vs' | 'new' | 'acc' | 'src';

export interface Column {
  readonly key: ColumnKey;
  /** A track of the grid; "fr" shares out what the fixed ones leave. */
  readonly width: `${number}fr` | `${number}px`;
  /** English, as is what it tells about the column. */
  readonly head: string;
  readonly tip: string;
  /** Where the whole name is too wide. */
  readonly short?: string;
}

export const COLUMNS: readonly Column[] = [
  {
    key: 'avy',
    width: '1.25fr',
    head: 'Avalanche',
    tip: "Today's check against the avalanche bulletin: a check, not a judgment",
  },
  { key: 'asp', width: '28px', head: 'Aspect', short: 'Asp.', tip: 'Aspects of the fun descent' },
  {
    key: 'gr',
    width: '1fr',
    head: 'Terrain',
    tip: "The source's grade, or the steepest ground on the line where it gives none (marked *)",
  },
  { key: 'up', width: '1fr', head: 'Climb', tip: 'Metres climbed' },
  {
    key: 'fun',
    width: '1.35fr',
    head: 'Skiing',
    tip: 'Metres of fun descent (10° or steeper) and the heights it spans',
  },
  {
    key: 'eff',
    width: '1fr',
    head: 'Effort',
    tip: 'Hours of the whole tour. The bar shows road and flat, skinning and bootpack; the rest is the way down',
  },
  {
    key: 'vs',
    width: '1fr',
    head: 'vs region',
    short: 'vs reg.',
    tip: 'Snow along the descent against the regional average',
  },
  {
    key: 'new',
    width: '0.85fr',
    head: 'New snow',
    short: 'New',
    tip: 'New snow on the fun descent',
  },
  { key: 'acc', width: '20px', head: 'Access', short: '', tip: 'How the start is reached' },
  { key: 'src', width: '0.85fr', head: 'Sources', tip: 'Sources and photos' },
];

const TRACKS = COLUMNS.map(({ width }) =>
  width.endsWith('fr') ? `minmax(0, ${width})` : width,
).join(' ');

/** Cells in the columns' widths, of a row or of the heads above it. */
export function cellLine(cells: readonly HTMLElement[]): HTMLElement {
  const line = h('span', 'tg-cols', ...cells);
  line.style.setProperty('--column-tracks', TRACKS);
  return line;
}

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
  const line = h('div', 'tg-heads', cellLine(cells));
  line.ariaHidden = 'true';
  return line;
}
