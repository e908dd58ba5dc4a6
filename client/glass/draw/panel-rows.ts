// The numbers by which the shader draws each panel. Pure.
import { overlap } from '../box.ts';
import type { GlassPanel } from '../panels.ts';
import type { GlassFilter } from '../read/css-readers.ts';
import { MAX_PTS } from '../read/own-shape.ts';
import { colourSteps, MOST_STEPS, NO_STEP } from './colour-steps.ts';

/**
 * Four numbers each, under the names that the shader has for them:
 * - `par`: sigma of the blur, opacity, strength of the bend, 1 where it fringes colours;
 * - `ops0`, `ops1`: the steps of its colour functions;
 * - `bg`: the panel's own colour, only where other glass lies on it;
 * - `a…`: the same of the glass below. `aPar`: sigma of its blur, 1 if there is any, 1 if this panel lies
 *   within it, and of the own shape the number of corners + 16 for "evenodd" + 32 times the row.
 */
export const COLUMNS = [
  'rect',
  'rad',
  'clip',
  'par',
  'ops0',
  'ops1',
  'bg',
  'aRect',
  'aRad',
  'aOps0',
  'aOps1',
  'aBg',
  'aPar',
] as const;
/** After them come the corners, two by two. */
export const ROW_TEXELS = COLUMNS.length + MAX_PTS / 2;
export const MAX_PANELS = 96;

const NOTHING = [0, 0, 0, 0];

function opsOf(filter: GlassFilter): number[] {
  const steps = colourSteps(filter);
  return Array.from({ length: MOST_STEPS }, (_, at) => steps[at] ?? NO_STEP).flat();
}

function cornersOf({ shape }: GlassPanel): { pts: readonly number[]; isEvenOdd: boolean } {
  if (!shape) return { pts: [], isEvenOdd: false };
  if ('pts' in shape) return { pts: shape.pts.flat(), isEvenOdd: shape.evenodd };
  const [x0, y0, x1, y1] = shape.rect;
  return { pts: [x0, y0, x1, y0, x1, y1, x0, y1], isEvenOdd: false };
}

function panelRow(panel: GlassPanel, row: number): number[] {
  const { rect, rad, clip, op, f, kind, bg, isUnder, under, el } = panel;
  const { pts, isEvenOdd } = cornersOf(panel);
  const isNested = under?.el?.contains(el) === true;
  const lower = under
    ? [...under.rect, ...under.rad, ...opsOf(under.f), ...under.bg, isNested ? 0 : under.f.sigma]
    : new Array(21).fill(0);
  return [
    ...rect,
    ...rad,
    ...clip,
    f.sigma,
    op,
    kind.refract,
    Number(kind.disperse),
    ...opsOf(f),
    ...(isUnder ? bg : NOTHING),
    ...lower,
    Number(under !== null),
    Number(isNested),
    pts.length / 2 + 16 * Number(isEvenOdd) + 32 * row,
    ...pts,
  ];
}

/** A panel with a shape of its own comes in boxes around that: the L beside the map is little of its window. */
const inBoxes = (panel: GlassPanel): GlassPanel[] =>
  panel.shapeRects?.map((box) => ({ ...panel, clip: overlap(panel.clip, box) })) ?? [panel];

/** One row a panel or box, from the lowest up. */
export class PanelRows {
  readonly data = new Float32Array(4 * ROW_TEXELS * MAX_PANELS);
  count = 0;

  /** Answers whether the panels are drawn otherwise than before. */
  write(panels: readonly GlassPanel[]): boolean {
    const shown = panels.flatMap(inBoxes).slice(0, MAX_PANELS);
    let isNew = shown.length !== this.count;
    this.count = shown.length;
    for (const [row, panel] of shown.entries()) {
      const values = panelRow(panel, row);
      const from = 4 * ROW_TEXELS * row;
      for (let at = 0; at < 4 * ROW_TEXELS; at++) {
        const value = Math.fround(values[at] ?? 0);
        if (this.data[from + at] === value) continue;
        this.data[from + at] = value;
        isNew = true;
      }
    }
    return isNew;
  }
}
