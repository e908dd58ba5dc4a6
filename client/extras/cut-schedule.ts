// Lays lines close on the drawn ground while the map rests, a few milliseconds at a time.
import type { Clock } from '../core/runtime.ts';

const IDLE_TIMEOUT_MS = 400;
/** For all layers together, as the page feels them. */
const SLICE_MS = 5;
/** Too little to begin with another layer. */
const LEAST_MS = 1;

export interface CutLayer {
  cutOwed(): boolean;
  cutSlice(budgetMs: number): { readonly done: boolean };
}

export interface CutScheduleOptions {
  readonly clock: Pick<Clock, 'ticksMs'>;
  /** The map rests. */
  still(): boolean;
  whenIdle(run: () => void, timeoutMs: number): void;
}

export interface CutSchedule {
  cutNow(): void;
  /** True until every line lies close; asking starts what is still to be done. */
  cutting(): boolean;
}

export function createCutSchedule(
  layers: readonly CutLayer[],
  { clock, still, whenIdle }: CutScheduleOptions,
): CutSchedule {
  let isScheduled = false;

  /** Whether anything is left for another run. */
  function cutSome(): boolean {
    const startMs = clock.ticksMs();
    let hasMore = false;
    for (const layer of layers) {
      if (!layer.cutOwed()) continue;
      const leftMs = startMs + SLICE_MS - clock.ticksMs();
      if (leftMs < LEAST_MS) return true;
      if (!layer.cutSlice(leftMs).done) hasMore = true;
    }
    return hasMore;
  }

  function cutNow(): void {
    if (isScheduled) return;
    isScheduled = true;
    whenIdle(() => {
      isScheduled = false;
      // The next rest starts again.
      if (still() && cutSome()) cutNow();
    }, IDLE_TIMEOUT_MS);
  }

  return {
    cutNow,
    cutting() {
      const isOwed = still() && layers.some((layer) => layer.cutOwed());
      if (isOwed) cutNow();
      return isScheduled || isOwed;
    },
  };
}
