// Where things lie in the figure: down runs the line, across runs the day. CSS pixels.
import type { PistePlan } from '../line/plan.ts';

export const SIDE_L = 30;
export const SIDE_R = 100;
const GAP = 4;
const NARROW = 400;
const MARGIN = 2;
export const DAY_MIN = 1440;

export interface FigureLayout {
  /** Of the main row, and of the picture in it. */
  readonly height: number;
  readonly width: number;
  /** Of a place on the line's axis. */
  y(x: number): number;
  /** Of a minute of the day. */
  x(minute: number): number;
}

export function figureLayout(
  blockWidth: number,
  { track }: Pick<PistePlan, 'track'>,
): FigureLayout {
  const height = blockWidth < NARROW ? 240 : 300;
  const width = Math.max(80, blockWidth - SIDE_L - SIDE_R - 2 * GAP);
  const total = Math.max(1, track.xTotal);
  return {
    height,
    width,
    y: (x) => MARGIN + ((height - 2 * MARGIN) * x) / total,
    x: (minute) => (width * minute) / DAY_MIN,
  };
}
