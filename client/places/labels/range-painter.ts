// Draws the names that are lettered along crests and valleys: italic capitals without a chip, in a soft
// halo. It measures their letters too, in the font that it draws them in. Upright names stand on its canvas too.
import { onFontLoad } from '../../core/font-loads.ts';
import type { CurveName } from '../../map/ports/labels.ts';
import type { RangePainter } from '../../map/ports/name-layers.ts';
import { MAP2D_INK } from '../../shading/map-look.ts';
import { createScreenCanvas } from '../screen-canvas.ts';
import { createUprightPainter } from './upright-painter.ts';

/** A step lighter than the straight names, so that places come first. */
export const RANGE_FONT = (px: number): string =>
  `italic 500 ${px}px "IBM Plex Sans", system-ui, sans-serif`;
const MOST_WIDTHS = 400;

export interface RangePainterOptions {
  readonly canvas: HTMLCanvasElement;
  /** The renderer's. */
  pixelRatio?(): number | undefined;
}

export function createRangePainter({
  canvas,
  pixelRatio,
}: RangePainterOptions): RangePainter & { clear(): void } {
  const screen = createScreenCanvas(canvas, pixelRatio);
  const { pen } = screen;
  const ruler = createScreenCanvas(document.createElement('canvas')).pen;
  const widths = new Map<string, readonly number[]>();
  onFontLoad(() => widths.clear());
  const paintUpright = createUprightPainter(pen);

  /** `ratio` is device pixels a CSS pixel. */
  function eachLetter(
    { text, cv }: CurveName,
    ratio: number,
    draw: (letter: string) => void,
  ): void {
    const letters = [...text];
    for (const { i, x, y, a } of cv.glyphs) {
      if (letters[i] === ' ') continue;
      const [right, down] = [ratio * Math.cos(a), ratio * Math.sin(a)];
      pen.setTransform(right, down, -down, right, ratio * x, ratio * y);
      draw(letters[i]);
    }
  }

  function paint(
    name: CurveName,
    ratio: number,
    ink: (typeof MAP2D_INK)['summer' | 'winter'],
  ): void {
    const { px, alpha } = name;
    pen.font = RANGE_FONT(px);
    pen.globalAlpha = alpha;
    pen.strokeStyle = ink.rangeHalo;
    pen.lineWidth = Math.max(3, 0.36 * px);
    pen.shadowColor = ink.rangeHalo;
    pen.shadowBlur = 0.4 * px;
    eachLetter(name, ratio, (letter) => pen.strokeText(letter, 0, 0));
    pen.shadowBlur = 0;
    pen.shadowColor = 'transparent';
    pen.fillStyle = ink.range;
    eachLetter(name, ratio, (letter) => pen.fillText(letter, 0, 0));
  }

  return {
    clear: screen.clear,

    advances(text, px) {
      const key = `${px} ${text}`;
      const known = widths.get(key);
      if (known) return known;
      ruler.font = RANGE_FONT(px);
      const measured = [...text].map((letter) => ruler.measureText(letter).width);
      if (widths.size > MOST_WIDTHS) widths.clear();
      widths.set(key, measured);
      return measured;
    },

    draw(list, w, h, winter = false, upright) {
      if (!list.length && !upright?.drawn.length) {
        screen.clear();
        return;
      }
      const ratio = screen.open(w, h);
      pen.textAlign = 'center';
      pen.textBaseline = 'middle';
      pen.lineJoin = 'round';
      for (const name of list) paint(name, ratio, winter ? MAP2D_INK.winter : MAP2D_INK.summer);
      if (upright) {
        pen.setTransform(ratio, 0, 0, ratio, 0, 0);
        paintUpright(upright, ratio, winter);
      }
      pen.globalAlpha = 1;
    },
  };
}
