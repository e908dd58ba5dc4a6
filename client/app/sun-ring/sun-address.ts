// The set hour in the page's address. Browsers refuse to write it more than some hundred times in ten seconds,
// which a drag would do, and each time costs the page more than a step of the drag.

import { afterQuiet } from '../../core/after-quiet.ts';
import { SUN_PARAM, sunParam } from '../../core/days/vienna-clock.ts';
import type { Clock } from '../../core/runtime.ts';

const QUIET_MS = 400;

/** The first change is written at once, those that follow it once they pause. */
export function createSunAddress(
  clock: Pick<Clock, 'after' | 'ticksMs'>,
  writeUrl: (change: (address: URL) => void) => void,
): (minutes: number | null) => void {
  let written: number | null | undefined;
  let wanted: number | null = null;
  let isWaiting = false;

  function write(): void {
    if (wanted === written) return;
    written = wanted;
    writeUrl(({ searchParams }) => {
      if (wanted === null) searchParams.delete(SUN_PARAM);
      else searchParams.set(SUN_PARAM, sunParam(wanted));
    });
  }

  const writeLast = afterQuiet(clock, QUIET_MS, () => {
    isWaiting = false;
    write();
  });

  return (minutes) => {
    wanted = minutes;
    if (!isWaiting) write();
    isWaiting = true;
    writeLast();
  };
}
