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
  const own = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const follow = () => own.abort(outer?.reason);
  function heard(): void {
    clearTimeout(timer);
    timer = setTimeout(
      () => own.abort(new DOMException('nothing more came', 'TimeoutError')),
      longestMs,
    );
  }
  heard();
  if (outer?.aborted) follow();
  outer?.addEventListener('abort', follow);
  return {
    signal: own.signal,
    heard,
    end() {
      clearTimeout(timer);
      outer?.removeEventListener('abort', follow);
    },
  };
}
