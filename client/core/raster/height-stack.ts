// The heights of many files that the page is told of together. Pure, and done by the decode worker.
import { heightGrid } from './height-grid.ts';
import type { NqDecodeResult } from './nq1.ts';

export interface StackedHeights
  extends Pick<NqDecodeResult, 'w' | 'h' | 'bits' | 'scale' | 'offset'> {
  /** Row by row from the north, NaN for no data. */
  readonly metres: Float32Array<ArrayBuffer>;
}

export interface HeightStack {
  readonly heights: ReadonlyMap<string, StackedHeights>;
  /** Why files could not be read, by their addresses. */
  readonly failed: ReadonlyMap<string, string>;
}

export function heightsOf(file: NqDecodeResult): StackedHeights {
  const { w, h, bits, scale, offset } = file;
  return { w, h, bits, scale, offset, metres: heightGrid(file).metres };
}
