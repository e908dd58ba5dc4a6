// A runtime for tests: time stands still until `advance`, and storage lives in memory.
import type { Runtime, TextStore } from './runtime.ts';

const FRAME_MS = 16;

export interface FakeRuntime extends Runtime {
  /** Lets time pass, running what falls due in order, then lets settled promises continue. */
  advance(ms: number): Promise<void>;
  /** The device sleeps: its clock goes on, and its timers and ticks stand still. Negative: the clock is set back. */
  sleep(ms: number): void;
  /** Timers and frames still waiting. */
  waiting(): number;
}

function memoryStore(): TextStore {
  const texts = new Map<string, string>();
  return {
    read: (key) => texts.get(key) ?? null,
    write(key, text) {
      texts.set(key, text);
      return true;
    },
    remove: (key) => void texts.delete(key),
  };
}

/** Promise chains of a unit under test are a few links long; each turn runs one link. */
async function settle(): Promise<void> {
  for (let turn = 0; turn < 12; turn++) await Promise.resolve();
}

/** From 0 up to 1, the same ones for the same seed. */
export function randomFrom(seed: number): () => number {
  let state = seed + 1;
  const next = () => {
    state = (state * 48271) % 2147483647;
    return state / 2147483647;
  };
  for (let i = 0; i < 5; i++) next(); // neighbours begin alike
  return next;
}

export function fakeRuntime(startMs = Date.UTC(2027, 0, 20, 9)): FakeRuntime {
  let ticks = 0;
  let sleptMs = 0;
  let seed = 1;
  const due = new Set<{ atMs: number; run: () => void }>();
  function after(waitMs: number, run: () => void): () => void {
    const entry = { atMs: ticks + Math.max(0, waitMs), run };
    due.add(entry);
    return () => void due.delete(entry);
  }
  return {
    nowMs: () => startMs + ticks + sleptMs,
    ticksMs: () => ticks,
    after,
    nextFrame: (run) => after(FRAME_MS, () => run(ticks)),
    random() {
      seed = (seed * 48271) % 2147483647;
      return seed / 2147483647;
    },
    local: memoryStore(),
    tab: memoryStore(),
    async advance(ms) {
      const endMs = ticks + ms;
      await settle();
      for (;;) {
        const [next] = [...due].sort((a, b) => a.atMs - b.atMs);
        if (!next || next.atMs > endMs) break;
        due.delete(next);
        ticks = Math.max(ticks, next.atMs);
        next.run();
        await settle();
      }
      ticks = endMs;
    },
    sleep(ms) {
      sleptMs += ms;
    },
    waiting: () => due.size,
  };
}
