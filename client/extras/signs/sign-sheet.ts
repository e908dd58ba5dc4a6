// A canvas over the map on which kinds of signs are drawn in turn: a canvas for each would cost memory, and time in
// every frame.
import { createScreenCanvas } from '../../places/screen-canvas.ts';
import type { SignFrame } from './sign-frame.ts';

export interface SignPainter {
  /** Whether it has anything to draw. */
  isEmpty(): boolean;
  /** `ratio`: device pixels a CSS pixel, in which the pen counts. */
  draw(pen: CanvasRenderingContext2D, ratio: number, frame: SignFrame): void;
}

export interface SignSheet {
  /** The first lies lowest. */
  readonly painters: SignPainter[];
  /** Draws all signs as they stand, unless given in the frame that was drawn last. Null: there is no ground. */
  paint(frame?: SignFrame | null): void;
}

export function createSignSheet(canvas: HTMLCanvasElement): SignSheet {
  const screen = createScreenCanvas(canvas);
  const painters: SignPainter[] = [];
  let last: SignFrame | null = null;
  return {
    painters,
    paint(frame = last) {
      last = frame;
      const drawing = painters.filter((painter) => !painter.isEmpty());
      if (!frame || !drawing.length) {
        screen.clear();
        return;
      }
      const ratio = screen.open(frame.w, frame.h);
      for (const painter of drawing) painter.draw(screen.pen, ratio, frame);
    },
  };
}
