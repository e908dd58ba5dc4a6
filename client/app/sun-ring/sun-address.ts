// The set hour in the page's address. Browsers refuse to write it more than some hundred times in ten seconds,
// which a drag would do, and each time costs the page more than a step of the drag.

import { afterQuiet } from '../../core/after-quiet.ts';
import { SUN_PARAM, sunParam } from '../../core/days/vienna-clock.ts';
import { chosenMinutes } from '../instant.ts';
import type { ShellContext } from '../shell-context.ts';

const QUIET_MS = 400;

export interface SunAddress {
  /** Into an address in its long form. */
  writeHour(address: URL): void;
}

/** `changed` has the address written anew: at once, or with the hours that follow once they pause. */
export function createSunAddress(
  ctx: Pick<ShellContext, 'map' | 'neighbours' | 'runtime'>,
  changed: () => void,
): SunAddress {
  let named = chosenMinutes(ctx);
  let isWaiting = false;

  const writeLast = afterQuiet(ctx.runtime, QUIET_MS, () => {
    isWaiting = false;
    changed();
  });

  ctx.map.castShadows.listen(() => {
    if (chosenMinutes(ctx) === named) return;
    if (!isWaiting) changed();
    isWaiting = true;
    writeLast();
  });

  return {
    writeHour({ searchParams }) {
      named = chosenMinutes(ctx);
      if (named === null) searchParams.delete(SUN_PARAM);
      else searchParams.set(SUN_PARAM, sunParam(named));
    },
  };
}
