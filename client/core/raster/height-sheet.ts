// Many squares of heights laid out as one raster, for whom hundreds of single ones would keep busy. Pure, and done
// by the decode worker.
import type { NqDecodeResult } from './nq1.ts';

/** Each file fills a square of it. What none fills has no data. */
export interface SheetPlan {
  readonly w: number;
  readonly h: number;
  /** By their north-west samples. Neighbours share the samples between them. */
  readonly files: readonly {
    readonly url: string;
    readonly column: number;
    readonly row: number;
  }[];
}

export interface HeightSheet {
  /** Each code (0: no data), followed by 1 where there is water. */
  readonly pairs: Uint16Array<ArrayBuffer>;
  /** Why files could not be read, by their addresses. */
  readonly failed: ReadonlyMap<string, string>;
}

export function layHeights(
  pairs: Uint16Array,
  { w: width, h: height }: SheetPlan,
  { column, row }: SheetPlan['files'][number],
  { w, h, frames: [codes, water] }: Pick<NqDecodeResult, 'w' | 'h' | 'frames'>,
): void {
  if (column + w > width || row + h > height) throw new Error(`${w} x ${h} heights have no room`);
  for (let from = 0, j = 0; j < h; j++) {
    let to = 2 * ((row + j) * width + column);
    for (let i = 0; i < w; i++, from++, to += 2) {
      // A neighbour may know what lies on the edge.
      if (codes[from] === 0) continue;
      pairs[to] = codes[from];
      pairs[to + 1] = water?.[from] ? 1 : 0;
    }
  }
}
