// Does something once nobody has asked for it again for a while.
import type { Clock } from './runtime.ts';

type Timers = Pick<Clock, 'after'>;

/** Each call of the answer puts it off for so long, and answers how to give it up. */
export function putOff({ after }: Timers, run: () => void): (waitMs: number) => () => void {
  let cancel = () => {};
  const giveUp = () => cancel();
  return (waitMs) => {
    cancel();
    cancel = after(waitMs, run);
    return giveUp;
  };
}

export function afterQuiet(clock: Timers, quietMs: number, run: () => void): () => () => void {
  const later = putOff(clock, run);
  return () => later(quietMs);
}
