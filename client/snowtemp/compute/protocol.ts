// What the page and a snow worker say to each other.
import type { PisteTempJob, PisteTempResult } from './job.ts';

export interface PisteWorkerRequest {
  readonly id: number;
  readonly job: PisteTempJob;
  /** Samples from `i0` up to, but not with, `i1`. */
  readonly i0: number;
  readonly i1: number;
}

export type PisteWorkerReply =
  | { readonly id: number; readonly res: PisteTempResult; readonly ms: number }
  | { readonly id: number; readonly error: string };
