// Long work in pieces, so short that no frame and no touch has to wait for them.
import type { Clock } from '../../core/runtime.ts';

const SLICE_MS = 4;

/**
 * Begins at once, and goes on between frames where one piece is not enough. `work` yields wherever it may
 * rest; `spent` hears how long each piece took, also of one that fails. The answer stops it.
 */
export function runInSlices(
  work: Iterator<void>,
  clock: Pick<Clock, 'ticksMs' | 'after'>,
  spent: (ms: number) => void,
): () => void {
  let cancel = () => {};
  function slice(): void {
    const startMs = clock.ticksMs();
    try {
      while (!work.next().done) {
        if (clock.ticksMs() - startMs < SLICE_MS) continue;
        cancel = clock.after(0, slice);
        return;
      }
    } finally {
      spent(clock.ticksMs() - startMs);
    }
  }
  slice();
  return () => cancel();
}
