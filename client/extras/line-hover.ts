// The line under a mouse or pen: it is lit, and the bubble beside the pointer says what it is.
import type { Clock } from '../core/runtime.ts';
import type { LineGlow } from './line-glow.ts';
import type { LineAt } from './nearest-line.ts';

/** Looking for a line projects all that are drawn: a pointer that hardly moves gets the last answer. */
const REPEAT_MS = 90;
const REPEAT_PX = 4;

export function createLineHover(
  find: (x: number, y: number) => LineAt | null,
  glow: Pick<LineGlow, 'point'>,
  clock: Pick<Clock, 'ticksMs'>,
) {
  let last: { atMs: number; x: number; y: number; line: LineAt | null } | null = null;

  return {
    at(x: number, y: number): LineAt | null {
      const atMs = clock.ticksMs();
      if (
        !last ||
        atMs - last.atMs >= REPEAT_MS ||
        Math.hypot(x - last.x, y - last.y) >= REPEAT_PX
      ) {
        last = { atMs, x, y, line: find(x, y) };
        glow.point(last.line);
      }
      return last.line;
    },
    clear(): void {
      last = null;
      glow.point(null);
    },
  };
}
