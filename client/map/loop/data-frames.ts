// Data that has come is drawn at most four times a second, and not at all once another frame has shown it.
import type { Clock } from '../../core/runtime.ts';

const DATA_MS = 250;

export interface DataFrames {
  /** Something has come that the scene does not show yet. */
  invalidate(): void;
  /** The scene is drawn; falling snow over the same picture doesn't count. */
  drawn(now: number): void;
}

export function createDataFrames(clock: Clock, draw: () => void): DataFrames {
  let drawnMs = Number.NEGATIVE_INFINITY;
  let hasNews = false;
  let isWaiting = false;

  function invalidate(): void {
    hasNews = true;
    if (isWaiting) return;
    const dueMs = drawnMs + DATA_MS - clock.ticksMs();
    if (dueMs <= 0) {
      draw();
      return;
    }
    isWaiting = true;
    clock.after(dueMs, () => {
      isWaiting = false;
      if (hasNews) invalidate();
    });
  }

  return {
    invalidate,
    drawn(now) {
      drawnMs = now;
      hasNews = false;
    },
  };
}
