// Ends a read whose server has fallen silent. A large file may take as long as it needs on a slow link, as long as some
// of it keeps coming.

/** Many reads share one link. As long as it brings anything, a silent one may only be waiting for its turn. */
export interface Link {
  /** When something last came, in the time of `ticksMs`. */
  heardMs: number;
}

/** Of any read of a published file: a dying link may keep a request open for a quarter of an hour without a word. */
export const LONGEST_SILENCE_MS = 30_000;
/** A read that the link passes over is given up after so many silences. */
const MOST_TURNS = 10;

export interface Silence {
  /** Also ends with the signal that was handed in. */
  readonly signal: AbortSignal;
  /** Something has come. */
  heard(): void;
  /** The read is over, well or not. */
  end(): void;
}

/** As a `Clock` has it, also where there is no page. */
interface Timers {
  ticksMs(): number;
  after(waitMs: number, run: () => void): () => void;
}

const timers: Timers = {
  ticksMs: () => performance.now(),
  after(waitMs, run) {
    const timer = setTimeout(run, waitMs);
    return () => clearTimeout(timer);
  },
};

/** Aborts with a `TimeoutError`. */
export function watchSilence(
  longestMs: number,
  outer?: AbortSignal | null,
  { ticksMs, after }: Timers = timers,
  link: Link = { heardMs: Number.NEGATIVE_INFINITY },
): Silence {
  const own = new AbortController();
  let stopTimer = () => {};
  let silentSinceMs = ticksMs();
  const follow = () => own.abort(outer?.reason);
  function look(): void {
    const endMs = Math.min(link.heardMs + longestMs, silentSinceMs + MOST_TURNS * longestMs);
    const leftMs = endMs - ticksMs();
    if (leftMs > 0) stopTimer = after(leftMs, look);
    else own.abort(new DOMException('nothing more came', 'TimeoutError'));
  }
  function heard(): void {
    silentSinceMs = link.heardMs = ticksMs();
    stopTimer();
    stopTimer = after(longestMs, look);
  }
  stopTimer = after(longestMs, look);
  if (outer?.aborted) follow();
  outer?.addEventListener('abort', follow);
  return {
    signal: own.signal,
    heard,
    end() {
      stopTimer();
      outer?.removeEventListener('abort', follow);
    },
  };
}
