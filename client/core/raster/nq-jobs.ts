// The decode worker's work: reads a file, inflates it, decodes it. Several run at once, taking turns
// while they wait for the network.
import { FILE_MARK, isCopy, marksOf } from '../net/copy-marks.ts';
import { gunzip, isGzip, join } from '../net/gunzip.ts';
import { type Link, LONGEST_SILENCE_MS, watchSilence } from '../net/silence.ts';
import { heightGrid } from './height-grid.ts';
import { type HeightSheet, layHeights } from './height-sheet.ts';
import type { FromNqWorker, NqJob, SheetJob, ToNqWorker } from './nq-protocol.ts';
import {
  decodeNq1,
  LARGEST_BYTES,
  type NqDecodeResult,
  type NqOut,
  readSize,
  SIZE_BYTES,
} from './nq1.ts';
import { resampled } from './resample.ts';

const PROGRESS_MS = 80;
/** Files of a sheet that are read at once. */
const SHEET_FILES = 12;

const sourceOf = ({ headers }: Response) => (isCopy(headers) ? { isCopy: true } : {});

export function createNqJobs(
  post: (message: FromNqWorker, transfer?: Transferable[]) => void,
  request: typeof fetch = fetch,
): (message: ToNqWorker) => Promise<void> {
  const running = new Map<number, AbortController>();
  const link: Link = { heardMs: Number.NEGATIVE_INFINITY };

  async function run(job: NqJob | SheetJob): Promise<void> {
    const { id } = job;
    const abort = new AbortController();
    running.set(id, abort);
    const silence = watchSilence(LONGEST_SILENCE_MS, null, undefined, link);
    silence.signal.addEventListener('abort', () =>
      abort.abort(new Error('terrain request timed out')),
    );
    try {
      const result = await ('sheet' in job
        ? readSheet(job, abort.signal, silence.heard)
        : read(job, abort.signal, silence.heard));
      post(
        { id, result },
        arraysOf(result).map(({ buffer }) => buffer),
      );
    } catch (error) {
      // Browsers differ in whether an aborted request fails with the signal's reason.
      const reason: unknown = abort.signal.aborted ? abort.signal.reason : error;
      const { name, message } = reason instanceof Error ? reason : new Error(String(reason));
      abort.abort(); // ends the download of a file that was refused half way
      post({ id, error: message, aborted: name === 'AbortError' });
    } finally {
      silence.end();
      running.delete(id);
    }
  }

  async function read(
    { id, url, out, isAnew, bytes, ...form }: NqJob,
    signal: AbortSignal,
    heard: () => void,
  ): Promise<NqDecodeResult> {
    const pieces: Uint8Array[] = [];
    let got = 0;
    let total = bytes;
    let told = 0;
    let toldMs = 0; // the worker's start, so that a first piece is always told
    const answer = await open(url, signal, isAnew);
    const source = sourceOf(answer);
    for await (const piece of piecesOf(answer)) {
      if (!source.isCopy) heard();
      pieces.push(piece);
      const isSizeNew = got < SIZE_BYTES && got + piece.length >= SIZE_BYTES;
      got += piece.length;
      if (!bytes && isSizeNew) total = readSize(join(pieces, got))?.needed ?? 0;
      if (performance.now() - toldMs <= PROGRESS_MS) continue;
      toldMs = performance.now();
      told = got;
      post({ id, progress: got, total, ...source });
    }
    if (told < got) post({ id, progress: got, total: got, ...source });
    const result = await decodeFile(join(pieces, got), out, form);
    if (!marksOf(answer.headers).fromSWCache) return result;
    return { ...result, standsIn: true, file: answer.headers.get(FILE_MARK) ?? undefined };
  }

  async function readSheet(
    { id, sheet, isAnew, bytes }: SheetJob,
    signal: AbortSignal,
    heard: () => void,
  ): Promise<HeightSheet> {
    const pairs = new Uint16Array(2 * sheet.w * sheet.h);
    const failed = new Map<string, string>();
    let got = 0;
    let toldMs = 0;

    async function lay(file: SheetJob['sheet']['files'][number]): Promise<void> {
      const pieces: Uint8Array[] = [];
      let length = 0;
      const answer = await open(file.url, signal, isAnew);
      const source = sourceOf(answer);
      for await (const piece of piecesOf(answer)) {
        if (!source.isCopy) heard();
        pieces.push(piece);
        length += piece.length;
        got += piece.length;
        if (performance.now() - toldMs <= PROGRESS_MS) continue;
        toldMs = performance.now();
        post({ id, progress: got, total: bytes, ...source });
      }
      layHeights(pairs, sheet, file, await decodeFile(join(pieces, length), 'codes'));
    }

    const waiting = sheet.files.values();
    async function layOn(): Promise<void> {
      for (const file of waiting) {
        await lay(file).catch(({ message }: Error) => failed.set(file.url, message));
        signal.throwIfAborted();
      }
    }
    await Promise.all(Array.from({ length: SHEET_FILES }, layOn));
    return { pairs, failed };
  }

  async function open(url: string, signal: AbortSignal, isAnew?: boolean): Promise<Response> {
    // Dozens may be asked for at once, and the code that answers a tap must not wait behind them.
    const cache = isAnew ? 'reload' : 'default';
    const response = await request(url, { signal, cache, priority: 'low' });
    if (!response.ok) throw new Error(`${response.status} ${url}`);
    return response;
  }

  async function* piecesOf({ body }: Response): AsyncGenerator<Uint8Array> {
    const reader = body?.getReader();
    let got = 0;
    while (reader) {
      const { done, value } = await reader.read();
      if (done) return;
      got += value.length;
      if (got > LARGEST_BYTES) throw new Error(`file of more than ${LARGEST_BYTES} bytes`);
      yield value;
    }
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

function arraysOf(result: NqDecodeResult | HeightSheet) {
  if ('failed' in result) return [result.pairs];
  const { metres, water, pairs } = result.grid ?? {};
  return [...result.frames, metres, water, pairs].filter((each) => each !== undefined);
}

export async function decodeFile(
  file: Uint8Array<ArrayBuffer>,
  out: NqOut,
  { grid: withGrid, side }: Pick<NqJob, 'grid' | 'side'> = {},
): Promise<NqDecodeResult> {
  const data = isGzip(file) ? await gunzip(file, LARGEST_BYTES) : file;
  const startMs = performance.now();
  const filed = decodeNq1(data, out);
  const result = side ? resampled(filed, side) : filed;
  const grid = withGrid && result.frames.length === 2 ? heightGrid(result) : undefined;
  return { ...result, ...(grid && { grid }), decodeMs: performance.now() - startMs };
}
