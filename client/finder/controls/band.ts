// A slider for a band of heights, which run up the page beside a picture of how much there is at each.
import './band.css';
import { h, svg } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import { yFrac } from './band-rules.ts';
import { isFull, type Pair, type Scale, snapTo } from './range-rules.ts';
import { createThumbs, type SliderReports } from './thumbs.ts';

/** From the bottom bin up, 0 to 1. */
export type Bins = readonly number[];

export interface BandOpts extends Scale, SliderReports {
  readonly value?: Pair;
  readonly format?: (heightM: number) => string;
  readonly label?: string;
  /** Bars, and what they tell. */
  readonly hist?: Bins | null;
  readonly histLabel?: string;
  /** A line over them, and what it tells. */
  readonly curve?: Bins | null;
  readonly curveLabel?: string;
  /** Heights named on the column. */
  readonly ticks?: readonly number[];
}

export interface Band {
  readonly el: HTMLElement;
  get(): Pair;
  set(pair: Pair, quiet?: boolean): void;
  /** Without a label the old one stays. */
  setHist(hist: Bins | null, label?: string): void;
  setCurve(curve: Bins | null, label?: string): void;
  destroy(): void;
}

const STEP_M = 50;
/** Closer than this, in percent of the column, the two heights would cover each other. */
const TIGHT = 16;
/** Left free above and below a bar, in percent. */
const BAR_GAP = 0.3;

const percent = (frac: number) => `${100 * frac}%`;

/**
 * Rectangles from the left edge of a 100 by 100 box, bin 0 lowest although y grows downward. With
 * four bins each is 25 high: bin 0 starts at 75.30 and is 24.40 tall, which leaves 0.3 free above
 * and below. No bins give an empty path.
 */
function barsPath(hist: Bins): string {
  const size = 100 / hist.length;
  return hist
    .map((length, bin) => {
      const top = (100 - (bin + 1) * size + BAR_GAP).toFixed(2);
      return `M0 ${top}h${(100 * length).toFixed(2)}v${(size - 2 * BAR_GAP).toFixed(2)}H0z`;
    })
    .join('');
}

const curvePoints = (curve: Bins): string =>
  curve
    .map((value, bin) => {
      // Half a bin up, so that the line passes the middle of each bar: of four bins the lowest
      // lies at 87.5.
      const y = 100 - ((bin + 0.5) * 100) / curve.length;
      return `${(100 * value).toFixed(1)},${y.toFixed(1)}`;
    })
    .join(' ');

export function createBand(host: HTMLElement, opts: BandOpts): Band {
  // Defaults are filled in from left to right, so `step` has to stand before `gap`, which falls
  // back on it. With neither given, both are 50 m.
  const { min, max, step = STEP_M, gap = step, label = t('Elevation') } = opts;
  const scale: Scale = { min, max, step, gap };
  const format = opts.format ?? ((heightM: number) => `${number(heightM)} m`);

  const picture = (cls: string, content: SVGElement) =>
    svg(
      'svg',
      { class: cls, viewBox: '0 0 100 100', preserveAspectRatio: 'none', 'aria-hidden': 'true' },
      content,
    );
  // An element has one parent, so the two pictures need a path each; draw() gives both the same
  // outline.
  const bars = [svg('path'), svg('path')] as const;
  // The box is stretched to the column without keeping its proportions; this spares the line's
  // width from being stretched too.
  const line = svg('polyline', { 'vector-effect': 'non-scaling-stroke' });
  const column = h(
    'div',
    'column',
    h('i', 'rail'),
    picture('dim', bars[0]),
    picture('lit', bars[1]),
    picture('curve', line),
    h('i', 'fill'),
  );
  for (const heightM of opts.ticks ?? []) {
    const tick = h('div', 'tick', h('span', '', number(heightM)));
    tick.style.top = percent(yFrac(heightM, scale));
    column.append(tick);
  }
  const caption = h('p', 'caption');
  const el = h('div', 'band', column, caption);

  const shown = { hist: opts.hist, curve: opts.curve };
  const labels = { hist: opts.histLabel, curve: opts.curveLabel };
  function draw(): void {
    const { hist, curve } = shown;
    for (const bar of bars) bar.setAttribute('d', barsPath(hist ?? []));
    line.setAttribute('points', curvePoints(curve ?? []));
    caption.textContent = [
      hist?.length && labels.hist,
      curve?.length && labels.curve && t('line: {name}', { name: labels.curve }),
    ]
      .filter(Boolean)
      .join(' · ');
    caption.hidden = !caption.textContent;
  }

  const heights = [h('span', 'height'), h('span', 'height')] as const;
  // A thumb tells its height itself.
  for (const height of heights) height.ariaHidden = 'true';
  // `opts` comes first so that the keys after it win: the snapped pair replaces the raw value, and
  // `format` the one that may be missing.
  const thumbs = createThumbs({
    ...opts,
    track: column,
    scale,
    format,
    isVertical: true,
    value: (opts.value ?? [min, max]).map((heightM) => snapTo(heightM, scale)) as unknown as Pair,
    thumbs: [
      [1, `${label} ${t('upper limit')}`, heights[1]],
      [0, `${label} ${t('lower limit')}`, heights[0]],
    ],
    fracAt({ clientY }) {
      const { top, height } = column.getBoundingClientRect();
      // The page counts downward and the scale upward: 50 px below the top of a 200 px column is
      // 0.75. A column without height is taken as 1 px, which avoids a division by zero.
      return 1 - (clientY - top) / Math.max(1, height);
    },
    paint(pair) {
      const [bottom, top] = pair.map((heightM) => yFrac(heightM, scale)) as [number, number];
      el.style.setProperty('--top', percent(top));
      el.style.setProperty('--bottom', percent(bottom));
      el.classList.toggle('any', isFull(pair, scale));
      // yFrac counts from the top, so the lower height has the larger fraction. On a scale of 0 to
      // 3000 m, 1000 and 1400 m are 13.3 percent apart and count as tight.
      el.classList.toggle('tight', 100 * (bottom - top) < TIGHT);
      heights.forEach((height, which) => {
        height.textContent = format(pair[which]!);
      });
    },
  });
  draw();
  host.append(el);
  return {
    el,
    get: thumbs.get,
    set: thumbs.set,
    // Null takes the bars away but keeps their label for the next bins.
    setHist(hist, histLabel = labels.hist) {
      shown.hist = hist;
      labels.hist = histLabel;
      draw();
    },
    setCurve(curve, curveLabel = labels.curve) {
      shown.curve = curve;
      labels.curve = curveLabel;
      draw();
    },
    destroy: () => el.remove(),
  };
}
