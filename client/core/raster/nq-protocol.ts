// What the page and a decode worker say to each other.
import type { HeightSheet, SheetPlan } from './height-sheet.ts';
import type { HeightStack } from './height-stack.ts';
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

interface JointJob extends Pick<NqJob, 'id' | 'bytes'> {
  /** Addresses of files that are read past the browser's own copy. */
  anew?: readonly string[];
}

/** Its files are read side by side, and told of as one. */
export type SheetJob = JointJob & { sheet: SheetPlan };

/** The same for heights that stay apart, by their addresses. */
export type StackJob = JointJob & { stack: readonly string[] };

/** `isLinkAlive`: a file has grown, be it another worker's or the page's own. */
export type ToNqWorker = NqJob | SheetJob | StackJob | { cancel: number } | { isLinkAlive: true };

/** Of each job: progress any number of times, then one result or one error. */
export type FromNqWorker = readonly NqAnswer[];

export type NqAnswer =
  | { id: number; progress: number; total: number; isCopy?: boolean }
  | { id: number; result: NqDecodeResult | HeightSheet | HeightStack }
  | { id: number; error: string; aborted: boolean };
