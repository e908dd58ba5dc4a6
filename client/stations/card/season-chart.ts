// Draws a mast's season: what it measured, what the model had there, and that less the mast's own share.
import { fmtDate, weekday } from '../../core/days/dates.ts';
import { svg } from '../../core/dom.ts';
import { locale, t } from '../../core/language/i18n.ts';
import { cm, refCm } from '../../core/language/units.ts';
import { dayX, PAD, type Slots, slotWidth, ticks } from './chart-window.ts';
import { convDepth, type StationDay } from './season-day.ts';

export const COL = { obs: '#f8fafc', mod: '#60a5fa', conv: '#a3e635' } as const;

const RIM = 'rgba(15,23,42,.75)';
const SHOWN = 'rgba(253,224,71,.17)';
/** Widths of a day's slot in CSS pixels from which it is named by itself, by its week, and has a dot. */
const DAILY = 30;
const WEEKLY = 6.2;
const DOTTED = 8.5;
/**
 * Keeps the axis from blowing up a dusting: with 5 cm as the deepest value, 1.14 × 5 = 5.7 gives
 * way to 20.
 */
const LEAST_TOP_CM = 20;
/** A month that begins nearer to the chart's end has its name end there. */
const MONTH_PX = 28;

/**
 * The order is the painting order: the observed line ends on top of the model's, and that on top
 * of the converted one. measure and readMarks go through the same list, so a series added here
 * also counts for the scale and gets a dot.
 */
const SERIES = [
  { colour: COL.conv, width: 1.9, depthOf: convDepth },
  { colour: COL.mod, width: 2.3, depthOf: ({ mod }: StationDay) => mod },
  { colour: COL.obs, width: 2.7, depthOf: ({ obs }: StationDay) => obs },
] as const;

export interface ChartView extends Slots {
  readonly H: number;
  readonly days: readonly StationDay[];
  /** Places among the days; -1 for none. */
  readonly today: number;
  readonly shown: number;
  readonly read: number;
  /** The day that is read is one that somebody points at. */
  readonly isPicked: boolean;
}

type Attributes = Readonly<Record<string, string | number>>;

const text = (x: number, y: number, words: string, more: Attributes = {}) =>
  svg('text', { x, y, ...more }, words);
const upright = (x: number, y1: number, y2: number, stroke: string, more: Attributes = {}) =>
  svg('line', { x1: x, x2: x, y1, y2, stroke, ...more });

/** What all marks are placed by. */
function measure(view: ChartView) {
  const { W, H, days, start, slots } = view;
  const [left, right, top, bottom] = [PAD.left, W - PAD.right, PAD.top, H - PAD.bottom];
  // Reaches past the window on both sides, so that a line runs on to the plot's edge instead of
  // stopping at the last day inside. With start 10.4 and 30 slots, days 9 to 41 are drawn, as far
  // as they exist. Without days, last is -1 and the loops are empty.
  const first = Math.max(0, Math.floor(start) - 1);
  const last = Math.min(days.length - 1, Math.ceil(start + slots));
  const drawn = days.slice(first, last + 1);
  const depths = drawn.flatMap((day) => SERIES.flatMap(({ depthOf }) => depthOf(day) ?? []));
  // The scale follows the drawn days, not the season, so it can change as the window moves. A
  // deepest value of 100 cm gives a top of 114.
  const topCm = Math.max(LEAST_TOP_CM, 1.14 * Math.max(0, ...depths));
  return {
    left,
    right,
    top,
    bottom,
    first,
    last,
    topCm,
    dw: slotWidth(view),
    X: (day: number) => dayX(day, view),
    // Depths below 0 sit on the ground line. A value over topCm rises at most 4 % of the plot's
    // height above its top: 30 cm on a 20 cm axis that is 200 px high lands 8 px above. By that
    // overshoot grid knows a tick that doesn't fit; a cap of 1 would put it on the edge.
    Y: (value: number) => bottom - (bottom - top) * Math.min(1.04, Math.max(0, value) / topCm),
  };
}

type Measures = ReturnType<typeof measure>;

/** Part of the plot from x1 to x2. */
function column({ left, right, top, bottom }: Measures, x1: number, x2: number, least: number) {
  const [from, to] = [x1, x2].map((x) => Math.min(right, Math.max(left, x)));
  // The width may be stretched to least, but seen keeps the true one. With least 2, a slot of 1.2
  // px is drawn 2 px wide, while one out of view has seen 0 and is dropped by bands instead of
  // leaving a sliver at the edge.
  return {
    x: from,
    y: top,
    width: Math.max(least, to - from),
    height: bottom - top,
    seen: to - from,
  };
}

/** The forecast's days: from the end of today to the end of the season. */
function aheadOf({ today, days }: ChartView, at: Measures) {
  const half = at.dw / 2;
  return column(at, at.X(today) + half, at.X(days.length - 1) + half, 0);
}

function bands(view: ChartView, at: Measures): SVGElement[] {
  const { today, shown, days } = view;
  const { X, dw } = at;
  const slot = (day: number, leastPx: number) =>
    column(at, X(day) - dw / 2, X(day) + dw / 2, leastPx);
  const marks: SVGElement[] = [];
  const add = ({ seen, ...box }: ReturnType<typeof column>, fill: string) => {
    if (seen >= 1) marks.push(svg('rect', { ...box, fill }));
  };
  // Later bands lie over earlier ones. A today of -1 must be excluded here; a shown day of -1
  // already fails against first, which is never below 0.
  if (today >= 0 && today < days.length - 1) add(aheadOf(view, at), 'url(#st-ahead)');
  if (today >= 0) add(slot(today, 1.5), 'rgba(255,255,255,.12)');
  if (shown >= at.first && shown <= at.last) add(slot(shown, 2), SHOWN);
  return marks;
}

/** Above the plot, as far as there is room. */
function bandNames(view: ChartView, at: Measures): SVGElement[] {
  const { today, W } = view;
  if (today < 0) return [];
  const { X, dw, left, right, top } = at;
  const name = (x: number, word: string, anchor: string) =>
    text(x, top - 5, t(word).toLocaleUpperCase(locale), {
      class: 'st-band',
      'text-anchor': anchor,
    });
  const isTodaySeen = X(today) >= left - 2 && X(today) <= right + 2;
  const todayX = Math.min(W - 20, Math.max(20, X(today)));
  const ahead = aheadOf(view, at);
  // Clears the plot's left edge, today's slot and today's word, whichever reaches furthest. With
  // X(today) at 300 and slots of 10 px, 324 beats 309, and the stripes must then reach 386 or the
  // name is left out.
  const begin = Math.max(left, X(today) + dw / 2 + 4, isTodaySeen ? todayX + 24 : 0);
  return [
    ...(isTodaySeen ? [name(todayX, 'Today', 'middle')] : []),
    ...(ahead.x + ahead.width - begin >= 62 ? [name(begin, 'Forecast', 'start')] : []),
  ];
}

function grid({ W }: ChartView, { left, top, Y, topCm }: Measures): SVGElement[] {
  return ticks(topCm, refCm()).flatMap((value) => {
    const y = Y(value);
    if (y < top - 1) return [];
    const stroke = `rgba(255,255,255,${value ? 0.13 : 0.42})`;
    return [
      svg('line', { x1: left, x2: W - PAD.right, y1: y, y2: y, stroke }),
      text(left - 5, y + 3.5, value ? cm(value) : '0', { 'text-anchor': 'end' }),
    ];
  });
}

const isFirstOfMonth = ({ date }: StationDay) => date.endsWith('-01');
const month = (date: string) => fmtDate(date, { month: 'short' });

/**
 * Labels thin out as slots narrow: each day is named from 30 px, each seventh from 6.2 px, and
 * below that just the first of a month.
 */
function dayLabel(view: ChartView, at: Measures, day: number): SVGElement[] {
  const { days, today, shown, start } = view;
  const { X, dw, bottom } = at;
  const { date } = days[day];
  const x = X(day);
  const middle = { 'text-anchor': 'middle' };
  if (dw >= DAILY) {
    const words = `${weekday(date).slice(0, 2)} ${Number(date.slice(8))}`;
    const isToday = day === today;
    const cls = isToday ? 'st-today' : day === shown ? 'st-shown' : '';
    const pill = { x: x - Math.min(19, dw / 2 + 1), y: bottom + 3, width: Math.min(38, dw + 2) };
    // The first day in the window carries the month too, or a view from mid-month would not name
    // it. The 0.02 forgives a start a hair past a whole day: 12.01 still names day 12, while 12.3
    // names day 13.
    const isNamed = isFirstOfMonth(days[day]) || day === Math.ceil(start - 0.02);
    return [
      ...(isToday ? [svg('rect', { ...pill, height: 15, rx: 7.5, fill: '#fde68a' })] : []),
      text(x, bottom + 14, words, { ...middle, class: cls }),
      ...(isNamed ? [text(x, bottom + 27, month(date), middle)] : []),
    ];
  }
  if (dw >= WEEKLY) {
    const words = fmtDate(date, { day: 'numeric', month: 'short' });
    // Counted from the first day of the season, not of the window, so labels stay with their days
    // while the window moves.
    return day % 7 ? [] : [text(x, bottom + 14, words, middle)];
  }
  if (!isFirstOfMonth(days[day])) return [];
  // Labels are clipped to the plot, so a name that starts close to its end would be cut.
  return x + MONTH_PX > at.right
    ? [text(at.right, bottom + 14, month(date), { 'text-anchor': 'end' })]
    : [text(x + 3, bottom + 14, month(date))];
}

type Point = readonly [x: number, y: number];
const path = (points: readonly Point[]) =>
  points.map(([x, y]) => `${x.toFixed(1)} ${y.toFixed(1)}`).join('L');

function series({ days }: ChartView, at: Measures): SVGElement[] {
  const { X, Y, first, last, bottom, dw } = at;
  const marks: SVGElement[] = [];
  const indexes = Array.from({ length: last - first + 1 }, (_, i) => first + i);
  // A day without a file is a gap, whatever its depths hold.
  const valueAt = (day: number, depthOf: (day: StationDay) => number | null) =>
    days[day]?.file ? depthOf(days[day]) : null;

  let run: Point[] = [];
  // Brings the area down to the ground at both ends. A single day has no width and leaves none.
  // Emptying the run keeps the next one from joining across the gap.
  const closeRun = () => {
    if (run.length > 1) {
      const d = `M${run[0][0]} ${bottom}L${path(run)}L${run[run.length - 1][0]} ${bottom}Z`;
      marks.push(svg('path', { d, fill: 'url(#st-depth)' }));
    }
    run = [];
  };
  for (const day of indexes) {
    const value = valueAt(day, ({ obs }) => obs);
    if (value === null) closeRun();
    else run.push([X(day), Y(value)]);
  }
  // A run that lasts to the final day meets no gap, so nothing else would draw it.
  closeRun();

  for (const { colour, width, depthOf } of SERIES) {
    const parts = { measured: '', forecast: '' };
    for (const day of indexes.slice(1)) {
      const [a, b] = [valueAt(day - 1, depthOf), valueAt(day, depthOf)];
      if (a === null || b === null) continue;
      const ends = path([
        [X(day - 1), Y(a)],
        [X(day), Y(b)],
      ]);
      // The later day decides the style, so the piece from the last measured day to the first
      // forecast one is dashed. Each piece has its own M, which lets one path hold gaps.
      parts[days[day].forecast ? 'forecast' : 'measured'] += `M${ends}`;
    }
    const round = { fill: 'none', 'stroke-linecap': 'round', 'stroke-linejoin': 'round' };
    const line = { ...round, stroke: colour, 'stroke-width': width };
    if (parts.measured) {
      const rim = { ...round, stroke: RIM, 'stroke-width': width + 1.6 };
      // The rim goes first and is 1.6 wider, so 0.8 of it shows on either side of the line.
      marks.push(svg('path', { d: parts.measured, ...rim }));
      marks.push(svg('path', { d: parts.measured, ...line }));
    }
    if (parts.forecast) {
      const ahead = { 'stroke-dasharray': '4 3', opacity: 0.6 };
      marks.push(svg('path', { d: parts.forecast, ...line, ...ahead }));
    }
  }
  if (dw >= DOTTED) {
    for (const day of indexes) {
      const value = valueAt(day, ({ obs }) => obs);
      if (value !== null) marks.push(dot(X(day), Y(value), 2.6, COL.obs));
    }
  }
  return marks;
}

const dot = (cx: number, cy: number, r: number, fill: string) =>
  svg('circle', { cx, cy, r, fill, stroke: RIM });

function readMarks({ days, read, shown, isPicked }: ChartView, at: Measures): SVGElement[] {
  const { X, Y, top, bottom } = at;
  const day = days[read];
  if (!day) return [];
  const marks: SVGElement[] = [];
  if (read === shown) {
    marks.push(upright(X(read), top, bottom, 'rgba(253,224,71,.8)', { 'stroke-dasharray': '2 3' }));
  } else if (isPicked) {
    marks.push(
      upright(X(read), top, bottom, 'rgba(255,255,255,.55)', { 'stroke-dasharray': '3 3' }),
    );
  }
  if (!day.file) return marks;
  const dots = SERIES.flatMap(({ colour, depthOf }) => {
    const value = depthOf(day);
    return value === null ? [] : [dot(X(read), Y(value), 4.2, colour)];
  });
  return [...marks, ...dots];
}

/** Fills of the forecast's days and of the measured depth, and the plot's bounds. */
function definitions({ left, right }: Measures, H: number): SVGElement {
  // userSpaceOnUse keeps the stripes 7 units apart whatever the size of the band. The ids below
  // are named in bands, series and drawSeason, and have to change together with them.
  const stripe = { width: 7, height: 7, patternUnits: 'userSpaceOnUse' };
  const stop = (offset: number, opacity: number) =>
    svg('stop', { offset, 'stop-color': COL.obs, 'stop-opacity': opacity });
  return svg(
    'defs',
    {},
    svg(
      'pattern',
      { id: 'st-ahead', ...stripe, patternTransform: 'rotate(45)' },
      svg('rect', { width: 7, height: 7, fill: 'rgba(147,197,253,.07)' }),
      svg('rect', { width: 2, height: 7, fill: 'rgba(147,197,253,.16)' }),
    ),
    svg('linearGradient', { id: 'st-depth', x2: 0, y2: 1 }, stop(0, 0.2), stop(1, 0.02)),
    svg(
      'clipPath',
      { id: 'st-plot' },
      svg('rect', { x: left, y: 0, width: right - left, height: H }),
    ),
  );
}

export function drawSeason(picture: SVGSVGElement, view: ChartView): void {
  const { W, H, days } = view;
  picture.setAttribute('viewBox', `0 0 ${W} ${H}`);
  const at = measure(view);
  const { X, top, bottom, first, last, left, right } = at;
  const indexes = Array.from({ length: last - first + 1 }, (_, i) => first + i);
  const months = indexes
    .filter((day) => isFirstOfMonth(days[day]))
    .map((day) => upright(X(day), top, bottom, 'rgba(255,255,255,.1)'));
  const labels = indexes.flatMap((day) => dayLabel(view, at, day));
  // Looks at the whole season, not the window. Days whose file is unread or lost count too, so a
  // season that is still loading is not called empty.
  const hasFiles = days.some(({ file, missing }) => file || missing);
  const none = text(
    (left + right) / 2,
    (top + bottom) / 2,
    t('No station files for this season yet.'),
    {
      'text-anchor': 'middle',
      class: 'st-none',
    },
  );
  // The picture is rebuilt on each call, so elements from an earlier drawing are gone afterwards.
  // Order is depth: bands, month lines, curves, day labels. The grid stays out of the clipped
  // group because its depth figures stand left of the plot and would be cut off.
  picture.replaceChildren(
    definitions(at, H),
    ...grid(view, at),
    ...bandNames(view, at),
    svg(
      'g',
      { 'clip-path': 'url(#st-plot)' },
      ...bands(view, at),
      ...months,
      ...(hasFiles ? [...series(view, at), ...readMarks(view, at)] : [none]),
      ...labels,
    ),
  );
}
