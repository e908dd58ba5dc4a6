// Does something once nobody has asked for it again for a while.
import type { Clock } from './runtime.ts';

/**
 * Each call of the answer puts it off, and answers how to give it up. One timer runs through a whole movement:
 * a new one with each frame would cost the frame more than most of what it draws.
 */
export function afterQuiet(
  clock: Pick<Clock, 'after' | 'ticksMs'>,
  quietMs: number,
  run: () => void,
): () => () => void {
  let dueMs = 0;
  let cancelTimer: (() => void) | undefined;

  function look(): void {
    const leftMs = dueMs - clock.ticksMs();
    cancelTimer = leftMs > 0 ? clock.after(leftMs, look) : undefined;
    if (!cancelTimer) run();
  }
  function cancel(): void {
    cancelTimer?.();
    cancelTimer = undefined;
  }
  return () => {
    dueMs = clock.ticksMs() + quietMs;
    cancelTimer ??= clock.after(quietMs, look);
    return cancel;
  };
}
