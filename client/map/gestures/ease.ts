// A chain of frames of its own that ends with its work.
import type { Clock } from '../../core/runtime.ts';

/** Milliseconds; after a longer pause an ease goes on as if it had been this. */
const LONGEST_MS = 50;

/** The part of what is still owed that a frame carries out. */
export const easeShare = (sinceMs: number, tauMs: number): number =>
  -Math.expm1(-Math.min(sinceMs, LONGEST_MS) / tauMs);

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
