// Ends a read whose server has fallen silent. A large file may take as long as it needs on a slow link, as long as some
// of it keeps coming.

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
  after(waitMs: number, run: () => void): () => void;
}

const timers: Timers = {
  after(waitMs, run) {
    const timer = setTimeout(run, waitMs);
    return () => clearTimeout(timer);
  },
};

/** Aborts with a `TimeoutError`. */
export function watchSilence(
  longestMs: number,
  outer?: AbortSignal | null,
  { after }: Timers = timers,
): Silence {
  const own = new AbortController();
  let stopTimer = () => {};
  const follow = () => own.abort(outer?.reason);
  function heard(): void {
    stopTimer();
    stopTimer = after(longestMs, () =>
      own.abort(new DOMException('nothing more came', 'TimeoutError')),
    );
  }
  heard();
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
