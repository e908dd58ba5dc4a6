// The colours of the sun picture. One canvas serves all figures of a line: the last picture stands until the next one
// is whole.
import { h } from '../../core/dom.ts';
import type { Clock } from '../../core/runtime.ts';
import { createSlices, type IsLate } from '../../core/slices.ts';
import type { PistePlan } from '../line/plan.ts';
import { sunImage } from '../sun/sun-colour.ts';
import type { SunOfDay } from '../sun/sun-grid.ts';
import { rowsAlong } from '../sun/sun-weights.ts';
import type { FigureLayout } from './layout.ts';

const SHARPEST = 3;
const MARGIN = 2;

export interface SunCanvas {
  readonly el: HTMLCanvasElement;
  /** `painted`: the sun is whole, and its picture stands. Only the last caller is told. */
  paint(sun: SunOfDay, plan: PistePlan, layout: FigureLayout, painted: () => void): void;
  stop(): void;
}

export function createSunCanvas(clock: Pick<Clock, 'after' | 'nextFrame' | 'ticksMs'>): SunCanvas {
  const el = h('canvas');
  const slices = createSlices(clock);
  // What the latest painting was started for, even if it hasn't finished.
  let paintedFrom: readonly unknown[] = [];
  // Kept apart from the running job, so a later caller who wants the same picture replaces the
  // earlier one without a restart.
  let tell = () => {};
  let repaint = () => {};
  // A restored context comes back blank, so the latest picture is made anew.
  el.addEventListener('contextrestored', () => repaint());

  // Finishes the sun, colours it row by row off screen, then scales it. The visible canvas is
  // touched only in the last slice, which is why the old picture can stand so long.
  function* colour(
    sun: SunOfDay,
    { samples, track }: PistePlan,
    { width, height }: FigureLayout,
    isLate: IsLate,
  ): Generator<void> {
    while (!sun.advance()) if (isLate()) yield;
    const { grid } = sun;
    const rows = height - 2 * MARGIN;
    const { a, b, t } = rowsAlong(
      samples.map(({ x }) => x),
      samples.map(({ breakBefore }) => breakBefore),
      track.gaps,
      Math.max(1, track.xTotal),
      rows,
    );
    const picture = new ImageData(grid.nT, rows);
    for (let row = 0; row < rows; row++) {
      const end = row + 1;
      // One row per call, so that the work can pause between rows; `data.length` is the bytes of
      // one row and gives its offset.
      const { data } = sunImage(grid, {
        a: a.subarray(row, end),
        b: b.subarray(row, end),
        t: t.subarray(row, end),
      });
      picture.data.set(data, row * data.length);
      if (isLate()) yield;
    }
    // Scaling has a slice of its own.
    yield;
    // `putImageData` can't scale, so the picture goes through a second canvas that `drawImage` can
    // stretch.
    const source = new OffscreenCanvas(grid.nT, rows);
    source.getContext('2d')?.putImageData(picture, 0, 0);
    const context = el.getContext('2d');
    if (!context) return;
    const ratio = Math.min(SHARPEST, devicePixelRatio);
    // Setting the size clears the canvas and resets its context, so the smoothing must be set
    // afterwards.
    el.width = Math.round(width * ratio);
    el.height = Math.round(height * ratio);
    context.imageSmoothingQuality = 'high';
    context.drawImage(source, 0, MARGIN * ratio, el.width, rows * ratio);
    tell();
  }

  return {
    el,
    stop: slices.cancel,

    paint(sun, plan, layout, painted) {
      tell = painted;
      const from = [sun, layout.width, devicePixelRatio];
      // With the same sun, width and pixel ratio nothing is restarted. A job still running will
      // tell the new caller.
      if (from.every((each, i) => each === paintedFrom[i])) return;
      paintedFrom = from;
      repaint = () => slices.run((isLate) => colour(sun, plan, layout, isLate), true);
      repaint();
    },
  };
}
