/*
 * Tests the pool without real workers: the spawned ones merely note what they are told, and a test
 * plays their part by answering or crashing. Calls go through a real Scheduler and a real Net on a
 * fake clock. Job ids count up from 1, which is why answers can name them outright. Reads of
 * single files start within the call, so their messages can be checked before anything is awaited.
 */
import { getEventListeners } from 'node:events';
import { expect, test } from 'vitest';
import { fakeRuntime } from '../fake-runtime.ts';
import { Net } from '../net/net.ts';
import { Scheduler } from '../net/scheduler.ts';
import type { StackedHeights } from './height-stack.ts';
import { type DecodeWorker, NQPool, workerCount } from './nq-pool.ts';
import type { FromNqWorker, NqAnswer, NqJob, ToNqWorker } from './nq-protocol.ts';
import type { NqDecodeResult } from './nq1.ts';

/** A pool over workers that answer when the test says so. */
function setUp() {
  const clock = fakeRuntime();
  const sched = new Scheduler({
    lanes: { heights: 4, stacks: 1 },
    now: clock.ticksMs,
    after: clock.after,
  });
  const net = new Net(clock.ticksMs);
  const workers: (DecodeWorker & { said: ToNqWorker[] })[] = [];
  const pool = new NQPool({
    sched,
    net,
    cores: 2,
    ticksMs: clock.ticksMs,
    base: () => 'https://map.example/',
    spawn() {
      const said: ToNqWorker[] = [];
      const worker = {
        said,
        postMessage: (message: ToNqWorker) => void said.push(message),
        terminate() {},
        onmessage: null,
        onerror: null,
        onmessageerror: null,
      };
      workers.push(worker);
      return worker;
    },
  });
  const jobs = () =>
    workers.flatMap(({ said }) => said.filter((message): message is NqJob => 'url' in message));
  // Comes from the first worker whichever was asked, as the pool finds a read by its id alone.
  const answer = (...data: NqAnswer[]) =>
    workers[0].onmessage?.({ data } as unknown as MessageEvent<FromNqWorker>);
  const crash = (worker: DecodeWorker) => worker.onerror?.({ message: 'boom' } as ErrorEvent);
  return { clock, sched, net, pool, workers, jobs, answer, crash };
}

const RESULT = { w: 1, h: 1, frames: [] } as unknown as NqDecodeResult;

test('two workers at least, three at most', () => {
  // The count is the cores less one, held between 2 and 3: 2 cores give 1, raised to 2, and 16
  // give 15, cut to 3. Unknown cores count as 2.
  expect([2, 4, 16, undefined].map(workerCount)).toEqual([2, 3, 3, 2]);
});

test('a read lives as long as any of its callers wants it', async () => {
  const { clock, sched, pool, workers, jobs, answer } = setUp();
  let firstWants = true;
  let secondWants = true;
  const first = pool.load('a.nq.gz', { alive: () => firstWants });
  const second = pool.load('a.nq.gz', { alive: () => secondWants });
  // Reading ahead finds the running read, but as this caller does not want it for itself, it must
  // not keep the read alive later on.
  expect(pool.join('a.nq.gz', { alive: () => false, tag: { prefetch: true } })).toBe(true);
  expect([jobs().length, pool.join('b.nq.gz')]).toEqual([1, false]);
  firstWants = false;
  sched.resort();
  expect(workers[0].said).toHaveLength(1);
  secondWants = false;
  sched.resort();
  await expect(first).rejects.toMatchObject({ stale: true, reason: 'aborted' });
  await expect(second).rejects.toMatchObject({ stale: true });
  expect(workers[0].said.at(-1)).toEqual({ cancel: 1 });
  // The callers are let go at once, but the lane's place stays taken until the worker itself says
  // that the read has ended.
  expect(sched.stats().byLane.heights.inflight).toBe(1);
  answer({ id: 1, error: 'aborted', aborted: true });
  await clock.advance(0);
  expect(sched.stats().byLane.heights.inflight).toBe(0);
});

test('the workers know that the link lives, whoever reads what comes', async () => {
  const { clock, net, pool, workers } = setUp();
  void pool.load('a.nq.gz');
  const told = () => workers.map(({ said }) => said.filter((each) => 'isLinkAlive' in each).length);
  net.begin('tours', 0, '');
  await clock.advance(10_000);
  net.progress('tours', 0, 5_000_000);
  expect(told()).toEqual([0, 0]);
  // Two reports at one moment make one message to each worker, since the next is due only 5
  // seconds after the first. The idle worker hears it too.
  for (const got of [1000, 2000]) net.progress('tours', got, 5_000_000);
  expect(told()).toEqual([1, 1]);
});

test('a file asked for again as its read ends is read for its new caller only', async () => {
  const { clock, sched, pool, answer } = setUp();
  let isWanted = true;
  let again: Promise<unknown> | undefined;
  sched.onForegroundChange = (isBusy) => {
    if (!isBusy) again ??= pool.load('a.nq.gz', { alive: () => isWanted });
  };
  const first = pool.load('a.nq.gz');
  answer({ id: 1, result: RESULT });
  await first;
  await clock.advance(0);
  sched.resort();
  // The new caller alone holds this job: were the first one still counted, having no alive of its
  // own, the job would outlast the change below.
  expect(sched.jobs.size).toBe(1);
  isWanted = false;
  sched.resort();
  expect(sched.jobs.size).toBe(0);
  await expect(again).rejects.toMatchObject({ stale: true });
});

test('a caller with a signal of its own reads alone, and leaves nothing on it', async () => {
  const { pool, workers, jobs, answer } = setUp();
  const life = new AbortController();
  const [first, second] = [1, 2].map(() => pool.load('a.nq.gz', { signal: life.signal }));
  // A signal bypasses the scheduler, so even one address is read twice, once by each worker.
  expect(jobs()).toHaveLength(2);
  answer({ id: 1, result: RESULT });
  expect(await first).toBe(RESULT);
  // The first read took its listener off when it ended. Left on, it would keep the result for as
  // long as the signal lives, and post a cancellation for a read long over.
  expect(getEventListeners(life.signal, 'abort')).toHaveLength(1);
  life.abort();
  expect(workers.map(({ said }) => said.at(-1))).toMatchObject([{ id: 1 }, { cancel: 2 }]);
  answer({ id: 2, error: 'aborted', aborted: true });
  await expect(second).rejects.toMatchObject({ aborted: true });
});

test('what a caller may let go of is given to nobody else', async () => {
  const { pool, jobs, answer } = setUp();
  const callers = [{ isOwn: true }, { isOwn: true }, {}];
  const reads = callers.map((own) => pool.load('a.nq.gz', { out: 'codes', ...own }));
  // Ids are taken from the jobs, since the keys of own reads draw on the same counter and leave
  // gaps. Each answer is a new object, so the set below counts reads and not equal contents.
  for (const { id } of jobs()) answer({ id, result: { ...RESULT } });
  expect(new Set(await Promise.all(reads)).size).toBe(3);
});

test('a file that is not there is not asked for again for a minute', async () => {
  const { clock, pool, jobs, answer } = setUp();
  const missing = pool.load('a.nq.gz');
  answer({ id: 1, error: '404 https://map.example/a.nq.gz', aborted: false });
  await expect(missing).rejects.toMatchObject({ status: 404 });
  await expect(pool.load('a.nq.gz', { out: 'codes' })).rejects.toMatchObject({ status: 404 });
  expect(jobs()).toHaveLength(1);
  await clock.advance(61_000);
  const again = pool.load('a.nq.gz');
  answer({ id: 2, result: RESULT });
  expect(await again).toBe(RESULT);
});

test('a file that arrived broken is read past the copy that the browser may have kept', async () => {
  const { pool, jobs, answer } = setUp();
  const cutOff = pool.load('a.nq.gz');
  answer({ id: 1, error: 'the stream ended early', aborted: false });
  // No status and no abort means that the file came broken, which marks its address to be read
  // past the cache until a read succeeds.
  await expect(cutOff).rejects.toMatchObject({ status: 0 });
  const again = pool.load('a.nq.gz');
  answer({ id: 2, result: RESULT });
  expect(await again).toBe(RESULT);
  void pool.load('a.nq.gz');
  expect(jobs().map(({ isAnew }) => isAnew)).toEqual([undefined, true, undefined]);
});

test('files that are read together are kept or asked for anew one by one', async () => {
  const { pool, workers, answer } = setUp();
  const plan = { w: 3, h: 2, files: ['a', 'b'].map((url, column) => ({ url, column, row: 0 })) };
  const [a, b] = ['https://map.example/a', 'https://map.example/b'];
  const reading = pool.loadSheet(plan, { bytes: 7 });
  expect(workers[0].said).toMatchObject([{ sheet: { files: [{ url: a }, { url: b }] }, bytes: 7 }]);
  answer({ id: 1, result: { pairs: new Uint16Array(12), failed: new Map([[b, 'cut off']]) } });
  // The caller looks for its own address.
  expect([...(await reading).failed]).toEqual([['b', 'cut off']]);
  expect([...pool.landed]).toEqual([a]);
  // The failure was noted under the full address, so the next sheet with b asks for it anew, while
  // a counts as landed.
  void pool.loadSheet({ ...plan, files: plan.files.slice(1) }, {});
  expect(workers.flatMap(({ said }) => said).at(-1)).toMatchObject({ anew: [b] });
});

test('heights that are asked for in one moment are read together, each told to whom it concerns', async () => {
  const { pool, workers, answer } = setUp();
  const urls = ['a', 'b', 'a', 'c'];
  const reads = urls.map((url) => pool.loadHeights(url, {}));
  const ends = Promise.allSettled(reads);
  // The list is sent in a microtask, so that the calls of this moment are all in it; a, asked for
  // twice, stands in it once.
  await Promise.resolve();
  const [a, b, c] = ['a', 'b', 'c'].map((url) => `https://map.example/${url}`) as [
    string,
    string,
    string,
  ];
  expect(workers.flatMap(({ said }) => said)).toMatchObject([{ stack: [a, b, c] }]);
  const found = { metres: Float32Array.of(1) } as StackedHeights;
  const failed = new Map([
    [b, `404 ${b}`],
    [c, 'cut off'],
  ]);
  answer({ id: 1, result: { heights: new Map([[a, found]]), failed } });
  expect(await ends).toMatchObject([
    { value: found },
    { reason: { status: 404 } },
    { value: found },
    { reason: { status: 0 } },
  ]);
  expect([pool.isMissing('b'), pool.isMissing('c')]).toEqual([true, false]);
  await expect(pool.loadHeights('b', {})).rejects.toMatchObject({ status: 404 });
  expect(workers.flatMap(({ said }) => said)).toHaveLength(1);
});

test('a dead worker takes its own reads along, and is replaced a few times', async () => {
  const { clock, net, pool, workers, jobs, crash } = setUp();
  const reads = ['a', 'b', 'c'].map((name) => pool.load(name));
  const ends = Promise.allSettled(reads);
  // Here a and c sit with worker 0 and b with worker 1, as a tie in load goes to the earlier seat.
  // So two reads die and b stays.
  crash(workers[0]);
  expect(net.files.size).toBe(1);
  // Workers 1 to 3 use up the other three of four replacements; worker 4 gets none, which leaves
  // worker 5 alone.
  for (let i = 1; i < 5; i++) crash(workers[i]);
  const reasons = (await ends).map((end) => end.status === 'rejected' && end.reason.message);
  expect(reasons).toEqual(Array(3).fill('decode worker: boom'));
  expect(pool.stats()).toMatchObject({ workers: 1, dead: { workers: 5, jobs: 3, reboots: 4 } });
  crash(workers[5]);
  await expect(pool.load('d')).rejects.toThrow('none left');
  // Exactly the rest that an empty pool takes, after which the next load spawns both seats afresh.
  await clock.advance(10_000);
  void pool.load('d').catch(() => {});
  expect([pool.stats().workers, jobs().at(-1)?.url]).toEqual([2, 'https://map.example/d']);
  for (let i = 6; i < 8; i++) crash(workers[i]);
  // Without this the load of e would be refused for 10 seconds, as the two crashes have just
  // emptied the pool again.
  pool.wake();
  void pool.load('e');
  expect([pool.stats().workers, jobs().at(-1)?.url]).toEqual([2, 'https://map.example/e']);
});
