// The clock, timers, random numbers and storage that stateful units are handed, so that every
// race, fade and retry is tested without waiting.

export interface Clock {
  /** Milliseconds since 1970. */
  nowMs(): number;
  /** Milliseconds that never jump back, from an arbitrary start. */
  ticksMs(): number;
  /** Runs once after the wait; the answer cancels it. */
  after(waitMs: number, run: () => void): () => void;
  /** Runs before the next paint with the frame's time on the `ticksMs` scale; the answer cancels it. */
  nextFrame(run: (frameMs: number) => void): () => void;
}

/** Text kept under a key. A browser may refuse storage: reads then give null, writes false. */
export interface TextStore {
  read(key: string): string | null;
  write(key: string, text: string): boolean;
  remove(key: string): void;
}

export interface Runtime extends Clock {
  /** 0 up to, but never, 1. */
  random(): number;
  /** Kept across visits. */
  readonly local: TextStore;
  /** Kept as long as this tab. */
  readonly tab: TextStore;
}

/** `open` is asked each time, since touching a blocked storage throws. */
function textStore(open: () => Storage): TextStore {
  return {
    read(key) {
      try {
        return open().getItem(key);
      } catch {
        return null;
      }
    },
    write(key, text) {
      try {
        open().setItem(key, text);
        return true;
      } catch {
        return false;
      }
    },
    remove(key) {
      try {
        open().removeItem(key);
      } catch {
        // Blocked storage holds nothing to remove.
      }
    },
  };
}

export const browserRuntime: Runtime = {
  nowMs: () => Date.now(),
  ticksMs: () => performance.now(),
  after(waitMs, run) {
    const timer = setTimeout(run, waitMs);
    return () => clearTimeout(timer);
  },
  nextFrame(run) {
    const frame = requestAnimationFrame(run);
    return () => cancelAnimationFrame(frame);
  },
  random: () => Math.random(),
  local: textStore(() => localStorage),
  tab: textStore(() => sessionStorage),
};
