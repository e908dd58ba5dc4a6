// The top of the depth colours: it follows the deepest snow on the map, without flickering from day to day.
import type { Clock } from '../../core/runtime.ts';
import { niceCeil } from '../../look/round-steps.ts';

const LEAST_M = 0.5;
/** Snow must be this much shallower before the scale follows it down. */
const SHRINK_SHARE = 0.7;
const SETTLE_MS = 200;
const LONGEST_MS = 1000;

/**
 * All in metres. `depthsM`: for each part of the map the one that 90 % of its snow lies below; none before a day's first
 * snow has come. That of the valleys may come first: the scale only grows while there `isMore`.
 */
export function depthTop(depthsM: readonly number[], presentM: number, isMore = false): number {
  if (!depthsM.length) return presentM;
  const topM = niceCeil(Math.max(LEAST_M, ...depthsM));
  return topM > presentM || (topM < SHRINK_SHARE * presentM && !isMore) ? topM : presentM;
}

export interface DepthScale {
  scheduleDepthScale(): void;
  setDepthScaleNow(): void;
  /** While the pointer reads a value off the scale, the scale stands still. */
  holdDepthScale(on: boolean): void;
}

/** `apply` reads the facts and shows the result. */
export function createDepthScale(
  clock: Pick<Clock, 'after' | 'ticksMs'>,
  apply: () => void,
): DepthScale {
  let cancel: (() => void) | undefined;
  let firstMs = 0;
  let isHeld = false;
  let isOwed = false;

  function now(): void {
    cancel?.();
    cancel = undefined;
    if (isHeld) isOwed = true;
    else apply();
  }

  return {
    setDepthScaleNow: now,

    scheduleDepthScale() {
      if (!cancel) firstMs = clock.ticksMs();
      cancel?.();
      const leftMs = firstMs + LONGEST_MS - clock.ticksMs();
      cancel = clock.after(Math.max(0, Math.min(SETTLE_MS, leftMs)), now);
    },

    holdDepthScale(on) {
      isHeld = on;
      if (on || !isOwed) return;
      isOwed = false;
      apply();
    },
  };
}
