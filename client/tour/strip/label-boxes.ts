// Finds room for names on the canvas, in the order in which they are asked for.
import type { Plot } from './plot.ts';

interface Box {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
}

export interface PlacedText {
  readonly x: number;
  readonly y: number;
}

export const TEXT_H = 12;
/** Left free around each. */
export const APART = 4;
const LEAST_TOP = 3;
/** From an end of the plot within which a name grows towards the middle. */
const NEAR_END = 90;
const ASIDE = 10;

export function createBoxes({ x0, x1 }: Pick<Plot, 'x0' | 'x1'>) {
  const placed: Box[] = [];
  const clash = (a: Box) =>
    placed.find(
      (b) =>
        a.x < b.x + b.w + APART &&
        b.x < a.x + a.w + APART &&
        a.y < b.y + b.h + APART &&
        b.y < a.y + a.h + APART,
    );
  const lowered = (box: Box): Box => ({ ...box, y: Math.max(LEAST_TOP, box.y) });

  return {
    clash,
    taken: (): readonly Box[] => [...placed],
    take(box: Box): void {
      placed.push(box);
    },

    /**
     * For a name of a width at a mark; `bottom` is the line that it stands on. Answers its left end, or null where
     * it would lie on what stands there already.
     */
    place(w: number, at: number, bottom: number): PlacedText | null {
      const boxAt = (x: number): Box => lowered({ x, y: bottom - TEXT_H, w, h: TEXT_H });
      const first = boxAt(at > x1 - NEAR_END ? at - w : at < x0 + NEAR_END ? at : at - w / 2);
      const [left, right] = [boxAt(at - ASIDE - w), boxAt(at + ASIDE)];
      const beside = [left, right].filter(({ x }) => x >= x0 && x + w <= x1);
      const box = [first, ...beside].find((each) => !clash(each));
      if (!box) return null;
      placed.push(box);
      return { x: box.x, y: box.y + TEXT_H };
    },
  };
}

export type Boxes = ReturnType<typeof createBoxes>;
