// A canvas over the whole map, as sharp as the map and never sharper than the screen. While nothing is drawn
// on it, it holds no memory.
import { shrinkCanvas } from '../core/raster/shrink-canvas.ts';

const HIGHEST_RATIO = 2;

export interface ScreenCanvas {
  readonly pen: CanvasRenderingContext2D;
  /** Device pixels a CSS pixel. */
  ratio(): number;
  /** Wipes it for a window of w x h CSS pixels, which the pen counts in; answers the ratio. */
  open(w: number, h: number): number;
  clear(): void;
}

/** `pixelRatio` is the renderer's. */
export function createScreenCanvas(
  canvas: HTMLCanvasElement,
  pixelRatio?: () => number | undefined,
): ScreenCanvas {
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('The browser gave no canvas to draw on');
  let isOpen = true;
  const ratioNow = () => Math.min(devicePixelRatio || 1, pixelRatio?.() || HIGHEST_RATIO);
  return {
    pen,
    ratio: ratioNow,

    open(w, h) {
      isOpen = true;
      const ratio = ratioNow();
      const [width, height] = [Math.round(w * ratio), Math.round(h * ratio)];
      // Setting a size takes new memory, even the same size.
      if (canvas.width !== width || canvas.height !== height) {
        canvas.width = width;
        canvas.height = height;
      }
      pen.setTransform(ratio, 0, 0, ratio, 0, 0);
      pen.clearRect(0, 0, w, h);
      return ratio;
    },

    clear() {
      if (isOpen) shrinkCanvas(canvas);
      isOpen = false;
    },
  };
}
