// The set hour in the page's address. Browsers refuse to write it more than some hundred times in ten seconds,
// which a drag would do, and each time costs the page more than a step of the drag.

import { afterQuiet } from '../../core/after-quiet.ts';
import { parseSunParam, SUN_PARAM, sunParam } from '../../core/days/vienna-clock.ts';
import type { Clock } from '../../core/runtime.ts';

const QUIET_MS = 400;

export interface SunAddress {
  /** As the ring has it now; null for the present. Written at once, or with those that follow it once they pause. */
  showHour(minutes: number | null): void;
  /** Into an address in its long form. */
  writeHour(address: URL): void;
}

/** `opened`: the address's keys as the page was opened. `changed` has the address written anew. */
export function createSunAddress(
  clock: Pick<Clock, 'after' | 'ticksMs'>,
  opened: URLSearchParams,
  changed: () => void,
): SunAddress {
  let shown = parseSunParam(opened.get(SUN_PARAM)) ?? null;
  let isWaiting = false;

  const writeLast = afterQuiet(clock, QUIET_MS, () => {
    isWaiting = false;
    changed();
  });

  return {
    showHour(minutes) {
      shown = minutes;
      if (!isWaiting) changed();
      isWaiting = true;
      writeLast();
    },

    writeHour({ searchParams }) {
      if (shown === null) searchParams.delete(SUN_PARAM);
      else searchParams.set(SUN_PARAM, sunParam(shown));
    },
  };
}
