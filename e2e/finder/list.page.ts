// Runs in the page: the finder's list alone, with tours as many as are wanted.
import '../../client/styles/look.css';
import { h } from '../../client/core/dom.ts';
import { setRef } from '../../client/core/language/units.ts';
import { createKeptFiles } from '../../client/core/net/kept-files.ts';
import { groupGraph } from '../../client/finder/core/groups.ts';
import { parseTable } from '../../client/finder/core/tables.ts';
import type { TourDayRecord } from '../../client/finder/core/tour-day.ts';
import { createTourList, type TourList } from '../../client/finder/list/tour-list.ts';
import { createTourPage, type TourPageColumn } from '../../client/finder/page/tour-page.ts';

/**
 * The tour list, and if wanted the page of one tour beside it, stand here without a map or a
 * network. A test calls showList first, which creates the list, and then narrow, which renders it
 * with the state a filter would leave. showPage adds the page, and from then on narrow renders
 * both. The callbacks that matter to the tests write into one shared array, which pressed()
 * returns and empties.
 */
const tours = parseTable({
  fields: ['id', 'name', 'lon', 'lat', 'asc', 'dest', 'dest_n'],
  items: Array.from({ length: 30 }, (_, i) => [i, '', 11, 47, 1000 + i, `d${i}`, `Peak ${i}`]),
});

/**
 * One record serves all tours, so the row and the page can be checked against the same figures.
 */
const DAY: TourDayRecord = { listed: true, score: 40, why: '', src: 'none', vs: 59, dmean: 34 };

/**
 * Set by showList; narrow would fail on it before that.
 */
let list: TourList;
/**
 * Stays undefined until showPage, so narrow can also be used with the list alone.
 */
let page: TourPageColumn | undefined;
const opened: string[] = [];

/** What was pressed since the last look. */
export const pressed = () => opened.splice(0);

export function showList(sharedCount: number): void {
  const host = h('div', 'list');
  document.body.replaceChildren(h('div', 'finder', host));
  list = createTourList(host, {
    dayOf: () => ({ day: DAY }),
    wordsOf: () => '',
    select() {},
    openPublished: (slug) => void opened.push(slug),
    resetFilters() {},
    dropText: () => void opened.push('no text'),
    showUnsafe() {},
    lookOnScreen: () => void opened.push('on screen'),
    zoomOut: (km) => void opened.push(`${km} km`),
    resized() {},
  });
  // The nearest come last, and one lies nowhere.
  const shared = Array.from({ length: sharedCount }, (_, i) => ({
    name: `Shared ${i}`,
    slug: `s-${i}`,
    at: i === 7 ? null : ([11, 47 + (sharedCount - i) / 1000] as const),
  }));
  list.setShared(shared);
}

/**
 * Changes a setting outside the list, so the tests call narrow afterwards to render again.
 */
export const declareUnit = (cm: number) => setRef(cm);

/** As after a filter has moved. */
export function narrow(
  count: number,
  text = '',
  nextKm: number | null = null,
  isFiltered = true,
  unsafe = 0,
): void {
  list.render({
    groups: groupGraph(tours.slice(0, count)),
    group: 'objective',
    selected: null,
    text,
    around: [11, 47],
    me: null,
    isOnScreen: true,
    isFiltered,
    nextKm,
    unsafe,
  });
  page?.render(tours[0] ?? null);
}

/** Of the first tour, beside the list. */
export function showPage(): void {
  const host = h('div', 'page finder-page');
  document.body.append(host);
  // A store that finds nothing and a clock that stands still: the page has to draw from the tour
  // and DAY alone.
  const kept = { read: async () => null, nowMs: () => 0 };
  page = createTourPage(host, {
    tours: () => tours,
    dayOf: () => DAY,
    date: () => '2027-01-02',
    travelWords: () => '',
    select() {},
    backToList() {},
    show: async () => false,
    close() {},
    toast() {},
    pages: createKeptFiles(kept),
    dangerOf: () => null,
    fetchJSON: kept.read,
    nowMs: kept.nowMs,
    resized() {},
  });
  // Drawn at once, without waiting for the next narrow.
  page.render(tours[0] ?? null);
}
