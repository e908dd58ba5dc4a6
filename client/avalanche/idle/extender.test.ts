/*
 * Drives the extender on a hand-wound clock and checks the order of jobs, pauses, the memory limit
 * and rests after a failure. The helper page swaps timers, idle slices and the page's state for
 * plain variables that a test changes between calls. A test fills the work list, kicks, lets time
 * pass and then looks at what was started. Time has to pass even by a few milliseconds before
 * anything starts, since a kick merely schedules a slice.
 */
import { expect, test } from 'vitest';
import type { IdleCandidate } from '../../merc/scene/avalanche/idle.ts';
import { AvyIdleExtender, type IdleExtenderOptions } from './extender.ts';

const MIB = 1024 * 1024;

/** A page whose time passes only when told to. */
function idlePage(options: IdleExtenderOptions = {}) {
  let nowMs = 0;
  let lastId = 0;
  const timers = new Map<number, { atMs: number; run: () => void }>();
  const work = { list: [] as IdleCandidate[], used: 0, isQueueBusy: false, isCameraBusy: false };
  const later = (run: () => void, ms: number) => {
    // Ids start at 1, because the extender takes a falsy handle to mean that no timer is set.
    timers.set(++lastId, { atMs: nowMs + ms, run });
    return lastId;
  };
  const extender = new AvyIdleExtender({
    now: () => nowMs,
    // The slice is due at once, with 40 ms left, so a test's waiting time never includes the idle
    // timeout.
    scheduleIdle: (step) => later(() => step({ timeRemaining: () => 40 }), 0),
    cancelIdle: (id) => timers.delete(id as number),
    setTimeoutFn: later,
    clearTimeoutFn: (id) => timers.delete(id as number),
    collectCandidates: () => work.list,
    usedBytes: () => work.used,
    isQueueBusy: () => work.isQueueBusy,
    isCameraBusy: () => work.isCameraBusy,
    ...options,
  });
  async function pass(ms: number): Promise<void> {
    const until = nowMs + ms;
    for (;;) {
      // Lets promises settle first: a finished job kicks the extender from its continuation, and
      // the timer set there must be seen below.
      await new Promise((resolve) => setImmediate(resolve));
      const due = [...timers].filter(([, { atMs }]) => atMs <= until);
      if (!due.length) break;
      // The earliest timer runs alone and the list is then read again, so timers set by it still
      // run within the same stretch.
      const [id, { atMs, run }] = due.sort((a, b) => a[1].atMs - b[1].atMs)[0];
      nowMs = Math.max(nowMs, atMs);
      timers.delete(id);
      run();
    }
    nowMs = until;
  }
  return { extender, work, pass };
}

/** Work that notes its start, and stays off the list once done. */
function piece(started: string[], list: IdleCandidate[], key: string, more = {}): IdleCandidate {
  const candidate: IdleCandidate = {
    key,
    ...more,
    run: () => {
      started.push(key);
      // Taking itself off the list while a slice runs is harmless, as the slice walks a sorted
      // copy.
      list.splice(list.indexOf(candidate), 1);
    },
  };
  return candidate;
}

test('works on what is seen first, then outward, one job at a time', async () => {
  const { extender, work, pass } = idlePage();
  const started: string[] = [];
  work.list = [];
  work.list.push(
    piece(started, work.list, 'beside', { dist: 100 }),
    piece(started, work.list, 'far in view', { dist: 800, inView: true }),
    piece(started, work.list, 'near in view', { dist: 200, inView: true }),
  );
  extender.kick();
  await pass(50);
  // Being in view outweighs distance: 200 and 800 in view come before 100 out of view.
  expect(started).toEqual(['near in view', 'far in view', 'beside']);
  expect(extender.stats()).toMatchObject({ completed: 3, inflight: 0, pendingBytes: 0 });
});

test('gets its work done, however long the device needs to list it', async () => {
  const started: string[] = [];
  const list: IdleCandidate[] = [];
  list.push(...['a', 'b', 'c'].map((key) => piece(started, list, key)));
  let spentMs = 0;
  let lists = 0;
  const { extender, pass } = idlePage({
    now: () => spentMs,
    collectCandidates() {
      spentMs += 20;
      // The bound of 10 ends the test even if finished jobs were listed for ever.
      return lists++ < 10 ? list : [];
    },
  });
  extender.kick();
  await pass(0);
  // Three lists yield a job each; the fourth is empty, so no further slice is scheduled.
  expect([started, lists]).toEqual([['a', 'b', 'c'], 4]);
});

test('a touch ends the running job, and each further one puts the next off', async () => {
  const { extender, work, pass } = idlePage();
  let isWanted = () => true;
  let runs = 0;
  const run = (alive: () => boolean) => {
    runs++;
    isWanted = alive;
    // Never settles, so the job keeps its place among the running ones, and only its alive check
    // shows that it was stopped.
    return new Promise(() => {});
  };
  work.list = [
    { key: 'long', run },
    { key: 'next', run: () => void runs++ },
  ];
  extender.kick();
  await pass(10);
  expect([runs, isWanted()]).toEqual([1, true]);
  extender.onInput();
  expect(isWanted()).toBe(false);
  await pass(300);
  // The first touch at 10 ms asks for quiet until 360; this one, at 310, moves that to 660. Hence
  // still paused at 650, and awake at 670.
  extender.onInput();
  await pass(340);
  expect(extender.stats().paused).toBe(true);
  await pass(20);
  expect(extender.stats().paused).toBe(false);
});

test('steps aside for the queue, and comes back by itself', async () => {
  const { extender, work, pass } = idlePage();
  const started: string[] = [];
  work.isQueueBusy = true;
  work.list = [];
  work.list.push(piece(started, work.list, 'a'));
  extender.kick();
  await pass(1000);
  expect(started).toEqual([]);
  work.isQueueBusy = false;
  // The retry at 1000 ms still found the queue busy and set another for 1250, which these 260 ms
  // just cover.
  await pass(260);
  expect(started).toEqual(['a']);
});

test('stays under its limit of memory until some is free again', async () => {
  const { extender, work, pass } = idlePage({ maxBytes: 32 * MIB });
  const started: string[] = [];
  // The cell needs 131,044 bytes, about 0.125 MiB: 31.95 is below the limit of 32, but 32.075
  // would be above it.
  work.used = 31.95 * MIB;
  work.list = [];
  work.list.push(piece(started, work.list, 'cell', { estBytes: 181 * 181 * 4 }));
  extender.kick();
  await pass(10);
  // Usage has not fallen since the stop, so the kick is refused without a second capped stop being
  // counted.
  expect(extender.kick()).toBe(false);
  expect(extender.stats()).toMatchObject({ capped: true, cappedStops: 1, started: 0 });
  work.used = 20 * MIB;
  extender.kick();
  await pass(10);
  expect(started).toEqual(['cell']);
});

test('a job that fails rests for 15 s, one that gives up for 1 s', async () => {
  const { extender, work, pass } = idlePage();
  const starts = { fails: 0, yields: 0 };
  const run = (key: keyof typeof starts, result: () => unknown) => ({
    key,
    run: () => {
      starts[key]++;
      return result();
    },
  });
  work.list = [
    run('fails', () => Promise.reject(new Error('no worker'))),
    run('yields', () => false),
  ];
  extender.kick();
  // Both ran at 0 ms, one after the other. Nothing wakes the extender when a rest ends, so each
  // later try needs a kick.
  await pass(900);
  expect(starts).toEqual({ fails: 1, yields: 1 });
  extender.kick();
  await pass(200);
  extender.kick();
  await pass(10);
  expect(starts).toEqual({ fails: 1, yields: 2 });
  // The clock now stands at 15,610 ms, past the failed job's rest, which ended at 15,000.
  await pass(14_500);
  extender.kick();
  await pass(10);
  expect(starts.fails).toBe(2);
});
