// Reads that end in time, and files that several tiles need at once.
import { browserRuntime } from '../../core/runtime.ts';

const timeOut = () => new DOMException('imagery request timed out', 'TimeoutError');

/** Fails with the caller's reason when the caller aborts, with a "TimeoutError" after the deadline. */
export async function withDeadline<Value>(
  signal: AbortSignal | undefined,
  deadlineMs: number,
  task: (signal: AbortSignal) => Promise<Value>,
): Promise<Value> {
  const controller = new AbortController();
  const abort = () => controller.abort(signal?.reason);
  signal?.addEventListener('abort', abort);
  if (signal?.aborted) abort();
  const cancel = browserRuntime.after(deadlineMs, () => controller.abort(timeOut()));
  try {
    controller.signal.throwIfAborted();
    return await task(controller.signal);
  } finally {
    cancel();
    signal?.removeEventListener('abort', abort);
  }
}

interface SharedRead<Value> {
  readonly controller: AbortController;
  readonly result: Promise<Value>;
  readers: number;
}

/** One transfer for everybody who asks for an address meanwhile. It ends when the last of them leaves. */
export class SharedReads<Value> {
  readonly #reads = new Map<string, SharedRead<Value>>();
  readonly #read: (url: string, signal: AbortSignal) => Promise<Value>;

  constructor(read: (url: string, signal: AbortSignal) => Promise<Value>) {
    this.#read = read;
  }

  /** The deadline is that of whoever came first. */
  async get(url: string, signal: AbortSignal | undefined, deadlineMs: number): Promise<Value> {
    signal?.throwIfAborted();
    const read = this.#reads.get(url) ?? this.#start(url, deadlineMs);
    read.readers++;
    let leave = () => {};
    const left = new Promise<never>((_, reject) => {
      leave = () => reject(signal?.reason);
    });
    signal?.addEventListener('abort', leave);
    try {
      return await Promise.race([read.result, left]);
    } finally {
      signal?.removeEventListener('abort', leave);
      if (--read.readers === 0 && this.#end(url, read)) read.controller.abort();
    }
  }

  #start(url: string, deadlineMs: number): SharedRead<Value> {
    const controller = new AbortController();
    const result = withDeadline(controller.signal, deadlineMs, (signal) => this.#read(url, signal));
    const read = { controller, result, readers: 0 };
    this.#reads.set(url, read);
    const end = () => this.#end(url, read);
    result.then(end, end);
    return read;
  }

  #end(url: string, read: SharedRead<Value>): boolean {
    return this.#reads.get(url) === read && this.#reads.delete(url);
  }
}
