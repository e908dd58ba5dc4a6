// Lets frames and touches go first while a pass plans thousands of cells.
import type { Clock } from '../../core/runtime.ts';
import { yieldTick } from '../../core/yield-tick.ts';

/**
 * Cells leave much memory to be collected, which takes longer than to plan them. With slices this short, that
 * mostly happens between two of them.
 */
const SLICE_MS = 1;

/**
 * What `work` returns; it yields wherever it may rest. Null once it is no longer wanted, and `spent` hears how
 * long each slice took.
 */
export async function inSlices<Value>(
  work: Generator<void, Value>,
  { ticksMs }: Pick<Clock, 'ticksMs'>,
  isWanted: () => boolean,
  spent: (ms: number) => void,
): Promise<Value | null> {
  while (isWanted()) {
    const startMs = ticksMs();
    let step = work.next();
    while (!step.done && ticksMs() - startMs < SLICE_MS) step = work.next();
    spent(ticksMs() - startMs);
    if (step.done) return step.value;
    await yieldTick();
  }
  return null;
}
