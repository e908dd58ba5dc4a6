// A chain of frames of its own that ends with its work.
import type { Clock } from '../../core/runtime.ts';

/** After a longer pause what a hand has asked for goes on as if it had been this. */
export const LONGEST_MS = 50;

/** Calls `step` before each paint until it answers false. The answer starts the chain, if it rests. */
export function createChain(
  clock: Pick<Clock, 'nextFrame' | 'ticksMs'>,
  step: (sinceMs: number) => boolean,
): () => void {
  let isRunning = false;
  let lastMs = 0;
  function frame(nowMs: number): void {
    // A frame's time may lie before the event that asked for it.
    const sinceMs = Math.max(0, nowMs - lastMs);
    lastMs = nowMs;
    isRunning = step(sinceMs);
    if (isRunning) clock.nextFrame(frame);
  }
  return () => {
    if (isRunning) return;
    isRunning = true;
    lastMs = clock.ticksMs();
    clock.nextFrame(frame);
  };
}
