// Work that would hold the page up, done in slices with pauses between.
import type { Clock } from '../../core/runtime.ts';

export type IsLate = () => boolean;

/** Pauses wherever it finds that it is late. */
export type SlowJob = (isLate: IsLate) => Iterator<unknown>;

export interface Slices {
  /** Begins at once, in place of what was under way. */
  run(job: SlowJob): void;
  readonly isBusy: boolean;
  cancel(): void;
}

/** A part of the work is noticed late, and a slice should stay under 5 ms all the same. */
const SLICE_MS = 3;

export function createSlices({ after, ticksMs }: Pick<Clock, 'after' | 'ticksMs'>): Slices {
  let job: Iterator<unknown> | null = null;
  let cancelNext: (() => void) | null = null;
  let lateMs = 0;

  function slice(): void {
    cancelNext = null;
    const current = job;
    lateMs = ticksMs() + SLICE_MS;
    let hasMore = false;
    try {
      hasMore = !current?.next().done;
    } finally {
      if (job === current) {
        if (hasMore) cancelNext = after(0, slice);
        else job = null;
      }
    }
  }

  function cancel(): void {
    job = null;
    cancelNext?.();
    cancelNext = null;
  }

  return {
    cancel,
    get isBusy() {
      return job !== null;
    },
    run(begin) {
      cancel();
      job = begin(() => ticksMs() >= lateMs);
      slice();
    },
  };
}
