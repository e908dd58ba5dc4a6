// Keeps the world of a running site on today.
import { viennaDay } from '../client/core/days/vienna-clock.ts';

const LOOK_MS = 60_000;
/** The page calls a forecast old after 14 hours. */
const REFRESH_MS = 6 * 3_600_000;

/** `write` brings the world to an instant. Tells how to stop. */
export function keepOnToday(
  write: (nowMs: number) => Promise<unknown>,
  nowMs: () => number,
): () => void {
  let writtenMs = nowMs();
  let isWriting = false;

  async function look(): Promise<void> {
    const lookedMs = nowMs();
    const isToday = viennaDay(lookedMs) === viennaDay(writtenMs);
    if (isWriting || (isToday && lookedMs - writtenMs < REFRESH_MS)) return;
    isWriting = true;
    try {
      await write(lookedMs);
      writtenMs = lookedMs;
    } catch (error) {
      console.error('The sample world could not be brought to today; the next try follows.', error);
    }
    isWriting = false;
  }

  const timer = setInterval(look, LOOK_MS);
  return () => clearInterval(timer);
}
