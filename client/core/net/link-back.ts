// A request that was lost in a dead link may hang for long after the link is good again. What else comes tells of that.
import type { Clock } from '../runtime.ts';
import type { Net } from './net.ts';

const SILENCE_MS = 5000;
/** What has come may be the very answer that somebody waits for. */
const GRACE_MS = 1000;

export interface LinkWatch {
  /** Settles once something has come after a silence. */
  readonly isBack: Promise<void>;
  stop(): void;
}

export function watchLink(
  { listeners }: Pick<Net, 'listeners'>,
  { ticksMs, after }: Pick<Clock, 'ticksMs' | 'after'>,
): LinkWatch {
  let lastMs = ticksMs();
  let hear: (net: Pick<Net, 'heardMs'>) => void = () => {};
  const isBack = new Promise<void>((tell) => {
    hear = ({ heardMs }) => {
      if (heardMs - lastMs >= SILENCE_MS) after(GRACE_MS, tell);
      lastMs = Math.max(lastMs, heardMs);
    };
  });
  listeners.add(hear);
  return { isBack, stop: () => void listeners.delete(hear) };
}
