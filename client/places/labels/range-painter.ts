// Draws the names that are lettered along crests and valleys: italic capitals without a chip, in a soft
// halo. It measures their letters too, in the font that it draws them in. Upright names stand on its canvas too.
import { onFontLoad } from '../../core/font-loads.ts';
import type { CurveName } from '../../map/ports/labels.ts';
import type { RangePainter, UprightNames } from '../../map/ports/name-layers.ts';
import { MAP2D_INK } from '../../shading/map-look.ts';
import { createMapSheets, type MapSheet } from '../map-sheets.ts';
import type { NotedPen } from '../noted-pen.ts';
import { createScreenCanvas } from '../screen-canvas.ts';
import { createUprightPainter } from './upright-painter.ts';

/** A step lighter than the straight names, so that places come first. */
const RANGE_FONT = (px: number): string =>
  `italic 500 ${px}px "IBM Plex Sans", system-ui, sans-serif`;
/**
 * Texts times sizes, since each size of a name is an entry of its own.
 */
const MOST_WIDTHS = 400;

interface Names {
  readonly curves: readonly CurveName[];
  readonly upright?: UprightNames;
  readonly isWinter: boolean;
}

export interface RangePainterOptions {
  readonly canvas: HTMLCanvasElement;
  /** The renderer's. */
  pixelRatio?(): number | undefined;
  /** For what stands over the names, the lowest first. */
  readonly over?: readonly HTMLCanvasElement[];
}

export function createRangePainter({
  canvas,
  pixelRatio,
  over: canvasesOver = [],
}: RangePainterOptions): RangePainter & { readonly over: readonly MapSheet[] } {
  const [sheet, ...over] = createMapSheets([canvas, ...canvasesOver], pixelRatio);
  // Measuring sets a font, so it has a pen of its own and leaves the sheet's state alone.
  const ruler = createScreenCanvas(document.createElement('canvas')).pen;
  const widths = new Map<string, readonly number[]>();
  // Widths taken in a fallback font would space the letters wrongly once the real one is there.
  onFontLoad(() => widths.clear());
  const paintUpright = createUprightPainter();
  let names: Names = { curves: [], isWinter: false };

  /** `ratio` is device pixels a CSS pixel. */
  function eachLetter(
    pen: NotedPen,
    { text, cv }: CurveName,
    ratio: number,
    draw: (letter: string) => void,
  ): void {
    // Split by code point just as in `advances`, so that a glyph's `i` finds the letter whose
    // width was measured.
    const letters = [...text];
    for (const { i, x, y, a } of cv.glyphs) {
      if (letters[i] === ' ') continue;
      const [right, down] = [ratio * Math.cos(a), ratio * Math.sin(a)];
      // Replaces the last letter's transform instead of adding to it: the origin moves to the
      // letter's middle, turned by `a` and scaled to device pixels. Hence each letter is drawn at
      // 0, 0.
      pen.setTransform(right, down, -down, right, ratio * x, ratio * y);
      draw(letters[i]);
    }
  }

  function paint(
    pen: NotedPen,
    name: CurveName,
    ratio: number,
    ink: (typeof MAP2D_INK)['summer' | 'winter'],
  ): void {
    const { px, alpha } = name;
    pen.font = RANGE_FONT(px);
    pen.globalAlpha = alpha;
    pen.strokeStyle = ink.rangeHalo;
    // At 20 px the halo's line is 7.2 wide; below about 8.3 px the floor of 3 holds.
    pen.lineWidth = Math.max(3, 0.36 * px);
    pen.shadowColor = ink.rangeHalo;
    pen.shadowBlur = 0.4 * px;
    // All halos come before the first fill, or a letter's halo would cover the neighbour already
    // drawn.
    eachLetter(pen, name, ratio, (letter) => pen.strokeText(letter, 0, 0));
    // The pen keeps its shadow, which would otherwise blur the fill as well.
    pen.shadowBlur = 0;
    pen.shadowColor = 'transparent';
    pen.fillStyle = ink.range;
    eachLetter(pen, name, ratio, (letter) => pen.fillText(letter, 0, 0));
  }

  sheet.painters.push({
    isEmpty: () => !names.curves.length && !names.upright?.drawn.length,
    // Names without words are those that the upright painter skips.
    isCovered: () => names.upright?.drawn.some(({ words }) => !words) ?? false,
    draw(pen, ratio) {
      const { curves, upright, isWinter } = names;
      // Glyph places are the middles of letters, so the text must be centred on the origin both
      // ways.
      pen.textAlign = 'center';
      pen.textBaseline = 'middle';
      pen.lineJoin = 'round';
      const ink = isWinter ? MAP2D_INK.winter : MAP2D_INK.summer;
      for (const name of curves) paint(pen, name, ratio, ink);
      // Comes last, so upright names lie over the lettered ones. It sets its own transform, as the
      // last letter's is still on the pen.
      if (upright) paintUpright(pen, upright, ratio, isWinter);
    },
  });

  return {
    over,

    draw(curves, w, h, isWinter = false, upright) {
      // The painter above reads `names` when the sheet paints, so they must be set first.
      names = { curves, isWinter, upright };
      sheet.paint(w, h);
    },

    advances(text, px) {
      const key = `${px} ${text}`;
      const known = widths.get(key);
      if (known) return known;
      ruler.font = RANGE_FONT(px);
      // Letters are measured one by one because they are drawn one by one, without kerning.
      const measured = [...text].map((letter) => ruler.measureText(letter).width);
      // Emptied as a whole rather than by age; names still in use are simply measured again.
      if (widths.size > MOST_WIDTHS) widths.clear();
      widths.set(key, measured);
      return measured;
    },
  };
}
