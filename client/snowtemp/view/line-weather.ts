// The weather of one line, read again by itself until a fresh answer has come, and once that has grown old.
import { failWords, type ReadFailure } from '../../core/net/netcache.ts';
import { type SeenParts, whileSeen } from '../../core/while-seen.ts';
import type { ForcingAnswer } from '../forcing/cache.ts';
import type { PistePlan } from '../line/plan.ts';
import type { ClusterWeather } from '../sun/sun-grid.ts';

const FIRST_WAIT_MS = 15_000;
const LONGEST_WAIT_MS = 300_000;
/** An answer has up to five megabytes. */
const OLD_MS = 3 * 3_600_000;

/** How the last read went; "nospread": an answer without usable members; "absent": the site has no such service. */
export type WeatherState = 'absent' | 'idle' | 'loading' | 'ok' | 'error' | 'nospread';

/** With the reading of the line's ground whose places it was asked for. */
export interface LineAnswer extends ForcingAnswer {
  readonly plan: PistePlan;
  readonly expected: ClusterWeather;
}

export interface LineWeather {
  readonly state: WeatherState;
  /** Why there is none, in plain words. */
  readonly reason: string;
  /** The last usable one; a failed read leaves it in use. */
  readonly answer: LineAnswer | null;
  read(): void;
  /** As if nothing had failed yet. */
  retry(): void;
  stop(): void;
}

export interface LineWeatherParts extends Omit<SeenParts, 'signal'> {
  /** Null where there is nobody to ask. */
  readonly ask: (() => Promise<LineAnswer>) | null;
  whenOnline(callback: () => void): () => void;
  /** A read has ended. */
  changed(): void;
}

export function createLineWeather(parts: LineWeatherParts): LineWeather {
  let state: WeatherState = parts.ask ? 'idle' : 'absent';
  let reason = '';
  let answer: LineAnswer | null = null;
  let failures = 0;
  let generation = 0;
  let cancelWait = () => {};
  /** Ends with the next read. */
  let freshness = new AbortController();

  function readLater(): void {
    const waitMs = Math.min(LONGEST_WAIT_MS, FIRST_WAIT_MS * 2 ** failures);
    failures++;
    cancelWait();
    cancelWait = parts.clock.after(waitMs, read);
  }

  function readWhenOld(): void {
    freshness.abort();
    freshness = new AbortController();
    whileSeen(OLD_MS, read, { ...parts, signal: freshness.signal });
  }

  function take(got: LineAnswer): void {
    const { unavailable, ids } = got.parsed;
    if (got.stale) readLater();
    else failures = 0;
    const isUsable = !unavailable && ids.length > 0;
    state = isUsable ? 'ok' : 'nospread';
    reason = isUsable ? '' : 'the forecast has gaps';
    if (unavailable) console.info(unavailable);
    answer = isUsable ? got : null;
  }

  async function ask(readAnswer: () => Promise<LineAnswer>): Promise<void> {
    const own = ++generation;
    // From now on: the device may sleep before the answer is there.
    readWhenOld();
    try {
      const got = await readAnswer();
      if (own !== generation) return;
      take(got);
    } catch (error) {
      if (own !== generation) return;
      state = 'error';
      reason = (error as ReadFailure).words ?? failWords(error);
      readLater();
    }
    parts.changed();
  }

  function read(): void {
    if (!parts.ask) return;
    cancelWait();
    if (state === 'idle') state = 'loading';
    void ask(parts.ask);
  }

  function retry(): void {
    failures = 0;
    read();
  }

  const stopListening = parts.whenOnline(() => {
    if (state === 'error' || answer?.stale) retry();
  });

  return {
    get state() {
      return state;
    },
    get reason() {
      return reason;
    },
    get answer() {
      return answer;
    },
    read,
    retry,
    stop() {
      generation++;
      freshness.abort();
      cancelWait();
      stopListening();
    },
  };
}
