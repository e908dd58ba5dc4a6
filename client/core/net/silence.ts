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

/** Aborts with a `TimeoutError`. */
export function watchSilence(longestMs: number, outer?: AbortSignal | null): Silence {
  const silent = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const end = () => clearTimeout(timer);
  function heard(): void {
    end();
    timer = setTimeout(
      () => silent.abort(new DOMException('nothing more came', 'TimeoutError')),
      longestMs,
    );
  }
  heard();
  const signal = outer ? AbortSignal.any([outer, silent.signal]) : silent.signal;
  return { signal, heard, end };
}
