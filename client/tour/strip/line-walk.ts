// Walks along a line, as long as it takes to look around.
import type { Clock } from '../../core/runtime.ts';

const MS_PER_KM = 6000;
const [SHORTEST_MS, LONGEST_MS] = [25_000, 70_000];
const FOLLOW_MS = 40;

export interface LineWalk {
  readonly isWalking: boolean;
  /** From and to in metres along the line. */
  start(from: number, length: number): void;
  stop(): void;
}

export function createLineWalk(
  clock: Pick<Clock, 'nextFrame'>,
  parts: {
    /** `follows`: the camera should come along. */
    at(s: number, follows: boolean): void;
    changed(isWalking: boolean): void;
  },
): LineWalk {
  let cancel: (() => void) | null = null;

  function stop(): void {
    if (!cancel) return;
    cancel();
    cancel = null;
    parts.changed(false);
  }

  return {
    get isWalking() {
      return cancel !== null;
    },
    stop,
    start(from, length) {
      const durationMs = Math.min(LONGEST_MS, Math.max(SHORTEST_MS, (MS_PER_KM * length) / 1000));
      let startMs = Number.NaN;
      let toldMs = Number.NEGATIVE_INFINITY;
      const step = (ms: number) => {
        if (Number.isNaN(startMs)) startMs = ms;
        const s = Math.min(length, from + (length * (ms - startMs)) / durationMs);
        const isDue = ms - toldMs > FOLLOW_MS;
        if (isDue) toldMs = ms;
        parts.at(s, isDue);
        if (s < length) cancel = clock.nextFrame(step);
        else stop();
      };
      cancel = clock.nextFrame(step);
      parts.changed(true);
    },
  };
}
