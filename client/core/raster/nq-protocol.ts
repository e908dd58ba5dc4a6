// What the page and a decode worker say to each other.
import type { HeightSheet, SheetPlan } from './height-sheet.ts';
import type { NqDecodeResult, NqOut } from './nq1.ts';

export interface NqJob {
  /** From 1, never the same twice. */
  id: number;
  url: string;
  out: NqOut;
  /** The file holds heights and water, and is wanted as a grid of them too. */
  grid?: boolean;
  /** Samples along the side of the square that its heights are wanted on. */
  side?: number;
  /** Past the browser's own copy, which was no good. */
  isAnew?: boolean;
  /** Declared size of the file, 0 when none is. */
  bytes: number;
}

/** Its files are read side by side, and told of as one. */
export type SheetJob = Pick<NqJob, 'id' | 'isAnew' | 'bytes'> & { sheet: SheetPlan };

/** `isLinkAlive`: a file has grown, be it another worker's or the page's own. */
export type ToNqWorker = NqJob | SheetJob | { cancel: number } | { isLinkAlive: true };

/** Progress any number of times, then one result or one error. */
export type FromNqWorker =
  | { id: number; progress: number; total: number; isCopy?: boolean }
  | { id: number; result: NqDecodeResult | HeightSheet }
  | { id: number; error: string; aborted: boolean };
