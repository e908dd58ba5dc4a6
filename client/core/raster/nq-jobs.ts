// The decode worker's work: reads a file, inflates it, decodes it. Several run at once, taking turns
// while they wait for the network.
import { gunzip, isGzip, join } from '../net/gunzip.ts';
import { type Link, watchSilence } from '../net/silence.ts';
import { heightGrid } from './height-grid.ts';
import type { FromNqWorker, NqJob, ToNqWorker } from './nq-protocol.ts';
import {
  decodeNq1,
  LARGEST_BYTES,
  type NqDecodeResult,
  type NqOut,
  readSize,
  SIZE_BYTES,
} from './nq1.ts';

const PROGRESS_MS = 80;

export function createNqJobs(
  post: (message: FromNqWorker, transfer?: Transferable[]) => void,
  request: typeof fetch = fetch,
): (message: ToNqWorker) => Promise<void> {
  const running = new Map<number, AbortController>();
  const link: Link = { heardMs: Number.NEGATIVE_INFINITY };

  async function run(job: NqJob): Promise<void> {
    const { id, timeoutMs } = job;
    const abort = new AbortController();
    running.set(id, abort);
    const silence = timeoutMs > 0 ? watchSilence(timeoutMs, null, undefined, link) : undefined;
    silence?.signal.addEventListener('abort', () =>
      abort.abort(new Error('terrain request timed out')),
    );
    try {
      const result = await read(job, abort.signal, silence?.heard);
      const { metres, water, pairs } = result.grid ?? {};
      const arrays = [...result.frames, metres, water, pairs].filter((each) => each !== undefined);
      post(
        { id, result },
        arrays.map(({ buffer }) => buffer),
      );
    } catch (error) {
      // Browsers differ in whether an aborted request fails with the signal's reason.
      const reason: unknown = abort.signal.aborted ? abort.signal.reason : error;
      const { name, message } = reason instanceof Error ? reason : new Error(String(reason));
      abort.abort(); // ends the download of a file that was refused half way
      post({ id, error: message, aborted: name === 'AbortError' });
    } finally {
      silence?.end();
      running.delete(id);
    }
  }

  async function read(
    { id, url, out, grid, isAnew, bytes }: NqJob,
    signal: AbortSignal,
    heard = () => {},
  ): Promise<NqDecodeResult> {
    // Dozens may be asked for at once, and the code that answers a tap must not wait behind them.
    const cache = isAnew ? 'reload' : 'default';
    const response = await request(url, { signal, cache, priority: 'low' });
    if (!response.ok) throw new Error(`${response.status} ${url}`);
    const pieces: Uint8Array[] = [];
    let got = 0;
    let total = bytes;
    let toldMs = 0; // the worker's start, so that a first piece is always told
    for await (const piece of piecesOf(response)) {
      heard();
      pieces.push(piece);
      const isSizeNew = got < SIZE_BYTES && got + piece.length >= SIZE_BYTES;
      got += piece.length;
      if (got > LARGEST_BYTES) throw new Error(`file of more than ${LARGEST_BYTES} bytes`);
      if (!bytes && isSizeNew) total = readSize(join(pieces, got))?.needed ?? 0;
      if (performance.now() - toldMs <= PROGRESS_MS) continue;
      toldMs = performance.now();
      post({ id, progress: got, total });
    }
    post({ id, progress: got, total: got, done: true });
    return decodeFile(join(pieces, got), out, grid);
  }

  return async (message) => {
    if ('cancel' in message) {
      running.get(message.cancel)?.abort();
      return;
    }
    if ('isLinkAlive' in message) {
      link.heardMs = performance.now();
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

export async function decodeFile(
  file: Uint8Array<ArrayBuffer>,
  out: NqOut,
  withGrid = false,
): Promise<NqDecodeResult> {
  const data = isGzip(file) ? await gunzip(file, LARGEST_BYTES) : file;
  const startMs = performance.now();
  const result = decodeNq1(data, out);
  const grid = withGrid && result.frames.length === 2 ? heightGrid(result) : undefined;
  return { ...result, ...(grid && { grid }), decodeMs: performance.now() - startMs };
}
