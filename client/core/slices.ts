// Work that would hold the page up, done in slices with pauses between.
import type { Clock } from './runtime.ts';
import { SLICE_MS } from './yield-tick.ts';

export type IsLate = () => boolean;

/** Pauses wherever it finds that it is late. */
export type SlowJob = (isLate: IsLate) => Iterator<unknown>;

export interface Slices {
  /** Begins at once, in place of what was under way. What is not `urgent` goes slowly while the view moves. */
  run(job: SlowJob, urgent: boolean): void;
  readonly isBusy: boolean;
  /** Something waits for the end of what is under way. */
  hurry(): void;
  cancel(): void;
}

/** Once a frame while the view moves, which has other things to do then. */
const MOVING_SLICE_MS = 0.5;

export function createSlices(
  clock: Pick<Clock, 'after' | 'nextFrame' | 'ticksMs'>,
  still: () => boolean = () => true,
  /** How long each slice took. */
  spent: (ms: number) => void = () => {},
): Slices {
  let job: Iterator<unknown> | null = null;
  let cancelNext: (() => void) | null = null;
  let lateMs = 0;
  let isUrgent = false;

  function slice(): void {
    cancelNext = null;
    const current = job;
    const isGentle = !isUrgent && !still();
    const startMs = clock.ticksMs();
    lateMs = startMs + (isGentle ? MOVING_SLICE_MS : SLICE_MS);
    let hasMore = false;
    try {
      hasMore = !current?.next().done;
    } finally {
      spent(clock.ticksMs() - startMs);
      if (job === current) {
        if (hasMore) cancelNext = isGentle ? clock.nextFrame(slice) : clock.after(0, slice);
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
    hurry() {
      isUrgent = true;
    },
    get isBusy() {
      return job !== null;
    },
    run(begin, urgent) {
      cancel();
      isUrgent = urgent;
      job = begin(() => clock.ticksMs() >= lateMs);
      slice();
    },
  };
}

/** Work that yields wherever it may rest does so only when it is late. */
export function* whenLate<Value>(
  work: Iterator<unknown, Value>,
  isLate: IsLate,
): Generator<void, Value> {
  for (;;) {
    const { done, value } = work.next();
    if (done) return value;
    if (isLate()) yield;
  }
}
