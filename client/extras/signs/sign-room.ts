// What of the window is taken while signs get their places, in CSS pixels.
import type { ScreenBox } from '../../map/ports/glass.ts';

export class SignRoom {
  /** Left, top, right, bottom, left, … */
  readonly #taken: number[] = [];
  /** Names on the map, in the same order. They make way for important signs, and all others for them. */
  readonly #names: readonly number[];
  readonly #captions: number[] = [];
  /** Boxes of the important ones. */
  readonly firm: ScreenBox[] = [];
  readonly #top: number;
  readonly #bottom: number;

  /** `top` and `bottom` bound the free part of the window. */
  constructor(
    panels: readonly ScreenBox[],
    names: readonly number[] = [],
    top = Number.NEGATIVE_INFINITY,
    bottom = Number.POSITIVE_INFINITY,
  ) {
    for (const box of panels) this.#taken.push(box[0], box[1], box[2], box[3]);
    this.#names = names;
    this.#top = top;
    this.#bottom = bottom;
  }

  isFree(x0: number, y0: number, x1: number, y1: number, isFirm = false): boolean {
    return (
      y0 >= this.#top &&
      y1 <= this.#bottom &&
      !isAmong(this.#taken, x0, y0, x1, y1) &&
      (isFirm || !isAmong(this.#names, x0, y0, x1, y1))
    );
  }

  /** Where a line down from x, y meets the first name; `endY` when it meets none. */
  topOfName(x: number, y: number, endY: number): number {
    let top = endY;
    for (const boxes of [this.#names, this.#captions]) {
      for (let i = 0; i < boxes.length; i += 4) {
        if (boxes[i] < x && boxes[i + 2] > x && boxes[i + 1] > y) top = Math.min(top, boxes[i + 1]);
      }
    }
    return top;
  }

  take(x0: number, y0: number, x1: number, y1: number, isFirm = false): void {
    this.#taken.push(x0, y0, x1, y1);
    if (isFirm) this.firm.push([x0, y0, x1, y1]);
  }

  /** For the name beside a sign. */
  takeCaption(...box: ScreenBox): void {
    this.take(...box);
    this.#captions.push(...box);
  }

  /** A name still stands where an important sign does. */
  get isCrowded(): boolean {
    return this.firm.some(([x0, y0, x1, y1]) => isAmong(this.#names, x0, y0, x1, y1));
  }
}

function isAmong(boxes: readonly number[], x0: number, y0: number, x1: number, y1: number) {
  for (let i = 0; i < boxes.length; i += 4) {
    if (x0 < boxes[i + 2] && x1 > boxes[i] && y0 < boxes[i + 3] && y1 > boxes[i + 1]) return true;
  }
  return false;
}
