// The decode worker's work: reads a file, inflates it, decodes it. Several run at once, taking turns
// while they wait for the network.
import { gunzip, isGzip, join } from '../net/gunzip.ts';
import type { FromNqWorker, NqJob, ToNqWorker } from './nq-protocol.ts';
import { decodeNq1, HEADER_BYTES, type NqDecodeResult, readHeader } from './nq1.ts';

const PROGRESS_MS = 80;

export function createNqJobs(
  post: (message: FromNqWorker, transfer?: Transferable[]) => void,
  request: typeof fetch = fetch,
): (message: ToNqWorker) => Promise<void> {
  const running = new Map<number, AbortController>();

  async function run(job: NqJob): Promise<void> {
    const { id, timeoutMs } = job;
    const abort = new AbortController();
    running.set(id, abort);
    const timeOut = () => abort.abort(new Error('terrain request timed out'));
    const timer = timeoutMs > 0 ? setTimeout(timeOut, timeoutMs) : undefined;
    try {
      const result = await read(job, abort.signal);
      post(
        { id, result },
        result.frames.map(({ buffer }) => buffer),
      );
    } catch (error) {
      const { name, message } = error instanceof Error ? error : new Error(String(error));
      post({ id, error: message, aborted: name === 'AbortError' });
    } finally {
      clearTimeout(timer);
      running.delete(id);
    }
  }

  async function read(
    { id, url, out, bytes }: NqJob,
    signal: AbortSignal,
  ): Promise<NqDecodeResult> {
    const response = await request(url, { signal });
    if (!response.ok) throw new Error(`${response.status} ${url}`);
    const pieces: Uint8Array[] = [];
    let got = 0;
    let total = bytes;
    let toldMs = performance.now();
    for await (const piece of piecesOf(response)) {
      pieces.push(piece);
      got += piece.length;
      if (!total) total = plainSize(pieces, got);
      if (performance.now() - toldMs <= PROGRESS_MS) continue;
      toldMs = performance.now();
      post({ id, progress: got, total });
    }
    post({ id, progress: got, total: got, done: true });
    const file = join(pieces, got);
    const data = isGzip(file) ? await gunzip(file, neededBytes) : file;
    const startMs = performance.now();
    const result = decodeNq1(data, out);
    return { ...result, decodeMs: performance.now() - startMs };
  }

  return async (message) => {
    if ('cancel' in message) {
      running.get(message.cancel)?.abort();
      return;
    }
    await run(message);
  };
}

async function* piecesOf(response: Response): AsyncGenerator<Uint8Array> {
  const reader = response.body?.getReader();
  if (!reader) return;
  for (;;) {
    const { done, value } = await reader.read();
    if (done) return;
    yield value;
  }
}

/** Reads the whole size of a file that is not gzipped from its header; 0 while it can't be told. */
function plainSize(pieces: readonly Uint8Array[], got: number): number {
  if (got < HEADER_BYTES) return 0;
  const start = pieces[0].length >= HEADER_BYTES ? pieces[0] : join(pieces, got);
  if (isGzip(start)) return 0;
  try {
    return readHeader(start).needed;
  } catch {
    return 0; // the decoder will say what is wrong
  }
}

/** Throws on a header that the decoder would refuse, before more is inflated. */
const neededBytes = (start: Uint8Array) =>
  start.length < HEADER_BYTES ? Infinity : readHeader(start).needed;
