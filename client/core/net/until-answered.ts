// Reads that the page needs for as long as it is open: after a failure they are tried again.
import type { Clock } from '../runtime.ts';
import { whenOnline } from './netcache.ts';
import { isStale } from './scheduler.ts';

const FIRST_WAIT_MS = 2000;
const LONGEST_WAIT_MS = 60_000;

export interface Patience {
  readonly clock: Pick<Clock, 'after'>;
  /** Without it, nobody ever stops wanting the answer. */
  readonly isWanted?: () => boolean;
  /** Told of the first failure alone: nobody wants to hear of each try. */
  readonly failed?: (error: unknown) => void;
}

/** Ends early, and with true, when the device is back online. */
export function pause({ after }: Pick<Clock, 'after'>, waitMs: number): Promise<boolean> {
  return new Promise((done) => {
    const end = (isBack: boolean) => {
      cancel();
      stopListening();
      done(isBack);
    };
    const cancel = after(waitMs, () => end(false));
    const stopListening = whenOnline(() => end(true));
  });
}

/**
 * Null when there is no such file (404), which is an answer too. Reads anew as soon as the device is back
 * online; rejects only when the answer is no longer wanted.
 */
export async function untilAnswered<Value>(
  read: () => Promise<Value>,
  { clock, isWanted = () => true, failed }: Patience,
): Promise<Value | null> {
  let isTold = false;
  let waitMs = FIRST_WAIT_MS;
  for (;;) {
    try {
      return await read();
    } catch (error) {
      if ((error as { status?: number }).status === 404) return null;
      if (isStale(error) || !isWanted()) throw error;
      if (!isTold) failed?.(error);
      isTold = true;
    }
    // What a read needs may come back a little after the link: it is soon tried again then.
    const isBack = await pause(clock, waitMs);
    waitMs = isBack ? FIRST_WAIT_MS : Math.min(LONGEST_WAIT_MS, 2 * waitMs);
  }
}
