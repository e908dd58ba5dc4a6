// The set hour in the page's address. Browsers refuse to write it more than some hundred times in ten seconds,
// which a drag would do.
import { SUN_PARAM, sunParam } from '../../core/days/vienna-clock.ts';
import type { Clock } from '../../core/runtime.ts';

const EVERY_MS = 250;

/** The first change is written at once, and always the last. */
export function createSunAddress(
  clock: Pick<Clock, 'after'>,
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
    isWaiting = true;
    clock.after(EVERY_MS, () => {
      isWaiting = false;
      write();
    });
  }

  return (minutes) => {
    wanted = minutes;
    if (!isWaiting) write();
  };
}
