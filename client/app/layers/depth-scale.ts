// The top of the depth colours: it follows the deepest snow among the loaded cells, without flickering
// from day to day.
import type { Clock } from '../../core/runtime.ts';
import { niceCeil } from '../../look/round-steps.ts';

const LEAST_M = 0.5;
/** Snow must be this much shallower before the scale follows it down. */
const SHRINK_SHARE = 0.7;
const SETTLE_MS = 200;
const LONGEST_MS = 1000;

export interface DepthFacts {
  /** 90 % of a cell's snow lies below its value, in metres. */
  readonly cellDepthsM: readonly number[];
  /** The same of the whole range's picture, when there is one. */
  readonly overviewDepthM: number | undefined;
  /** Last used for this day, and on the screen now. */
  readonly usedM: number | undefined;
  readonly presentM: number;
}

export function depthTop({ cellDepthsM, overviewDepthM, usedM, presentM }: DepthFacts): number {
  const deepestM = cellDepthsM.length ? Math.max(...cellDepthsM) : overviewDepthM;
  if (deepestM === undefined) return usedM ?? presentM;
  const topM = niceCeil(Math.max(LEAST_M, deepestM));
  return topM > presentM || topM < SHRINK_SHARE * presentM ? topM : presentM;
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
