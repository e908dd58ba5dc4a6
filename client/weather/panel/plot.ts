// What all charts of the panel share: a frame in the panel's day columns, an axis with units, lines with a
// dark edge that read over bright snow, and pale bands. One unit is one CSS pixel.
import { svg } from '../../core/dom.ts';
import type { Series } from '../answers.ts';
import type { WeatherModel } from '../models.ts';
import { CH, type ChartId, type Layout, PAD_L } from './layout.ts';

/**
 * The dark edge under solid lines. It is half transparent, so the ground still shows through it.
 */
const INK = 'rgba(15,23,42,.55)';
/**
 * Least distance in pixels between neighbouring axis lines at which each of them still gets its
 * label.
 */
const LABEL_GAP = 14;
/**
 * `fill: 'none'` is needed because SVG fills an open path with black by default.
 */
const ROUND = { 'stroke-linejoin': 'round', 'stroke-linecap': 'round', fill: 'none' } as const;

export interface ChartTip {
  readonly head: string;
  readonly sub: string;
  readonly rows: readonly { readonly model: WeatherModel; readonly value: string }[];
  readonly foot?: string;
}

export interface Chart {
  readonly id: ChartId;
  readonly picture: SVGSVGElement;
  /** Null where there is nothing to say. */
  tip(x: number): ChartTip | null;
}

export interface PlotBox {
  readonly id: ChartId;
  readonly label: string;
  /** Rows of the plot, and where the day lines begin. */
  readonly top: number;
  readonly bottom: number;
  readonly from: number;
}

export interface Scale {
  readonly low: number;
  readonly high: number;
  readonly step: number;
  /** Share of the plot by which a value may stand out above. */
  readonly over?: number;
}

type Numbers = readonly (readonly [x: number, y: number])[];

/**
 * Gives the points without the leading `M`, so that callers can open the run themselves and, for
 * an area, close it with `Z`. One decimal keeps the path text short.
 */
const path = (points: Numbers) =>
  points.map(([x, y]) => `${x.toFixed(1)} ${y.toFixed(1)}`).join('L');

/** Runs of hours in which all series have a value. */
function pieces(length: number, has: (i: number) => boolean): [from: number, to: number][] {
  // Both ends of a run are included. With values at hours 0, 1 and 3 this gives [0, 1] and [3, 3].
  const found: [number, number][] = [];
  for (let i = 0; i < length; i++) {
    if (!has(i)) continue;
    const from = i;
    // Moves the outer loop's own counter to the last hour of the run, so the loop goes on behind
    // it and no hour lands in two runs.
    while (i + 1 < length && has(i + 1)) i++;
    found.push([from, i]);
  }
  return found;
}

/**
 * Marks are painted in the order in which they are added. The constructor therefore puts the day
 * lines and the present lowest, charts add axis and data next, and `finish` closes the picture.
 */
export class Plot {
  readonly picture: SVGSVGElement;
  readonly #layout: Layout;
  readonly #box: PlotBox;
  readonly #scale: Scale;

  constructor(layout: Layout, box: PlotBox, scale: Scale) {
    this.#layout = layout;
    this.#box = box;
    this.#scale = scale;
    const { width, nD, now, X } = layout;
    const height = CH[box.id];
    this.picture = svg('svg', {
      viewBox: `0 0 ${width} ${height}`,
      width,
      height,
      role: 'img',
      'aria-label': box.label,
    });
    // Starts at 1, as the left edge needs no line: three days get lines at 1 and 2.
    for (let day = 1; day < nD; day++) this.#upright(X(day), 'rgba(255,255,255,.12)', {});
    // `now` counts in days like `X`. Outside the shown days the present gets no line, which would
    // otherwise stand beside the plot.
    if (now >= 0 && now <= nD) {
      this.#upright(X(now), '#fcd34d', { 'stroke-width': 1.4, 'stroke-dasharray': '3 2' });
    }
  }

  #upright(x: number, stroke: string, attributes: Readonly<Record<string, string | number>>): void {
    const { from, bottom } = this.#box;
    this.add(svg('line', { x1: x, x2: x, y1: from, y2: bottom, stroke, ...attributes }));
  }

  add(...marks: readonly SVGElement[]): void {
    this.picture.append(...marks);
  }

  /** Row of a value. */
  y(value: number): number {
    const { low, high, over = 0 } = this.#scale;
    const { top, bottom } = this.#box;
    // A scale whose ends are equal would divide by zero; `|| 1` keeps the row finite.
    const share = (value - low) / (high - low || 1);
    // Rows grow downwards, so the share is taken off the bottom. With rows 8 to 122, a scale of 0
    // to 10 and `over` 0.04, a value of 5 lies at 65, and 20 is held at 3.44. Only the upper side
    // is held: a value under `low` falls below the plot.
    return bottom - Math.min(1 + over, share) * (bottom - top);
  }

  axis(text: (value: number) => string): void {
    const { low, high, step } = this.#scale;
    const { width } = this.#layout;
    // Rounding the count saves the top line from floating point: 0.6 / 0.2 comes out just under 3,
    // and cutting it off would lose the last value.
    const values = Array.from(
      { length: Math.round((high - low) / step) + 1 },
      (_, i) => low + i * step,
    );
    const isTight = values.length > 1 && this.y(values[0]) - this.y(values[1]) < LABEL_GAP;
    // Index of the zero line, with a tolerance for the error of adding up steps. Where no value is
    // zero, `findIndex` gives -1 and the lowest line takes its place.
    const zero = Math.max(
      0,
      values.findIndex((value) => Math.abs(value) < step / 1e6),
    );
    values.forEach((value, i) => {
      const y = this.y(value);
      const stroke = i === zero && value === 0 ? 'rgba(255,255,255,.3)' : 'rgba(255,255,255,.1)';
      this.add(svg('line', { x1: PAD_L, x2: width, y1: y, y2: y, stroke }));
      // On a tight axis each second label is left out, counted from zero so that zero keeps its
      // own: of -10, -5, 0, 5, 10 the labels -10, 0 and 10 stay. The line itself is already drawn
      // by then.
      if (isTight && (i - zero) % 2) return;
      const at = { x: PAD_L - 5, y: y + 3.5, 'text-anchor': 'end', class: 'wx-tick' };
      this.add(svg('text', at, text(value)));
    });
  }

  /** A level line across the plot. */
  level(value: number, stroke: string, dashes: string, width = 1.2): void {
    const y = this.y(value);
    const { width: x2 } = this.#layout;
    const line = { x1: PAD_L, x2, y1: y, y2: y, stroke, 'stroke-width': width };
    this.add(svg('line', { ...line, 'stroke-dasharray': dashes }));
  }

  #points(values: Series, x: Series, from: number, to: number): Numbers {
    const { X } = this.#layout;
    // `to` is included, hence the `+ 1`. The slice counts from 0 again, so the hour's place must
    // be looked up at `from + i`.
    return values.slice(from, to + 1).map((value, i) => [X(x[from + i]), this.y(value)] as const);
  }

  /** Gaps stay gaps. */
  line(
    values: Series,
    x: Series,
    color: string,
    width: number,
    { dots = '', opacity = 1, into = this.picture as SVGElement } = {},
  ): void {
    // Each run opens with its own `M`, so one path holds them all and no stroke bridges the hours
    // between.
    const d = pieces(values.length, (i) => Number.isFinite(values[i]))
      .map(([from, to]) => `M${path(this.#points(values, x, from, to))}`)
      .join('');
    if (!d) return;
    // A dotted line goes without the dark edge, since a solid one beneath would fill its gaps. For
    // the others the edge stands out by 0.8 pixels on either side and has to be appended first.
    if (!dots) into.append(svg('path', { d, stroke: INK, 'stroke-width': width + 1.6, ...ROUND }));
    const look = { stroke: color, 'stroke-width': width, 'stroke-dasharray': dots || 'none' };
    into.append(svg('path', { d, opacity, ...look, ...ROUND }));
  }

  /** Between two series; a lone hour draws nothing. */
  area(
    low: Series,
    high: Series,
    x: Series,
    color: string,
    opacity: number,
    edge: Readonly<Record<string, string | number>> = {},
  ): void {
    const d = pieces(low.length, (i) => Number.isFinite(low[i]) && Number.isFinite(high[i]))
      .filter(([from, to]) => to > from)
      .map(([from, to]) => {
        const back = this.#points(low, x, from, to).toReversed();
        // Runs along the high series and comes back along the low one in reverse. Without the
        // reversal the outline would cross itself.
        return `M${path([...this.#points(high, x, from, to), ...back])}Z`;
      })
      .join('');
    if (d) this.add(svg('path', { d, fill: color, 'fill-opacity': opacity, ...edge }));
  }

  /** Last, so that it lies over all. */
  finish(): SVGSVGElement {
    const { from, bottom } = this.#box;
    const at = { x1: 0, x2: 0, y1: from, y2: bottom, stroke: 'rgba(255,255,255,.85)' };
    this.add(svg('line', { ...at, 'stroke-width': 1.3, class: 'wx-cross', visibility: 'hidden' }));
    return this.picture;
  }
}
