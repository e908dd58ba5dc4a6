// Runs in the page: the finder's controls and rows side by side, with what they report.
import '../../client/styles/look.css';
import { h } from '../../client/core/dom.ts';
import { createPanelFocus } from '../../client/core/panel-focus.ts';
import { createBand } from '../../client/finder/controls/band.ts';
import { binElevations } from '../../client/finder/controls/band-rules.ts';
import { createRange } from '../../client/finder/controls/range.ts';
import { createRose } from '../../client/finder/controls/rose.ts';
import type { FinderTour } from '../../client/finder/core/finder-tour.ts';
import type { TourDayRecord } from '../../client/finder/core/tour-day.ts';
import { createPopoverShell } from '../../client/finder/panel/popover-shell.ts';
import { columnHeadHtml } from '../../client/finder/rows/columns.ts';
import { rowHtml } from '../../client/finder/rows/row.ts';
import { rowTitles } from '../../client/finder/rows/row-titles.ts';

/**
 * The finder's controls and rows are built here from fixed sample data, so that a test can work
 * them with a real mouse and keyboard. Each show function calls page() first, which empties the
 * body and puts in the "main" that the cards and tiles are hung in. What the controls report is
 * pushed as one line of text into a shared array, and reports() hands that array over and empties
 * it. The tests find many elements by their position, so the order in which things are built
 * matters.
 */
const said: string[] = [];
/** What the controls reported since the last look. */
export const reports = () => said.splice(0);

/**
 * The name tells apart controls that look alike. Steps under way read "vert 600,700", the settled
 * value reads "vert done 600,700", because join() puts commas between the numbers. The object is
 * spread into the options of a control.
 */
const told = (name: string) => ({
  onInput: (value: readonly number[]) => void said.push(`${name} ${value.join()}`),
  onChange: (value: readonly number[]) => void said.push(`${name} done ${value.join()}`),
});

/**
 * Needs page() to have run, since the panel goes into its "main". The fixed width keeps the
 * drawings at one size, and showRows overrides it.
 */
function card(title: string): HTMLElement {
  const heading = h('h2', '', title);
  heading.style.margin = '0 0 12px';
  const panel = h('section', 'g-read', heading);
  panel.style.cssText = 'padding:16px;width:328px;max-width:100%;box-sizing:border-box';
  document.querySelector('main')!.append(panel);
  return panel;
}

/**
 * Replaces whatever an earlier call has shown, but leaves the collected reports alone.
 */
function page(): void {
  document.body.style.cssText =
    'margin:0;background:linear-gradient(160deg,#e8f0f8,#8fa8c4 45%,#2c3a50)';
  const main = h('main');
  main.style.cssText = 'display:flex;flex-wrap:wrap;gap:16px;padding:14px;align-items:start';
  document.body.replaceChildren(main);
}

const hours = (value: number) => `${value} h`;
/**
 * With the locale pinned, 1200 reads "1,200 m" whatever language the browser has; the tests look
 * up buttons by that text.
 */
const metres = (value: number) => `${value.toLocaleString('en-GB')} m`;

export function showControls(): void {
  page();
  const rose = card('Aspect');
  // This has to stay the first rose on the page, and the empty one the second: the tests pick them
  // by index. The eight entries run clockwise from north, so the value 2 is north, the 1 after it
  // north-east and the last 1 north-west.
  createRose(rose, {
    ...told('rose'),
    value: [2, 1, 0, 0, 0, 0, 0, 1],
    shade: [14, 11, 8, 3, 0, 2, 6, 12.3],
    shadeLabel: 'regional new snow (cm)',
    flags: [false, true, true, false, false, false, false, false],
    flagLabel: 'bulletin problem aspect',
  });
  // No value is given, so the sweep in the test starts from eight zeros.
  createRose(card('Aspect, nothing chosen'), told('empty rose'));

  // Sixty spans of height, made by rule so that each run draws the same bars. For i = 10, lo is
  // 1500 + 130 = 1630 and the top is 1630 + 300 + 600 = 2530. No top can pass 2540 + 900 = 3440,
  // so all spans lie within the axis below.
  const tours = Array.from({ length: 60 }, (_, i) => {
    const lo = 1500 + 130 * (i % 9);
    return [lo, lo + 300 + 60 * (i % 11), 1000] as const;
  });
  const axis = { min: 1250, max: 3500 };
  const band = {
    ...axis,
    ...told('band'),
    label: 'Skiing',
    ticks: [1500, 2000, 2500, 3000],
    hist: binElevations(tours, axis, 20),
    histLabel: 'Metres of skiing in the tours listed',
    curve: Array.from({ length: 20 }, (_, bin) => Math.min(1, 0.1 + bin / 16)),
    curveLabel: 'regional snow depth (max 210 cm)',
  };
  createBand(card('Where the skiing is'), { ...band, value: [1800, 2600] });
  createBand(card('Any height'), band);
  // The later null takes the place of the curve that the spread brings, so this band is drawn
  // without one.
  createBand(card('A narrow band'), { ...band, value: [2200, 2350], curve: null });

  const ranges = card('Ranges');
  // Shared by the next two ranges, which therefore carry the same accessible names. Tests tell
  // them apart by position and by the names "vert" and "any" in the reports.
  const vert = { min: 0, max: 2400, step: 50, format: metres, editable: true, label: 'Vert' };
  const ticks = [0, 600, 1200, 1800, 2400];
  createRange(ranges, { ...vert, ...told('vert'), ticks, value: [600, 1200] });
  createRange(ranges, { ...vert, ...told('any'), ticks });
  createRange(ranges, {
    min: 0,
    max: 12,
    step: 0.5,
    format: hours,
    editable: true,
    inputMode: 'decimal',
    ...told('effort'),
    label: 'Effort',
    value: [0, 5.5],
  });
  createRange(ranges, {
    min: 0,
    max: 80,
    step: 5,
    single: true,
    label: 'New snow',
    value: [20, 80],
    ...told('least'),
    format: (cm) => `≥ ${cm} cm`,
  });
  createRange(ranges, {
    min: 25,
    max: 60,
    single: 'max',
    label: 'Steepest ground',
    value: [25, 38],
    ...told('most'),
    editable: true,
    format: (deg) => `${deg}°`,
  });
}

/** A tile beside others, and what it opens: fields, and aspects in a drawing. */
export function showFilter(isPhone: boolean): void {
  page();
  // Looked up only after page(), which has just put in a new "main".
  const host = document.querySelector('main')!;
  const tile = h('button', '', 'Aspects');
  host.append(h('button', '', 'Heights'), tile, h('button', '', 'Near me'));
  const popover = createPopoverShell(host, {
    window: host,
    panelFocus: createPanelFocus(),
    // Decides what gets the focus on opening: the test expects the text field on a wide screen and
    // a button on a phone.
    phone: () => isPhone,
    date: () => null,
    mount(_, body) {
      // A plain field ahead of the drawing, so that Tab has to pass through both kinds of content.
      body.append(h('input'));
      createRose(body, told('rose'));
      return undefined;
    },
    reset: () => {},
    closed: () => {},
    count: () => '',
  });
  tile.addEventListener('click', () => popover.toggle('rose', tile));
}

/**
 * Each entry holds just what makes its row different, from nearly complete to almost empty;
 * showRows adds the rest. Where an effort is split, the parts add up to the total: 1 + 5.5 + 1 =
 * 7.5 in the first.
 */
const TOURS: readonly Partial<FinderTour>[] = [
  {
    sname: 'Wildspitze über Taschachferner',
    start_n: 'Mittelberg',
    hut_n: 'Taschachhaus',
    asc: 1920,
    len: 9400,
    d: 3,
    dl: 'ZS',
    fun_asp: [5, 3, 1, 0, 0, 0, 1, 4],
    fun_m: 1500,
    fun_lo: 2300,
    fun_hi: 3500,
    effort_h: 7.5,
    effort_flat_h: 1,
    effort_skin_h: 5.5,
    effort_boot_h: 1,
    nsrc: 4,
    nphoto: 12,
    start_kind: 'parking',
  },
  {
    start_n: 'Vent',
    asc: 1840,
    len: 8300,
    d: 4,
    dsrc: 'terrain',
    fun_m: 1100,
    fun_asp: [0, 0, 1, 5, 6, 2, 0, 0],
    fun_lo: 2000,
    fun_hi: 3100,
    effort_h: 6,
    effort_flat_h: 0.5,
    effort_skin_h: 5.5,
    effort_boot_h: 0,
    nsrc: 2,
    start_kind: 'bus',
  },
  {
    main: '2',
    start_n: 'Vent',
    asc: 1500,
    d: 2,
    fun_m: 900,
    flags: ['lift'],
    effort_h: 4.5,
    fun_asp: [0, 0, 0, 0, 1, 5, 4, 1],
    nsrc: 1,
    nphoto: 3,
  },
  { area_n: 'Sölden im Ötztal', hut_n: undefined, d: 1, asc: 640, nsrc: 1 },
  { start_n: 'Obergurgl', sname: 'eine sehr lange Überschreitung von Hütte zu Hütte mit Abfahrt' },
];

const checked = { listed: true, why: '', score: 70, src: 'bulletin' } as const;
/**
 * Matched to TOURS by index, so both lists must keep the same length and order. The fields after
 * each spread override the shared ones, and the last tour has no record at all.
 */
const DAYS: readonly (TourDayRecord | undefined)[] = [
  { ...checked, l: 2, cm: 0, vs: 18, new3: 24 },
  { ...checked, l: 3, cm: 240, vs: -12, new3: 3 },
  { ...checked, listed: false, why: 'avalanche', l: 3, vs: 0, new3: 11 },
  { ...checked, src: 'estimate', l: 2, cm: 0, new3: 0 },
  undefined,
];

/** As wide as the finder's list. */
export function showRows(widthPx: number): void {
  page();
  const tours = TOURS.map((more, i) => {
    // The tour's own fields come last and win over the defaults. That holds for an explicit
    // undefined too: the fourth tour ends up with hut_n undefined, not null.
    const tour = { key: `a${i}`, title: `Tour ${i}`, graph: true, hut_n: null, ...more };
    return tour as FinderTour;
  });
  // Given all the tours at once, and read back below by each tour's key.
  const titles = rowTitles(tours);
  const list = card('Wildspitze');
  // Replaces the 328 px of the card; its max-width of 100% still holds, so a narrow window makes
  // the list narrower than asked.
  list.style.width = `${widthPx}px`;
  const rows = h('div');
  // The rows are options to a screen reader, and options need a listbox around them. The column
  // heads stay outside it.
  rows.role = 'listbox';
  rows.ariaLabel = 'ski tours';
  rows.append(
    ...tours.map((tour, i) =>
      rowHtml(tour, {
        day: DAYS[i],
        isVariant: Boolean(tour.main),
        on: i === 1,
        title: titles.get(tour.key),
        travel: i % 2 ? '' : '1 h 20 by car',
      }),
    ),
  );
  list.append(columnHeadHtml(), rows);
}
