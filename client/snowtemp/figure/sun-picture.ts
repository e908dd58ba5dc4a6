// The sun on every place of the line over the day.
import { h, svg } from '../../core/dom.ts';
import type { PistePlan } from '../line/plan.ts';
import { sunImage } from '../sun/sun-colour.ts';
import type { SunGrid } from '../sun/sun-grid.ts';
import { rowsAlong } from '../sun/sun-weights.ts';
import type { FigureLayout } from './layout.ts';

const SHARPEST = 3;
const MARGIN = 2;
const HOURS = [3, 6, 9, 12, 15, 18, 21];

export interface SunPicture {
  readonly el: HTMLElement;
  /** Minutes of the day. */
  showHour(minutes: number): void;
}

function paint(canvas: HTMLCanvasElement, grid: SunGrid, plan: PistePlan, layout: FigureLayout) {
  const ratio = Math.min(SHARPEST, devicePixelRatio);
  const rows = layout.height - 2 * MARGIN;
  const { samples, track } = plan;
  const { data, width, height } = sunImage(
    grid,
    rowsAlong(
      samples.map(({ x }) => x),
      samples.map(({ breakBefore }) => breakBefore),
      track.gaps,
      Math.max(1, track.xTotal),
      rows,
    ),
  );
  canvas.width = Math.round(layout.width * ratio);
  canvas.height = Math.round(layout.height * ratio);
  const source = new OffscreenCanvas(width, height);
  source.getContext('2d')?.putImageData(new ImageData(data, width, height), 0, 0);
  const context = canvas.getContext('2d');
  if (!context) return;
  context.imageSmoothingQuality = 'high';
  context.drawImage(source, 0, MARGIN * ratio, canvas.width, rows * ratio);
}

export function createSunPicture(grid: SunGrid, plan: PistePlan, layout: FigureLayout): SunPicture {
  const { width, height, x, y } = layout;
  const canvas = h('canvas');
  paint(canvas, grid, plan, layout);
  const hours = HOURS.map((hour) =>
    svg('path', {
      d: `M${x(60 * hour)} 0V${height}`,
      class: hour % 6 ? 'pt-line' : 'pt-line pt-strong',
    }),
  );
  const frame =
    (cls: string) =>
    ({ x0, x1 }: { readonly x0: number; readonly x1: number }) =>
      svg('rect', {
        x: 0,
        y: y(x0),
        width,
        height: Math.max(1, y(x1) - y(x0)),
        class: cls,
      });
  const now = svg('path', { d: `M0 0V${height}`, class: 'pt-hr' });
  const over = svg(
    'svg',
    { viewBox: `0 0 ${width} ${height}`, 'aria-hidden': 'true' },
    ...hours,
    ...plan.track.gaps.map(frame('pt-gap')),
    ...plan.missing.map(frame('pt-gap pt-unknown')),
    now,
  );
  return {
    el: h('div', 'pt-grid', canvas, over),
    showHour: (minutes) => now.setAttribute('transform', `translate(${x(minutes)})`),
  };
}
