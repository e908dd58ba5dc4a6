/*
 * Drives the pool with fake workers and a fake clock, so that each test decides when an answer, a
 * crash or a time-out comes. The fakes are listed in the order of their creation and record what
 * they were asked; an answer goes in by a worker's index and counts only with the id of the job
 * that worker runs. Ids start from 1 in each new pool, so the tests can name them in advance.
 */
import { getEventListeners } from 'node:events';
import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import {
  type EncodeWorker,
  encoderCount,
  GpuEncodePool,
  type GpuEncodePoolOptions,
} from './gpu-encode-pool.ts';
import type { ImageryAnswer, PictureRequest } from './imagery-protocol.ts';

/** A pool over workers that answer when the test says so. */
function setUp(options: Partial<GpuEncodePoolOptions> = {}) {
  const clock = fakeRuntime();
  const workers: (EncodeWorker & { asked: PictureRequest[]; isEnded: boolean })[] = [];
  const pool = new GpuEncodePool({
    size: 2,
    after: clock.after,
    createWorker() {
      const worker = {
        asked: [] as PictureRequest[],
        isEnded: false,
        // The transfer list is ignored, so the picture stays here and shows whether the pool
        // closed it.
        postMessage: (request: PictureRequest) => void worker.asked.push(request),
        terminate: () => void (worker.isEnded = true),
        onmessage: null,
        onerror: null,
        onmessageerror: null,
      };
      workers.push(worker);
      return worker;
    },
    ...options,
  });
  const answer = (worker: number, data: object) =>
    workers[worker].onmessage?.({ data } as MessageEvent<ImageryAnswer>);
  return { clock, pool, workers, answer };
}

function picture() {
  const bmp = { width: 4, height: 4, isClosed: false, close: () => void (bmp.isClosed = true) };
  return bmp as unknown as ImageBitmap & { isClosed: boolean };
}

/**
 * Two mips of 8 bytes share one buffer that counts from 0 to 15, so a wrong offset shows in the
 * data.
 */
const encoded = (id: number) => ({
  id,
  ok: true,
  format: 'bc1',
  glFormat: 1,
  glFormatSRGB: 2,
  bytes: 16,
  buffer: Uint8Array.from({ length: 16 }, (_, at) => at).buffer,
  layout: [
    { width: 2, height: 1, byteOffset: 0, byteLength: 8 },
    { width: 1, height: 1, byteOffset: 8, byteLength: 8 },
  ],
});

test('two workers at least, four at most, one processor left free', () => {
  // 2 - 1 is raised to 2, 64 - 1 is cut to 4, and an unknown number counts as 4 cores, which gives
  // 3.
  expect([2, 4, 8, 64, undefined].map((cores) => encoderCount(cores))).toEqual([2, 3, 4, 4, 3]);
});

test('a full pool queues pictures, or closes those that cannot wait', async () => {
  const { pool, workers, answer } = setUp();
  // Jobs 1 and 2 occupy both workers, job 3 waits in the queue.
  const [first, , third] = [1, 2, 3].map(() => pool.encode(picture(), 'bc1'));
  expect([workers.length, pool.hasCapacity()]).toEqual([2, false]);
  const late = picture();
  expect(await pool.encode(late, 'bc1', undefined, { nowait: true })).toBeNull();
  expect(late.isClosed).toBe(true);

  answer(0, encoded(2)); // another worker's job
  expect(workers[0].asked.map(({ id }) => id)).toEqual([1]);
  answer(0, encoded(1));
  // The freed worker gets job 3 within the same call, before anyone awaits job 1.
  expect(workers[0].asked.map(({ id }) => id)).toEqual([1, 3]);
  expect(await first).toEqual({
    format: 'bc1',
    glFormat: 1,
    glFormatSRGB: 2,
    bytes: 16,
    mips: [
      { data: Uint8Array.of(0, 1, 2, 3, 4, 5, 6, 7), width: 2, height: 1 },
      { data: Uint8Array.of(8, 9, 10, 11, 12, 13, 14, 15), width: 1, height: 1 },
    ],
  });
  answer(0, { id: 3, raw: true });
  expect(await third).toBeNull();
});

test.each([
  [{ ok: false, error: 'gpuenc.wasm 404' }, 'gpuenc.wasm 404'],
  [{ ok: false, error: '' }, 'gpuenc worker failed'],
  [{ format: 'etc2-rgb' }, 'gpuenc worker returned an invalid picture'],
  [{ layout: [] }, 'gpuenc worker returned an invalid picture'],
  [{ bytes: 17 }, 'gpuenc worker returned an invalid picture'],
])('the answer %o fails the picture', async (change, message) => {
  const { pool, answer } = setUp();
  const job = pool.encode(picture(), 'bc1');
  // The change overrides a good answer with id 1, the first that a new pool gives.
  answer(0, { ...encoded(1), ...change });
  await expect(job).rejects.toThrow(message);
});

test('a worker that crashes, stays silent or garbles its answer is replaced', async () => {
  const { clock, pool, workers, answer } = setUp({ size: 1 });
  const jobs = [1, 2, 3, 4].map(() => pool.encode(picture(), 'bc1'));
  // Handlers are attached before the clock moves, or the rejections would count as unhandled.
  const failures = Promise.allSettled(jobs.slice(0, 3));
  await clock.advance(2499);
  expect(workers).toHaveLength(1);
  await clock.advance(1);
  // Each loss starts the next job on a new worker at once, so worker 1 already holds job 2 here,
  // worker 2 then job 3 and worker 3 job 4.
  workers[1].onerror?.({ message: '' } as ErrorEvent);
  workers[2].onmessageerror?.({} as MessageEvent);
  answer(3, encoded(4));
  expect((await failures).map((each) => 'reason' in each && each.reason.message)).toEqual([
    'gpuenc worker timed out',
    'gpuenc worker crashed',
    'gpuenc worker message could not be decoded',
  ]);
  expect((await jobs[3])?.bytes).toBe(16);
  expect(workers.map(({ isEnded }) => isEnded)).toEqual([true, true, true, false]);
  // No timer outlives its job.
  expect(clock.waiting()).toBe(0);
});

test('an aborted picture ends with null: at once in the queue, else with its answer', async () => {
  const { pool, workers, answer } = setUp({ size: 1 });
  const life = new AbortController();
  const running = pool.encode(picture(), 'bc1', life.signal);
  const waiting = picture();
  const queued = pool.encode(waiting, 'bc1', life.signal);
  life.abort();
  expect([await queued, waiting.isClosed]).toEqual([null, true]);
  // The abort leaves the running job with its worker; the error that comes later is turned into
  // null.
  answer(0, { id: 1, ok: false, error: 'too late' });
  expect(await running).toBeNull();
  expect(workers[0].asked).toHaveLength(1);
  // A signal may outlast many pictures, so neither job may leave its listener behind.
  expect(getEventListeners(life.signal, 'abort')).toHaveLength(0);
  expect(await pool.encode(picture(), 'bc1', life.signal)).toBeNull();
});

test('without workers every picture fails and is closed', async () => {
  const { pool } = setUp({
    createWorker() {
      throw new Error('blocked');
    },
  });
  const bmp = picture();
  await expect(pool.encode(bmp, 'bc1')).rejects.toThrow('blocked');
  // The failed job has left the queue, so there is room again.
  expect([bmp.isClosed, pool.hasCapacity()]).toEqual([true, true]);
});

test('a disposed pool ends all pictures with null', async () => {
  const { clock, pool, workers } = setUp({ size: 1 });
  // With one worker, the first job runs and the second waits: disposal has to end both kinds.
  const jobs = [1, 2].map(() => pool.encode(picture(), 'bc1'));
  pool.dispose();
  expect(await Promise.all([...jobs, pool.encode(picture(), 'bc1')])).toEqual([null, null, null]);
  expect([workers[0].isEnded, clock.waiting(), pool.hasCapacity()]).toEqual([true, 0, false]);
});
