/*
 * Runs the decode jobs without a worker: files are built by encodeNq1, the network is a function
 * handed to the jobs, and what they send is gathered in a plain list. A test passes a message to
 * the returned handler, awaits the job, and then compares the gathered answers, the last of which
 * carries the job's end. Where silence or the grouping of messages counts, fake timers take over
 * the clock, and onTestFinished gives the real one back even when an expectation fails.
 */
import { gzipSync } from 'node:zlib';
import { expect, onTestFinished, test, vi } from 'vitest';
import { encodeNq1 } from '../../../sample/formats/nq1.ts';
import { FILE_MARK } from '../net/copy-marks.ts';
import type { HeightStack } from './height-stack.ts';
import { createNqJobs } from './nq-jobs.ts';
import type { NqAnswer } from './nq-protocol.ts';

const FIELD = encodeNq1({
  w: 40,
  h: 30,
  frames: [Uint16Array.from({ length: 1200 }, (_, k) => k)],
  scale: 0.001,
  offset: 0,
});

/** What a worker says while it reads a file that arrives in these pieces. */
async function read(
  pieces: Uint8Array[],
  bytes = 0,
  headers: HeadersInit = {},
): Promise<NqAnswer[]> {
  const said: NqAnswer[] = [];
  const body = new ReadableStream({
    start(stream) {
      for (const piece of pieces) stream.enqueue(piece);
      stream.close();
    },
  });
  const receive = createNqJobs(
    (answers) => said.push(...answers),
    async () => new Response(body, { headers }),
  );
  await receive({ id: 1, url: '/field', out: 'half', bytes });
  return said;
}

test('progress is told with the first piece, and the size of a plain file by its header', async () => {
  // The first piece is told as it comes. The second follows within the 80 ms between two reports,
  // so its 2432 bytes are told after the loop, with what has come as the total.
  const [first, ...others] = await read([FIELD.slice(0, 12), FIELD.slice(12)]);
  expect(first).toEqual({ id: 1, progress: 12, total: 2432 });
  expect(others).toMatchObject([
    { progress: 2432, total: 2432 },
    { result: { w: 40, h: 30, bytes: 2432 } },
  ]);
  // A declared size wins: the header is not asked, though the file is really longer than 500
  // bytes.
  expect((await read([FIELD], 500))[0]).toMatchObject({ total: 500 });
});

test('a copy that stands in for the network is told as one, and of which file it is', async () => {
  const copy = await read([FIELD], 0, { 'X-From-SW-Cache': '1', [FILE_MARK]: '/older' });
  expect(copy.at(-1)).toMatchObject({ result: { standsIn: true, file: '/older' } });
  expect((await read([FIELD])).at(-1)).not.toHaveProperty('result.standsIn');
});

test('squares of heights come as one sheet, without those that fail', async () => {
  const file = (codes: number[], water: number[]) =>
    encodeNq1({
      w: 2,
      h: 2,
      frames: [codes, water].map((each) => Uint16Array.from(each)),
      scale: 1,
      offset: 0,
    });
  const files: Record<string, Uint8Array<ArrayBuffer>> = {
    west: file([1, 2, 3, 4], [0, 0, 0, 1]),
    // Knows nothing of the edge that both share.
    east: file([0, 5, 0, 6], [0, 0, 0, 0]),
  };
  const said: NqAnswer[] = [];
  const receive = createNqJobs(
    (answers) => said.push(...answers),
    async (url) => new Response(files[String(url)], { status: files[String(url)] ? 200 : 404 }),
  );
  const sheet = {
    w: 3,
    h: 2,
    files: ['west', 'east', 'missing'].map((url, column) => ({ url, column, row: 0 })),
  };
  await receive({ id: 1, sheet, bytes: 0 });
  // Both squares fill column 1. East has code 0 there, which must not wipe out west's 2 and 4 or
  // the water beside the 4, while its 5 and 6 go to column 2. The missing file leaves a reason and
  // no heights.
  expect(said.at(-1)).toEqual({
    id: 1,
    result: {
      pairs: Uint16Array.of(1, 0, 2, 0, 5, 0, 3, 0, 4, 1, 6, 0),
      failed: new Map([['missing', '404 missing']]),
    },
  });
});

test('heights of many files come at once, without those that fail or never answer', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const file = (codes: number[], offset: number) =>
    encodeNq1({
      w: 2,
      h: 1,
      frames: [codes, [0, 0]].map((each) => Uint16Array.from(each)),
      scale: 0.5,
      offset,
    });
  const files: Record<string, Uint8Array<ArrayBuffer>> = {
    low: file([1, 3], 100),
    high: file([0, 2], 2000),
  };
  const said: NqAnswer[] = [];
  const request: typeof fetch = (url, init) =>
    new Promise((land, fail) => {
      const { signal } = init!;
      signal!.addEventListener('abort', () => fail(signal!.reason));
      if (url === 'missing') land(new Response('', { status: 404 }));
      else if (url !== 'silent') land(new Response(files[String(url)]));
    });
  const receive = createNqJobs((answers) => said.push(...answers), request);
  const job = receive({ id: 1, stack: ['low', 'missing', 'silent', 'high'], bytes: 0 });
  await vi.advanceTimersByTimeAsync(60_000);
  await job;
  const { heights, failed } = (said.at(-1) as { result: HeightStack }).result;
  // Low has (1 - 1) * 0.5 + 100 = 100 and (3 - 1) * 0.5 + 100 = 101; high has code 0, hence NaN,
  // and then 2000 + 0.5. The time-out that ends the silent file leaves these two as they are.
  expect(Array.from(heights, ([url, { offset, metres }]) => [url, offset, ...metres])).toEqual([
    ['low', 100, 100, 101],
    ['high', 2000, Number.NaN, 2000.5],
  ]);
  expect([...failed]).toEqual([
    ['missing', '404 missing'],
    ['silent', 'terrain request timed out'],
  ]);
});

test('answers that come close together are told together, the last one at once', async () => {
  // Nothing moves this clock, so a timer that is set never fires: answers that wait can only be
  // sent because the last job has ended.
  vi.useFakeTimers({ toFake: ['performance', 'setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const sent: string[][] = [];
  const receive = createNqJobs(
    (answers) => sent.push(answers.map((each) => Object.keys(each)[1]!)),
    async () => new Response(FIELD),
  );
  await Promise.all([1, 2, 3].map((id) => receive({ id, url: `/${id}`, out: 'half', bytes: 0 })));
  // The first answer finds nothing sent before it and goes alone. The others wait until the last
  // job's result takes them along in the second message.
  expect([sent.length, sent[0], sent.flat().filter((what) => what === 'result').length]).toEqual([
    2,
    ['progress'],
    3,
  ]);
});

test('heights come on a square of another size, with gaps beside samples without data', async () => {
  const codes = Uint16Array.of(10, 20, 30, 20, 30, 40, 30, 41, 0);
  const file = encodeNq1({ w: 3, h: 3, frames: [codes], scale: 0.1, offset: 0 });
  const said: NqAnswer[] = [];
  const receive = createNqJobs(
    (answers) => said.push(...answers),
    async () => new Response(file),
  );
  await receive({ id: 1, url: '/heights', out: 'codes', side: 5, bytes: 0 });
  // Samples in between are means: 15 between 10 and 20, and 36 for the 35.5 between 30 and 41. The
  // last code is 0, and the whole quarter that it bounds becomes 0, also the middle sample, which
  // was filed as 30.
  const rows = [
    [10, 15, 20, 25, 30],
    [15, 20, 25, 30, 35],
    [20, 25, 0, 0, 0],
    [25, 30, 0, 0, 0],
    [30, 36, 0, 0, 0],
  ];
  expect(said.at(-1)).toMatchObject({
    result: { w: 5, h: 5, filedW: 3, frames: [Uint16Array.from(rows.flat())] },
  });
});

test('a damaged file fails, also where it inflates to its full length', async () => {
  const file = new Uint8Array(gzipSync(FIELD));
  // Gzip ends with four bytes of checksum and four of length, so the sixth byte from the end
  // spoils the first and leaves the second right.
  file[file.length - 6] ^= 1; // in the checksum
  expect((await read([file])).at(-1)).toMatchObject({ id: 1, aborted: false });
});

test('a download without end is refused, and stopped', async () => {
  const said: NqAnswer[] = [];
  let signal: AbortSignal | null | undefined;
  // The limit is 32 of these pieces, so the 33rd is the one that is refused.
  const piece = new Uint8Array(2 ** 20);
  const receive = createNqJobs(
    (answers) => said.push(...answers),
    async (_url, init) => {
      signal = init?.signal;
      return new Response(new ReadableStream({ pull: (stream) => stream.enqueue(piece) }));
    },
  );
  await receive({ id: 1, url: '/field', out: 'half', bytes: 0 });
  expect(said.at(-1)).toEqual({
    id: 1,
    error: 'file of more than 33554432 bytes',
    aborted: false,
  });
  expect(signal?.aborted).toBe(true);
});

test.each([
  ['a silence', 30_000, { error: 'terrain request timed out', aborted: false }],
  ['a cancellation', 0, { aborted: true }],
])('%s ends a job once', async (_, silentMs, end) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const said: NqAnswer[] = [];
  // Some browsers reject with their own error, whatever the signal's reason is.
  const request: typeof fetch = (_url, init) =>
    new Promise((_land, fail) => {
      // So the job must take its reason from the signal, or a time-out would be told as a
      // cancellation.
      const abort = () => fail(new DOMException('stopped', 'AbortError'));
      init?.signal?.addEventListener('abort', abort);
    });
  const receive = createNqJobs((answers) => said.push(...answers), request);
  const job = receive({ id: 1, url: '/field', out: 'half', bytes: 0 });
  if (silentMs) vi.advanceTimersByTime(silentMs);
  else await receive({ cancel: 1 });
  await job;
  // The job has left the running ones by now, so a late cancellation finds nothing and adds no
  // second answer.
  await receive({ cancel: 1 });
  expect(said).toMatchObject([{ id: 1, ...end }]);
  expect(said).toHaveLength(1);
});
