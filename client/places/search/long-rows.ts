// The rows of a long list, made as the reader comes near them: a thousand at once would hold up the page.
import { h } from '../../core/dom.ts';

const SLICE = 20;
/** What a row takes up by the styles. */
const ROW_PX = 52;
const AHEAD = { scrollMargin: '800px' };

export interface LongRows {
  /** Hold the rows, and their room until these are made. */
  readonly slices: readonly HTMLElement[];
  /** The row at this place is wanted now, wherever the reader is. */
  make(index: number): void;
}

export function longRows(count: number, rowAt: (index: number) => HTMLElement): LongRows {
  const near = new IntersectionObserver((entries) => {
    for (const { isIntersecting, target } of entries) {
      if (isIntersecting) fill(slices.indexOf(target as HTMLElement));
    }
  }, AHEAD);

  function fill(at: number): void {
    const slice = slices[at];
    if (!slice || slice.hasChildNodes()) return;
    near.unobserve(slice);
    for (let index = at * SLICE; index < Math.min(count, (at + 1) * SLICE); index++) {
      const row = rowAt(index);
      row.ariaPosInSet = String(index + 1);
      row.ariaSetSize = String(count);
      slice.append(row);
    }
    slice.style.height = '';
  }

  const slices: readonly HTMLElement[] = Array.from(
    { length: Math.ceil(count / SLICE) },
    (_, at) => {
      const slice = h('div');
      slice.style.height = `${ROW_PX * Math.min(SLICE, count - at * SLICE)}px`;
      near.observe(slice);
      return slice;
    },
  );
  return { slices, make: (index) => fill(Math.floor(index / SLICE)) };
}
