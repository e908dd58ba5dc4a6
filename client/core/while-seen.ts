// Does something again and again for as long as somebody looks at the page.
import type { Clock } from './runtime.ts';

/** How often the clock is looked at. */
const LOOK_MS = 60_000;

export interface SeenParts {
  readonly clock: Pick<Clock, 'after' | 'nowMs'>;
  readonly page?: Pick<Document, 'hidden' | 'addEventListener'>;
  /** Ends it; without one, it goes on as long as the page. */
  readonly signal?: AbortSignal;
}

/**
 * What a panel shows grows old, so it is read again `everyMs` after this call and after each run: on the wall clock,
 * since timers stand still while a phone sleeps. A hidden page waits, and runs as soon as it is seen again.
 */
export function whileSeen(
  everyMs: number,
  run: () => void,
  { clock, page = document, signal }: SeenParts,
): void {
  if (signal?.aborted) return;
  let ranMs = clock.nowMs();
  let cancelNext = clock.after(LOOK_MS, eachMinute);

  function look(): void {
    // A clock that was set back is no reason to wait for hours.
    if (page.hidden || Math.abs(clock.nowMs() - ranMs) < everyMs) return;
    ranMs = clock.nowMs();
    run();
  }
  function eachMinute(): void {
    cancelNext = clock.after(LOOK_MS, eachMinute);
    look();
  }

  page.addEventListener('visibilitychange', look, { signal });
  signal?.addEventListener('abort', () => cancelNext());
}
