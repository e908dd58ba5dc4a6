/*
 * Runs a small job through the compute client and compares the joined answer with what runJob
 * gives in one go. The workers are plain objects that answer in a microtask, break, hold their
 * requests or stay silent, so no thread is started. The client's stats then tell which way the
 * slices went: through a worker or on the page.
 */
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import type { MemberSeries } from '../forcing/answer.ts';
import { FIELD_ORDER } from '../forcing/request.ts';
import type { PisteSample } from '../line/samples.ts';
import { createComputeClient, type SnowWorker } from './compute-client.ts';
import { type PisteTempJob, packCluster, runJob } from './job.ts';
import type { PisteWorkerReply, PisteWorkerRequest } from './protocol.ts';

const HOURS = 6;
const VALUES = { T: -5, rh: 60, u10: 3, precip: 0, snow: 0, cloud: 20, ghi: 0, dhi: 0 };
const ids = ['ctl', 'm01', 'm02', 'm03', 'm04'];
/**
 * The members differ in temperature alone, from -5 down to -9, which sets the low and the high end
 * of the range apart.
 */
const members = ids.map((id, j) => {
  const series = FIELD_ORDER.map((field) => [
    field,
    new Float32Array(HOURS).fill(VALUES[field] - (field === 'T' ? j : 0)),
  ]);
  return { id, ...(Object.fromEntries(series) as MemberSeries) };
});
const place: PisteSample = {
  lat: 47,
  lon: 11,
  ele: 2000,
  slope: 0.3,
  aspect: 0,
  svf: 1,
  horizon: new Float32Array(24),
  x: 0,
  s: 0,
  seg: 0,
  breakBefore: false,
  cluster: 0,
};
/**
 * The second place is skipped and the third uses the other cluster. A request for one place
 * therefore carries an empty buffer for the cluster that it does not use, and the answer must come
 * out the same.
 */
const job: PisteTempJob = {
  t: Array.from({ length: HOURS }, (_, h) => Date.UTC(2027, 0, 20, h)),
  hours: HOURS,
  offset: 3600,
  m: ids.length,
  clusters: [2000, 2400].map((ele) => ({
    ele,
    buf: packCluster({ lat: 47, lon: 11, elevation: ele, ids, members }, ids),
  })),
  samples: [place, { ...place, skip: true }, { ...place, ele: 2600, cluster: 1 }],
  scenario: 'weather',
};
const expected = runJob(job, 0, 3);

/** Answers in a later turn, or breaks. */
function makeWorker(answer: (request: PisteWorkerRequest) => PisteWorkerReply | null): SnowWorker {
  const worker: SnowWorker = {
    onmessage: null,
    onerror: null,
    terminate: () => {},
    postMessage(request) {
      // The client notes a slice as given only after postMessage has returned. An answer from
      // within that call would come before the note, and the worker would seem busy for good.
      queueMicrotask(() => {
        const reply = answer(request);
        if (reply) worker.onmessage?.({ data: reply } as MessageEvent<PisteWorkerReply>);
        else worker.onerror?.({ message: 'gone' } as ErrorEvent);
      });
    },
  };
  return worker;
}
/**
 * Works from the request alone, so a slice cut wrongly would show in the joined answer.
 */
const computed = ({ id, job: given, i0, i1 }: PisteWorkerRequest) => ({
  id,
  res: runJob(given, i0, i1),
  ms: 1,
});
const yieldTick = async () => {};
/**
 * Waits that never end: in the tests that use this, silence does not count against a worker.
 */
const after = () => () => {};

test('a job gives each place its likely range, and a place without ground none', () => {
  expect(expected.n).toBe(5);
  const [valley, none, high] = [0, 1, 2].map((s) => expected.p50.subarray(s * HOURS));
  expect(high![0]).toBeLessThan(valley![0]!);
  expect(none![0]).toBeNaN();
  expect(expected.p10[0]).toBeLessThan(expected.p90[0]!);
});

// Four cores give three workers, and three places are cut into three slices. Without workers, or
// when none starts, the pool is empty at the cut and the page computes one slice. Workers that
// break do so after the cut, so the page computes three.
test.each<[string, Parameters<typeof createComputeClient>[0]['spawn'], object]>([
  ['several workers', () => makeWorker(computed), { viaWorker: 3, local: 0, workers: 3, why: '' }],
  ['none', null, { viaWorker: 0, local: 1, why: 'no Worker in this browser' }],
  ['workers that break', () => makeWorker(() => null), { local: 3, why: 'worker error: gone' }],
  [
    'workers that do not start',
    () => {
      throw new Error('blocked');
    },
    { local: 1, why: 'Worker: blocked' },
  ],
])('with %s the answer is the same', async (_, spawn, stats) => {
  const client = createComputeClient({ spawn, cores: 4, yieldTick, after });
  // toEqual takes NaN as equal to NaN, which the skipped place needs.
  expect(await client.run(job).promise).toEqual(expected);
  expect(client.stats).toMatchObject({ jobs: 1, ...stats });
});

test('a fault in the model ends the run, and a cancelled run never answers', async () => {
  const spawn = () => makeWorker(({ id }) => ({ id, error: 'bad sample' }));
  const client = createComputeClient({ spawn, cores: 4, yieldTick, after });
  await expect(client.run(job).promise).rejects.toThrow('bad sample');
  const other = createComputeClient({
    spawn: () => makeWorker(computed),
    cores: 4,
    yieldTick,
    after,
  });
  const run = other.run(job);
  // The client yields before it hands out the first slice, so the whole run is still in the queue
  // and is rejected at once.
  run.cancel();
  await expect(run.promise).rejects.toThrow('cancelled');
  const left = other.run(job);
  other.dispose();
  await expect(left.promise).rejects.toThrow('cancelled');
  // dispose empties the pool but leaves no reason in why, so this run starts new workers.
  expect(await other.run(job).promise).toEqual(expected);
});

test('the others take over what a slow worker has not begun, and cancelled work is not begun at all', async () => {
  const held: PisteWorkerRequest[] = [];
  const slow: SnowWorker = {
    ...makeWorker(computed),
    postMessage: (request) => held.push(request),
  };
  // pop takes from the end, so the slow worker is started first and, being first among equals,
  // gets the first slice. The other answers before the next slice is handed out, is then the
  // freest each time, and does the remaining nine.
  const workers = [makeWorker(computed), slow];
  const client = createComputeClient({ spawn: () => workers.pop()!, cores: 3, yieldTick, after });
  const long = { ...job, samples: Array.from({ length: 10 }, () => place) };
  const { promise } = client.run(long);
  client.run(long).cancel();
  await vi.waitFor(() => expect(client.stats.viaWorker).toBe(9));
  expect(held).toHaveLength(1);
  // The late answer is still taken, because its slice has been waiting all along.
  for (const request of held) slow.onmessage?.({ data: computed(request) } as MessageEvent);
  expect(await promise).toEqual(runJob(long, 0, 10));
  expect(client.stats.viaWorker).toBe(10);
});

test('the page computes what a worker has that no longer answers', async () => {
  const clock = fakeRuntime();
  // The silent worker comes first here too and keeps one of three slices; the other worker answers
  // two.
  const workers = [makeWorker(computed), { ...makeWorker(computed), postMessage() {} }];
  const { run, stats } = createComputeClient({
    spawn: () => workers.pop()!,
    cores: 3,
    yieldTick,
    after: clock.after,
  });
  const { promise } = run(job);
  // A device that has slept finds one wait over when it wakes up, however long it was.
  await clock.advance(5000);
  expect(stats.why).toBe('');
  // Four waits of 5 seconds in a row make the client give up its workers; 25 seconds are enough
  // for those that remain.
  await clock.advance(25_000);
  expect(await promise).toEqual(expected);
  expect(stats).toMatchObject({ viaWorker: 2, local: 1, why: 'worker error: no answer' });
});
