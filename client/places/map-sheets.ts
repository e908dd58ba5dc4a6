// What is drawn over the map: names, and signs over them. Each kind has a canvas of its own, since panels make
// some of them fade. While none does, all share the lowest: every canvas that changes takes memory, and time in
// each frame.
import { onFontLoad } from '../core/font-loads.ts';
import { onPicturesLost } from '../core/lost-pictures.ts';
import { createNotes, type NotedPen } from './noted-pen.ts';
import { createScreenCanvas } from './screen-canvas.ts';

export interface MapPainter {
  /** Whether it has anything to draw. */
  isEmpty(): boolean;
  /** `ratio`: device pixels a CSS pixel, in which the pen counts. All else on it is as somebody left it. */
  draw(pen: NotedPen, ratio: number): void;
  /** On the lowest: elements of the page stand right over it, and under all other kinds. */
  isCovered?(): boolean;
}

export interface MapSheet {
  /** The first lies lowest. */
  readonly painters: MapPainter[];
  /** Draws all kinds as they stand. The window in CSS pixels is that of the last time unless given. */
  paint(w?: number, h?: number): void;
}

const isFaded = (canvas: HTMLCanvasElement) =>
  canvas.getAnimations().length > 0 || getComputedStyle(canvas).opacity !== '1';

/** One for each canvas, of which the first lies lowest and is as sharp as `pixelRatio` says. */
export function createMapSheets(
  canvases: readonly HTMLCanvasElement[],
  pixelRatio?: () => number | undefined,
): readonly MapSheet[] {
  const screens = canvases.map((canvas, i) => ({
    ...createScreenCanvas(canvas, i ? undefined : pixelRatio),
    notes: createNotes(),
  }));
  const sheets = canvases.map((): MapSheet => ({ painters: [], paint }));
  let [width, height] = [0, 0];
  /** Unknown until something is drawn. */
  let isOneFaded: boolean | undefined;

  function paintOn(
    { pen, notes, ratio: ratioNow, open, clear }: (typeof screens)[number],
    kinds: readonly MapSheet[],
  ): void {
    const painters = kinds.flatMap((kind) => kind.painters).filter((each) => !each.isEmpty());
    if (!painters.length) {
      clear();
      notes.forget();
      return;
    }
    const ratio = ratioNow();
    for (const painter of painters) {
      notes.pen.setTransform(ratio, 0, 0, ratio, 0, 0);
      painter.draw(notes.pen, ratio);
    }
    notes.drawOn(pen, () => open(width, height));
  }

  function forget(): void {
    for (const { notes } of screens) notes.forget();
  }
  // Letters have other shapes then, or the canvases are blank.
  onFontLoad(forget);
  onPicturesLost(forget);

  function paint(w = width, h = height): void {
    if (w !== width || h !== height) forget();
    width = w;
    height = h;
    isOneFaded ??= canvases.some(isFaded);
    const isCovered = sheets[0].painters.some((painter) => painter.isCovered?.());
    /** Of the canvas that takes all kinds from its own on. */
    const last = isOneFaded ? screens.length - 1 : Number(isCovered);
    for (const [i, screen] of screens.entries()) {
      paintOn(screen, i > last ? [] : sheets.slice(i, i < last ? i + 1 : undefined));
    }
  }

  function look(): void {
    if (isOneFaded === undefined) return;
    const isNow = canvases.some(isFaded);
    if (isNow === isOneFaded) return;
    isOneFaded = isNow;
    paint();
  }
  for (const canvas of canvases) {
    for (const change of ['transitionrun', 'transitionend', 'transitioncancel']) {
      canvas.addEventListener(change, look);
    }
  }
  // A fade is told of a frame late, when the names' canvas has begun to take signs along that stay.
  const lookFirst = () => requestAnimationFrame(look);
  new MutationObserver(lookFirst).observe(document.body, { attributeFilter: ['class'] });
  return sheets;
}
