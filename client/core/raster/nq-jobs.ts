// The decode worker's work: reads a file, inflates it, decodes it. Several run at once, taking turns
// while they wait for the network.
import { FILE_MARK, isCopy, marksOf } from '../net/copy-marks.ts';
import { gunzip, isGzip, join } from '../net/gunzip.ts';
import { type Link, LONGEST_SILENCE_MS, watchSilence } from '../net/silence.ts';
import { heightGrid } from './height-grid.ts';
import { type HeightSheet, layHeights } from './height-sheet.ts';
import { type HeightStack, heightsOf, type StackedHeights } from './height-stack.ts';
import type {
  FromNqWorker,
  NqAnswer,
  NqJob,
  SheetJob,
  StackJob,
  ToNqWorker,
} from './nq-protocol.ts';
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
/** So long answers wait for others: each message costs the page's thread more than most of what it brings. */
const TOGETHER_MS = 10;
/** Of one job. */
const FILES_AT_ONCE = 12;

const sourceOf = ({ headers }: Response) => (isCopy(headers) ? { isCopy: true } : {});

/**
 * Gives the worker its message handler. Jobs share the lists of unsent answers and their timer,
 * and the handler's promise settles once its job has ended, which may be before the answer is
 * sent.
 */
export function createNqJobs(
  send: (answers: FromNqWorker, transfer: Transferable[]) => void,
  request: typeof fetch = fetch,
): (message: ToNqWorker) => Promise<void> {
  // By job id. A job leaves before its last answer is posted, as post takes an empty map to mean
  // that nothing more is worth waiting for.
  const running = new Map<number, AbortController>();
  const link: Link = { heardMs: Number.NEGATIVE_INFINITY };
  let answers: NqAnswer[] = [];
  let moved: Transferable[] = [];
  let sentMs = Number.NEGATIVE_INFINITY;
  let timer: ReturnType<typeof setTimeout> | undefined;

  // Sends at once when the last message is 10 ms old or no job is running, else gathers. An answer
  // 4 ms after a message waits the other 6, and those that come meanwhile join its timer instead
  // of pushing it back.
  function post(answer: NqAnswer, transfer: readonly Transferable[] = []): void {
    answers.push(answer);
    moved.push(...transfer);
    const restMs = running.size ? sentMs + TOGETHER_MS - performance.now() : 0;
    if (restMs <= 0) sendAll();
    else timer ??= setTimeout(sendAll, restMs);
  }

  function sendAll(): void {
    clearTimeout(timer);
    timer = undefined;
    sentMs = performance.now();
    const [sent, transfer] = [answers, moved];
    [answers, moved] = [[], []];
    try {
      send(sent, transfer);
    } catch (error) {
      // As where memory runs out. Nobody may wait for ever.
      const { message } = error as Error;
      // Progress is left out, since an error under its id would end a read that may still go on.
      const lost = ({ id }: NqAnswer): NqAnswer => ({ id, error: message, aborted: false });
      send(sent.filter((each) => !('progress' in each)).map(lost), []);
    }
  }

  function answerTo(
    job: NqJob | SheetJob | StackJob,
    signal: AbortSignal,
    heard: () => void,
  ): Promise<NqDecodeResult | HeightSheet | HeightStack> {
    if ('sheet' in job) return readSheet(job, signal, heard);
    return 'stack' in job ? readStack(job, signal, heard) : read(job, signal, heard);
  }

  // Ends a job with a result or an error. Cancellation and silence both abort the one controller,
  // and the reason tells them apart: a bare abort() gives an AbortError, silence an Error of its
  // own, which is told with aborted false.
  async function run(job: NqJob | SheetJob | StackJob): Promise<void> {
    const { id } = job;
    const abort = new AbortController();
    running.set(id, abort);
    const silence = watchSilence(LONGEST_SILENCE_MS, null, undefined, link);
    silence.signal.addEventListener('abort', () =>
      abort.abort(new Error('terrain request timed out')),
    );
    try {
      const result = await answerTo(job, abort.signal, silence.heard);
      running.delete(id);
      post(
        { id, result },
        arraysOf(result).map(({ buffer }) => buffer),
      );
    } catch (error) {
      // Browsers differ in whether an aborted request fails with the signal's reason.
      const reason: unknown = abort.signal.aborted ? abort.signal.reason : error;
      const { name, message } = reason instanceof Error ? reason : new Error(String(reason));
      abort.abort(); // ends the download of a file that was refused half way
      running.delete(id);
      post({ id, error: message, aborted: name === 'AbortError' });
    } finally {
      silence.end();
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
      // A kept copy proves nothing about the network, so it must not put off the time-out.
      if (!source.isCopy) heard();
      pieces.push(piece);
      // True for the one piece with which enough bytes for the size have come, so the pieces are
      // joined early just once. Where no size can be read from them, the total stays 0.
      const isSizeNew = got < SIZE_BYTES && got + piece.length >= SIZE_BYTES;
      got += piece.length;
      if (!bytes && isSizeNew) total = readSize(join(pieces, got))?.needed ?? 0;
      if (performance.now() - toldMs <= PROGRESS_MS) continue;
      toldMs = performance.now();
      told = got;
      post({ id, progress: got, total, ...source });
    }
    // Tells what came too soon after the last report, with the true length as the total, so that
    // progress ends full whatever was declared.
    if (told < got) post({ id, progress: got, total: got, ...source });
    const result = await decodeFile(join(pieces, got), out, form);
    if (!marksOf(answer.headers).fromSWCache) return result;
    return { ...result, standsIn: true, file: answer.headers.get(FILE_MARK) ?? undefined };
  }

  async function readSheet(
    { sheet, ...job }: SheetJob,
    signal: AbortSignal,
    heard: () => void,
  ): Promise<HeightSheet> {
    const pairs = new Uint16Array(2 * sheet.w * sheet.h);
    const failed = await readAll(sheet.files, job, signal, heard, (file, raster) =>
      layHeights(pairs, sheet, file, raster),
    );
    return { pairs, failed };
  }

  async function readStack(
    { stack, ...job }: StackJob,
    signal: AbortSignal,
    heard: () => void,
  ): Promise<HeightStack> {
    const heights = new Map<string, StackedHeights>();
    const files = stack.map((url) => ({ url }));
    const failed = await readAll(files, job, signal, heard, ({ url }, raster) =>
      heights.set(url, heightsOf(raster)),
    );
    return { heights, failed };
  }

  /** Answers why files could not be read, by their addresses. */
  async function readAll<File extends { readonly url: string }>(
    files: readonly File[],
    { id, anew = [], bytes }: Omit<StackJob, 'stack'>,
    signal: AbortSignal,
    heard: () => void,
    take: (file: File, raster: NqDecodeResult) => void,
  ): Promise<ReadonlyMap<string, string>> {
    const failed = new Map<string, string>();
    // Bytes of all the files together, to be measured against the one declared size.
    let got = 0;
    let toldMs = 0;

    async function readOne(file: File): Promise<void> {
      const pieces: Uint8Array[] = [];
      let length = 0;
      const answer = await open(file.url, signal, anew.includes(file.url));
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
      // A throw from take, as for heights that have no room in the sheet, counts as this file's
      // failure just as a broken download does.
      take(file, await decodeFile(join(pieces, length), 'codes'));
    }

    // One iterator for all the readers: each takes the next file when it is free, so no entry is
    // read twice. Of 30 files 12 start, and the 13th follows when the first of them ends.
    const waiting = files.values();
    async function readOn(): Promise<void> {
      for (const file of waiting) {
        await readOne(file).catch(({ message }: Error) => failed.set(file.url, message));
        // A file that never comes ends its own read and those that still wait, not those that have come.
        if (signal.aborted && signal.reason?.name === 'AbortError') throw signal.reason;
      }
    }
    await Promise.all(Array.from({ length: FILES_AT_ONCE }, readOn));
    return failed;
  }

  async function open(url: string, signal: AbortSignal, isAnew?: boolean): Promise<Response> {
    // Dozens may be asked for at once, and the code that answers a tap must not wait behind them.
    const cache = isAnew ? 'reload' : 'default';
    const response = await request(url, { signal, cache, priority: 'low' });
    // The pool reads the status from the three digits and the blank in front, so this form must
    // stay.
    if (!response.ok) throw new Error(`${response.status} ${url}`);
    return response;
  }

  // Without a body it yields nothing. The limit is checked before a piece is handed on, so a
  // caller never holds more than LARGEST_BYTES; it counts bytes as they arrive, and gunzip is
  // given the same limit for what they inflate to.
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

/**
 * The arrays whose buffers run moves to the page; one that is not listed here would be copied
 * instead. Absent parts of a grid are filtered out, since run takes a buffer from each entry.
 */
function arraysOf(result: NqDecodeResult | HeightSheet | HeightStack) {
  if ('pairs' in result) return [result.pairs];
  if ('heights' in result) return Array.from(result.heights.values(), ({ metres }) => metres);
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
  // Resampled first, so that the grid has as many samples as the frames that go with it. The grid
  // needs codes and water, hence exactly two frames.
  const result = side ? resampled(filed, side) : filed;
  const grid = withGrid && result.frames.length === 2 ? heightGrid(result) : undefined;
  return { ...result, ...(grid && { grid }), decodeMs: performance.now() - startMs };
}
