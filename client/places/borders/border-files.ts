// Reads the borders when the flat map first shows them, and again later what could not be read. Without them
// the map simply has none.
import type { Clock } from '../../core/runtime.ts';
import type { Polyline } from '../labels/range-curve.ts';

export const BORDER_RETRY_MS = 30_000;

export interface BorderFile {
  /** Longitude and latitude; null until they are read. */
  readonly lines: readonly Polyline[] | null;
  /** `isEntry`: the reader has just come to the flat map. */
  want(isEntry: boolean): void;
}

export interface BorderReads {
  readonly clock: Pick<Clock, 'ticksMs'>;
  read(url: string): Promise<unknown>;
  /** Draws a frame. */
  poke(): void;
}

export function createBorderFile(url: string, { clock, read, poke }: BorderReads): BorderFile {
  let lines: readonly Polyline[] | null = null;
  let askedMs = Number.NEGATIVE_INFINITY;

  async function load(): Promise<void> {
    const file = (await read(url)) as { lines?: readonly Polyline[] } | null;
    if (!Array.isArray(file?.lines)) throw new Error(`${url} holds no lines`);
    lines = file.lines;
    poke();
  }

  return {
    get lines() {
      return lines;
    },

    want(isEntry) {
      const now = clock.ticksMs();
      if (lines || (!isEntry && now - askedMs < BORDER_RETRY_MS)) return;
      askedMs = now;
      load().catch(() => {});
    },
  };
}
