// Places what is told of the time under the pointer: the crosshair through all charts with its tooltip, and
// the tip of a day's sun.
import { h } from '../../core/dom.ts';
import { type ChartId, type Layout, PAD_R } from './layout.ts';
import type { Chart, ChartTip } from './plot.ts';
import { sunTip } from './strip.ts';

export interface Painted {
  readonly layout: Layout;
  readonly charts: readonly Chart[];
}

export interface Hover {
  /** On the axis. */
  readonly x: number;
  /**
   * Null still leaves the crosshair standing at x, but no chart matches it, so the tooltip stays
   * hidden.
   */
  readonly chart: ChartId | null;
}

/** CSS pixels: from the crosshair, below a chart's top, and of the last chart's tip above it. */
const BESIDE = 12;
const BELOW = 22;
const OVER = 16;
const SUN_GAP = 6;

function crosshair(root: HTMLElement, px: number | null): void {
  for (const line of root.querySelectorAll('.wx-cross')) {
    line.setAttribute('visibility', px === null ? 'hidden' : 'visible');
    line.setAttribute('x1', String(px ?? 0));
    line.setAttribute('x2', String(px ?? 0));
  }
}

function tipContent({ head, sub, rows, foot }: ChartTip): Node[] {
  const models = rows.map(({ model, value }) => {
    const dot = h('i', 'wx-dot');
    dot.style.background = model.color;
    return h('p', 'wx-row', dot, h('span', '', model.short), h('b', '', value));
  });
  return [
    h('b', '', head),
    h('small', '', sub),
    ...models,
    ...(foot ? [h('small', '', foot)] : []),
  ];
}

/**
 * With `hover` null, px is null too, so crosshair and tooltip are both hidden. The tip is shown,
 * filled and given its class before it is measured: a hidden element has an offsetWidth of 0, and
 * both content and class can change its size.
 */
export function showTip(root: HTMLElement, painted: Painted, hover: Hover | null): void {
  const { layout, charts } = painted;
  const tip = root.querySelector<HTMLElement>('.wx-tip');
  if (!tip) return;
  const px = hover && layout.X(hover.x);
  crosshair(root, px);
  const content = hover && charts.find(({ id }) => id === hover.chart)?.tip(hover.x);
  const box = root.querySelector<HTMLElement>(`.wx-plots [data-chart="${hover?.chart}"]`);
  tip.hidden = !content || !box;
  if (!content || !box || px === null) return;
  tip.replaceChildren(...tipContent(content));
  const isLast = hover?.chart === 'h';
  tip.classList.toggle('wide', isLast);
  const right = px + BESIDE;
  // At px 300 with a tip 120 wide, the tip goes from 312 to 432 if that still fits; otherwise it
  // flips to the left of the crosshair and starts at 300 - 12 - 120 = 168, never below 0.
  const fits = right + tip.offsetWidth <= layout.width + PAD_R;
  tip.style.left = `${fits ? right : Math.max(0, px - BESIDE - tip.offsetWidth)}px`;
  // A box at 400 and a tip 150 high give 266, so the tip's lower edge reaches 16 into the last
  // chart.
  const above = Math.max(0, box.offsetTop + OVER - tip.offsetHeight);
  tip.style.top = `${isLast ? above : box.offsetTop + BELOW}px`;
}

/** `day` is -1 for none. */
export function showSunTip(root: HTMLElement, layout: Layout, day: number): void {
  const box = root.querySelector<HTMLElement>('.wx-sunbox');
  const chip = root.querySelector<HTMLElement>(`[data-sun="${day}"]`);
  const strip = root.querySelector<HTMLElement>('.wx-top');
  if (!box || !strip) return;
  // No element carries the day -1, so that value hides the box. It must be visible before its
  // width is read below.
  box.hidden = !chip;
  if (!chip) return;
  box.replaceChildren(sunTip(layout, day));
  const [a, b] = [chip.getBoundingClientRect(), strip.getBoundingClientRect()];
  // Centres the box under the chip, in the strip's own coordinates: a chip at 200 and 40 wide, a
  // strip at 100 and a box 80 wide give 200 + 20 - 100 - 40 = 80.
  const middle = a.left + a.width / 2 - b.left - box.offsetWidth / 2;
  const most = layout.width - box.offsetWidth;
  // The lower bound is applied last, so a box wider than the layout starts at 0 and runs over on
  // the right.
  box.style.left = `${Math.max(0, Math.min(most, middle))}px`;
  box.style.top = `${a.bottom - b.top + SUN_GAP}px`;
}
