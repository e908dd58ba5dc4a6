// The sun on every place of the line over the day.
import { h, svg } from '../../core/dom.ts';
import type { PistePlan } from '../line/plan.ts';
import type { FigureLayout } from './layout.ts';

const HOURS = [3, 6, 9, 12, 15, 18, 21];

export interface SunPicture {
  readonly el: HTMLElement;
  /** Minutes of the day. */
  showHour(minutes: number): void;
}

export function createSunPicture(
  canvas: HTMLCanvasElement,
  plan: PistePlan,
  { width, height, x, y }: FigureLayout,
): SunPicture {
  // Lines at 6, 12 and 18 o'clock are the strong ones, as their hours divide by 6.
  const hours = HOURS.map((hour) =>
    svg('path', {
      d: `M${x(60 * hour)} 0V${height}`,
      class: hour % 6 ? 'pt-line' : 'pt-line pt-strong',
    }),
  );
  // Takes the class first and gives a function to map over stretches of the axis. A stretch of
  // less than a pixel is still drawn one pixel high.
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
  // Drawn at minute 0 and only shifted later, so a new hour changes one attribute and no path.
  const now = svg('path', { d: `M0 0V${height}`, class: 'pt-hr' });
  // Later children cover earlier ones: the gaps hide the hour lines, and the line of the shown
  // hour stays on top.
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
