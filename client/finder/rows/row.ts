// One tour of the finder's list: its title over a line of cells.
import './row.css';
import { DANGER_COLORS } from '../../bulletins/danger/danger-scale.ts';
import { type SignedLevel, signed } from '../../bulletins/danger/level-here.ts';
import { h, svg } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { miniRoseSvg } from '../controls/mini-rose.ts';
import type { FinderTour } from '../core/finder-tour.ts';
import { type AccessIcon, type Cell, type CellsDay, cellsOf, type EffortPart } from './cells.ts';
import { COLUMNS, type Column, cellLine } from './columns.ts';

/**
 * Extends the day's data for the cells: rowHtml takes its own four fields out and hands the rest
 * to cellsOf, so a new field of CellsDay gets there without a change here.
 */
export interface RowOptions extends CellsDay {
  /** Shown under the tour that it is another approach of. */
  readonly isVariant?: boolean;
  readonly on?: boolean;
  /** How long it takes to get to the start. */
  readonly travel?: string;
  /** Its title within its group. */
  readonly title?: string;
}

/** Outlines on a grid of 24 units: a cabin under its cable, a bus and a car from the front. */
const ICONS: Readonly<Record<AccessIcon, string>> = {
  lift: 'M3 7 21 3M12 5v5M6.5 10h11v9h-11zM12 10v9M6.5 15h11',
  bus: 'M6 4h12v13H6zM6 11h12M8 17v2.5M16 17v2.5M9 14.2h.1M15 14.2h.1',
  car: 'M4 17v-5l2.5-5.5h11L20 12v5zM4 12h16M6.5 17v2M17.5 17v2M7.5 14.5h.1M16.5 14.5h.1',
};

/**
 * An icon without a tip gets an empty aria-label, since the default stands in for undefined.
 */
const icon = (name: AccessIcon, label = '') =>
  svg(
    'svg',
    { viewBox: '0 0 24 24', width: 18, height: 18, role: 'img', 'aria-label': label },
    svg('path', { d: ICONS[name] }),
  );

/**
 * Returns the element it was given, so calls can be nested. An empty tip sets no title at all.
 */
function withTip<Tipped extends HTMLElement>(element: Tipped, tip: string | undefined): Tipped {
  if (tip) element.title = tip;
  return element;
}

/**
 * Shares become flex-grow factors: a part of 0.8 grows four times as much as one of 0.2.
 */
function effortBar(parts: readonly EffortPart[]): HTMLElement {
  const stretches = parts.map(({ cls, share, tip }) => {
    const stretch = withTip(h('i', cls), tip);
    stretch.style.flexGrow = String(share);
    return stretch;
  });
  return h('span', 'eb', ...stretches);
}

/**
 * A level without a colour in the table gets an empty background, which leaves the style unset.
 */
function levelTag(level: number, sub: SignedLevel['sub']): HTMLElement {
  const tag = h('b', 'level', signed({ level, sub }));
  tag.dataset.level = String(level);
  tag.style.background = DANGER_COLORS[level] ?? '';
  return tag;
}

/**
 * The order of the checks matters. A reason for missing data wins over whatever else the cell
 * holds, and photos is compared with undefined because an empty string still marks a cell of
 * sources and photos: { bold: '1', photos: '' } shows the count alone.
 */
function filled({ missing, bold, small, tip, cls = '', photos, ...cell }: Cell): HTMLElement {
  if (missing !== undefined) return withTip(h('span', 'c-empty', '–'), missing);
  if (photos !== undefined) {
    const count = bold && withTip(h('b', '', bold), tip);
    return h('span', 'sp', count, photos && withTip(h('span', 'ph', photos), t('photos')));
  }
  // The level is compared with undefined, so that a level of 0 still gets its tag.
  const content = h(
    'span',
    cls,
    bold && h('b', '', bold),
    cell.level !== undefined && levelTag(cell.level, cell.sub),
    small && h('small', '', small),
    cell.bar && effortBar(cell.bar),
    cell.icon && icon(cell.icon, tip),
  );
  return withTip(content, tip);
}

type Cells = ReturnType<typeof cellsOf>;

/**
 * The aspect column is drawn from the tour itself; the other columns look up their cell under the
 * column's key.
 */
function cellHtml({ key, head }: Column, tour: FinderTour, cells: Cells): HTMLElement {
  const content = key === 'asp' ? miniRoseSvg(tour.fun_asp, { size: 26 }) : filled(cells[key]);
  const cell = h('span', `c ${key}`, content);
  cell.dataset.cap = t(head);
  return cell;
}

/** The day has told more of the tour. The row itself stays: somebody may be pressing it. */
export function repaintRow(row: HTMLElement, tour: FinderTour, day: CellsDay): void {
  // Replacing just the children of the cell line keeps the button, its listeners, its title and
  // its selection. Without such a line in the row, nothing happens.
  const cells = cellsOf(tour, day);
  const columns = COLUMNS.map((column) => cellHtml(column, tour, cells));
  row.querySelector('.tg-cols')?.replaceChildren(...columns);
}

export function rowHtml(
  tour: FinderTour,
  { isVariant, on, travel, title, ...day }: RowOptions = {},
): HTMLButtonElement {
  const cells = cellsOf(tour, day);
  const columns = COLUMNS.map((column) => cellHtml(column, tour, cells));
  // An empty title falls back to the tour's own, as a missing one does. The lone space keeps the
  // title and the line below it apart where the button's text is read as one string.
  const row = h(
    'button',
    ['tg-row', isVariant && 'sub', on && 'on'].filter(Boolean).join(' '),
    h('span', 'tg-n', title || tour.title),
    ' ',
    h('span', 'tg-sn', [tour.sname, travel].filter(Boolean).join(' · ')),
    cellLine(columns),
  );
  row.role = 'option';
  row.ariaSelected = String(on ?? false);
  row.dataset.key = tour.key;
  return row;
}
