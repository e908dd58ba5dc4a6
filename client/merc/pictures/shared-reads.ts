// Reads that end once nothing more comes, and files that several tiles need at once.
import { readPieces } from '../../core/net/fetches.ts';
import { watchSilence } from '../../core/net/silence.ts';

type Read<Value> = (signal: AbortSignal, heard: () => void) => Promise<Value>;

/** Fails with the caller's reason when the caller aborts, with a "TimeoutError" after so long a silence. */
export async function untilSilent<Value>(
  signal: AbortSignal | undefined,
  silenceMs: number,
  read: Read<Value>,
): Promise<Value> {
  const silence = watchSilence(silenceMs, signal);
  try {
    silence.signal.throwIfAborted();
    return await read(silence.signal, silence.heard);
  } finally {
    silence.end();
  }
}

export async function fileOf(answer: Response, heard: () => void): Promise<Blob> {
  const type = answer.headers.get('Content-Type') ?? '';
  return new Blob([await readPieces(answer, heard)], { type });
}

interface SharedRead<Value> {
  readonly controller: AbortController;
  readonly result: Promise<Value>;
  readers: number;
}

/** One transfer for everybody who asks for an address meanwhile. It ends when the last of them leaves. */
export class SharedReads<Value> {
  readonly #reads = new Map<string, SharedRead<Value>>();
  readonly #read: (url: string, ...how: Parameters<Read<Value>>) => Promise<Value>;

  constructor(read: (url: string, ...how: Parameters<Read<Value>>) => Promise<Value>) {
    this.#read = read;
  }

  /** The longest silence is that of whoever came first. */
  async get(url: string, signal: AbortSignal | undefined, silenceMs: number): Promise<Value> {
    signal?.throwIfAborted();
    const read = this.#reads.get(url) ?? this.#start(url, silenceMs);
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

  #start(url: string, silenceMs: number): SharedRead<Value> {
    const controller = new AbortController();
    const result = untilSilent(controller.signal, silenceMs, (...how) => this.#read(url, ...how));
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
