// The ground along one line: read as soon as it has loaded, and again once more of what shades it has.
import type { Clock } from '../../core/runtime.ts';
import {
  buildPlan,
  type Ground,
  NoTerrain,
  type PisteGeometry,
  type PistePlan,
  type PlanParts,
} from '../line/plan.ts';

const RETRIES = 20;
const RETRY_MS = 1500;
const LOOK_MS = 4000;
const LONGEST_LOOK_MS = 60_000;

export interface LineGround {
  readonly plan: PistePlan | null;
  /** Why there is none. */
  readonly error: string;
  read(): void;
  stop(): void;
}

export interface LineGroundParts extends Pick<PlanParts, 'mostSamples' | 'yieldTick'> {
  readonly geometry: PisteGeometry;
  ground(): Ground;
  readonly clock: Pick<Clock, 'after' | 'ticksMs'>;
  /** A plan has come, or none will. */
  changed(): void;
}

export function createLineGround(parts: LineGroundParts): LineGround {
  const { geometry, clock } = parts;
  let ground: Ground | null = null;
  let plan: PistePlan | null = null;
  let error = '';
  let tries = 0;
  // Number of the newest build. A build that finds another number once its plan has come or failed
  // was overtaken or stopped, and its outcome is dropped.
  let generation = 0;
  let cancelWait = () => {};

  // Waits double while there is nothing more: 4, 8, 16 and 32 s, then 60 s each time. A rebuild
  // that succeeds starts again at 4 s.
  function lookForMore(waitMs: number): void {
    cancelWait = clock.after(waitMs, () => {
      if (plan?.hasMoreGround()) void build();
      else lookForMore(Math.min(LONGEST_LOOK_MS, 2 * waitMs));
    });
  }

  async function build(): Promise<void> {
    const own = ++generation;
    try {
      ground ??= parts.ground();
      const built = await buildPlan(geometry, ground, { ...parts, ticksMs: clock.ticksMs });
      if (own !== generation) return;
      plan = built;
      error = '';
      tries = 0;
      lookForMore(LOOK_MS);
    } catch (failure) {
      // A rebuild that fails leaves the plan in use as it is.
      if (own !== generation || plan) return;
      // Missing terrain is tried again up to 20 times, 1.5 s apart, so about 30 s of waiting pass
      // before it becomes an error. `changed` is not called in between. Other failures are told at
      // once.
      if (failure instanceof NoTerrain && tries < RETRIES) {
        tries++;
        cancelWait = clock.after(RETRY_MS, () => void build());
        return;
      }
      error = failure instanceof Error ? failure.message : String(failure);
    }
    parts.changed();
  }

  return {
    get plan() {
      return plan;
    },
    get error() {
      return error;
    },
    read() {
      cancelWait();
      error = '';
      void build();
    },
    // The raised number makes a build still under way drop its outcome, which cancelling the timer
    // alone would not do.
    stop() {
      generation++;
      cancelWait();
    },
  };
}
