// The list of tours: groups of rows, page after page, under the tours that people have shared. Rows are made as the
// reader comes near them, however long a group is.
import './tour-list.css';
import { h } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import type { FinderTour } from '../core/finder-tour.ts';
import type { GroupMode, TourGroup } from '../core/groups.ts';
import type { SharedTour } from '../core/shared-tours.ts';
import { toursText } from '../core/texts.ts';
import { type CellsDay, cellsOf } from '../rows/cells.ts';
import { repaintRow, rowHtml } from '../rows/row.ts';
import { rowTitles } from '../rows/row-titles.ts';
import { groupBox } from './group-box.ts';
import { groupsOnPages, listedTours, PAGE } from './list-pages.ts';
import { createSharedList, type SharedListView } from './shared-list.ts';

/** Rows that fill a screen, and those that follow each time the reader nears the end of what is there. */
const FIRST_ROWS = 12;
const NEXT_ROWS = 10;
/** How near that is. */
const AHEAD_PX = 800;
/** So many can be made anew at once, where only what they say has changed. */
const KEPT_ROWS = 120;

export interface TourListView extends SharedListView {
  readonly groups: readonly TourGroup[];
  readonly group: GroupMode;
  /** The reader looks at the tours on the screen only. */
  readonly isOnScreen: boolean;
  /** There are filters, or a text, to reset. */
  readonly isFiltered: boolean;
  /** Where none of them answers: how far out the next one lies that does. */
  readonly nextKm: number | null;
  /** How many there are that only the day's avalanche check hides. */
  readonly unsafe: number;
  readonly selected: string | null;
}

export interface TourListParts {
  /** The shown one. */
  dayOf(tour: FinderTour): CellsDay;
  /** What stands beside its title. */
  wordsOf(tour: FinderTour): string;
  /** A row was pressed. */
  select(key: string): void;
  openPublished(slug: string): void;
  resetFilters(): void;
  /** The filters stay. */
  dropText(): void;
  /** Those that the avalanche check hides come back, each with its warning. */
  showUnsafe(): void;
  lookOnScreen(): void;
  /** Until the map shows so many kilometres around its middle. */
  zoomOut(km: number): void;
  resized(): void;
}

export interface TourList {
  render(view: TourListView): void;
  setShared(tours: readonly SharedTour[]): void;
  /** More is known of a tour's day. */
  repaint(tour: FinderTour): void;
  /** Marks its row, and no other. */
  mark(key: string | null): void;
  /** Makes the rows of a whole page, for who won't scroll through them. */
  drawPage(): void;
  /** The keyboard goes on from the marked row. */
  focus(): void;
}

const isSameList = (a: readonly TourGroup[], b: readonly TourGroup[]): boolean =>
  a.length === b.length &&
  a.every((group, i) => {
    const other = b[i]!;
    return (
      group.key === other.key &&
      group.n === other.n &&
      group.rows.every(({ tour }, row) => tour === other.rows[row]?.tour)
    );
  });

export function createTourList(host: HTMLElement, parts: TourListParts): TourList {
  const published = h('div', 'published');
  const rows = h('div', 'tours');
  rows.role = 'listbox';
  rows.ariaLabel = t('ski tours');
  const foot = h('div', 'foot');
  host.append(published, rows, foot);
  const shared = createSharedList(published, {
    open: parts.openPublished,
    resized: parts.resized,
  });

  let view: TourListView = {
    groups: [],
    group: 'objective',
    isOnScreen: false,
    isFiltered: false,
    nextKm: null,
    unsafe: 0,
    selected: null,
    text: '',
    around: null,
    me: null,
  };
  let pages = 1;
  /** The tours that have a row, and what each said when it was made. */
  let drawn: { readonly tour: FinderTour; readonly said: string }[] = [];
  /** Makes a row at each step. */
  let drawing: Iterator<void> | null = null;
  /** Where Tab enters the list; the arrow keys lead from row to row. */
  let stop: HTMLElement | null = null;

  function setStop(row: HTMLElement): void {
    if (stop) stop.tabIndex = -1;
    stop = row;
    row.tabIndex = 0;
  }

  /** The words themselves: what they go by, as the unit or today's date, is more than a list here could name. */
  const wordsOn = (tour: FinderTour) =>
    JSON.stringify([cellsOf(tour, parts.dayOf(tour)), parts.wordsOf(tour)]);

  const rowOf = (key: string | null) =>
    key === null ? null : rows.querySelector<HTMLElement>(`[data-key="${CSS.escape(key)}"]`);

  function* draw(groups: readonly TourGroup[]): Generator<void> {
    for (const group of groups) {
      const climb = group.asc > 0 && t('up to {m} m of climbing', { m: number(group.asc) });
      const box = groupBox(group.title, [toursText(group.n), climb].filter(Boolean).join(' · '));
      rows.append(box);
      const listed = listedTours(group);
      const titles = rowTitles(
        listed.map(({ tour }) => tour),
        view.group,
      );
      for (const { tour, isVariant } of listed) {
        const row = rowHtml(tour, {
          ...parts.dayOf(tour),
          isVariant,
          on: tour.key === view.selected,
          travel: parts.wordsOf(tour),
          title: titles.get(tour.key),
        });
        drawn.push({ tour, said: wordsOn(tour) });
        row.tabIndex = -1;
        // The selected one may be far down, and not be made for long.
        if (!stop || tour.key === view.selected) setStop(row);
        box.append(row);
        yield;
      }
    }
  }

  function more(left: number): HTMLElement {
    const button = h('button', 'btn', t('Show more ({n} tours left)', { n: number(left) }));
    button.addEventListener('click', () => {
      const { count } = groupsOnPages(view.groups, pages);
      const hadFocus = document.activeElement === button;
      pages++;
      button.remove();
      drawing = draw(view.groups.slice(count, groupsOnPages(view.groups, pages).count));
      drawRows(NEXT_ROWS);
      watchEnd();
      if (hadFocus) rows.children[count]?.querySelector('button')?.focus();
    });
    return button;
  }

  function drawRows(count: number): void {
    for (let made = 0; drawing && made < count; made++) if (drawing.next().done) drawing = null;
    const { left } = groupsOnPages(view.groups, pages);
    if (!drawing && left > 0 && !foot.hasChildNodes()) foot.append(more(left));
    parts.resized();
  }

  const nearEnd = new IntersectionObserver(
    ([entry]) => {
      if (!entry?.isIntersecting || !drawing) return;
      drawRows(NEXT_ROWS);
      watchEnd();
    },
    { root: host, rootMargin: `${AHEAD_PX}px` },
  );
  /** Whoever is watched anew is told of once more. */
  function watchEnd(): void {
    nearEnd.unobserve(foot);
    nearEnd.observe(foot);
  }

  function chip(text: string, run: () => void): HTMLElement {
    const button = h('button', 'chip', text);
    button.addEventListener('click', run);
    return button;
  }

  function nothingFound(): HTMLElement {
    const { isOnScreen, isFiltered, nextKm, unsafe, text } = view;
    const before = (words: string) => (isFiltered || unsafe ? ` ${t(words)} ` : ' ');
    const zoomOut = () => parts.zoomOut(nextKm ?? 0);
    const hidden = [
      t('{n} hidden by the avalanche check', { n: number(unsafe) }),
      ' ',
      chip(t('Show with a warning'), parts.showUnsafe),
    ];
    const unmatched = [
      t(isOnScreen && !isFiltered ? 'No tour on screen.' : 'No tour matches.'),
      ...(text ? [' ', chip(t('Without “{text}”', { text }), parts.dropText)] : []),
      ...(isFiltered ? [' ', chip(t('Reset filters'), parts.resetFilters)] : []),
    ];
    return h(
      'p',
      'empty',
      ...(unsafe ? hidden : unmatched),
      ...(isOnScreen ? [] : [before('or look'), chip(t('on screen'), parts.lookOnScreen)]),
      ...(nextKm === null ? [] : [before('or'), chip(t('Zoom out'), zoomOut)]),
    );
  }

  function begin(count: number): void {
    rows.replaceChildren();
    drawn = [];
    foot.replaceChildren();
    drawing = null;
    stop = null;
    if (view.groups.length) {
      drawing = draw(view.groups.slice(0, groupsOnPages(view.groups, pages).count));
    } else foot.append(nothingFound());
    drawRows(count);
    watchEnd();
  }

  rows.addEventListener('click', ({ target }) => {
    const { key } = (target as Element).closest<HTMLElement>('[data-key]')?.dataset ?? {};
    if (key !== undefined) parts.select(key);
  });

  function mark(key: string | null): void {
    const last = rowOf(view.selected);
    const row = rowOf(key);
    view = { ...view, selected: key };
    last?.classList.remove('on');
    if (last) last.ariaSelected = 'false';
    if (!row) return;
    row.classList.add('on');
    row.ariaSelected = 'true';
    setStop(row);
  }

  return {
    render(next) {
      const count = drawn.length;
      const stays =
        count <= KEPT_ROWS && next.group === view.group && isSameList(next.groups, view.groups);
      if (stays && count > 0 && drawn.every(({ tour, said }) => said === wordsOn(tour))) {
        mark(next.selected);
        view = next;
        shared.render(next);
        return;
      }
      const scrollTop = stays ? host.scrollTop : 0; // to ask has the page laid out
      const focused = (document.activeElement as HTMLElement | null)?.dataset.key;
      view = next;
      if (!stays) pages = 1;
      shared.render(next);
      begin(stays ? Math.max(count, FIRST_ROWS) : FIRST_ROWS);
      host.scrollTop = scrollTop;
      if (focused !== undefined) rowOf(focused)?.focus({ preventScroll: true });
    },

    setShared(tours) {
      shared.setTours(tours);
      parts.resized();
    },

    repaint(tour) {
      const row = rowOf(tour.key);
      if (row) repaintRow(row, tour, parts.dayOf(tour));
    },

    focus: () => stop?.focus({ preventScroll: true }),

    mark,

    drawPage() {
      drawRows(PAGE);
      watchEnd();
    },
  };
}
