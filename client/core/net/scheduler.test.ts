import { beforeEach, describe, expect, test, vi } from 'vitest';
import { type FakeRuntime, fakeRuntime } from '../fake-runtime.ts';
import { CLS, priorityOf } from './job-priority.ts';
import type { JobTag } from './job-tag.ts';
import { Scheduler, type SchedulerOptions } from './scheduler.ts';

interface Read {
  key: string;
  signal: AbortSignal;
  land(value?: unknown): void;
  fail(error: unknown): void;
}

/** A scheduler whose reads end when the test says so. */
function setUp(lanes: Record<string, number>, options: SchedulerOptions = {}) {
  const clock = fakeRuntime();
  const sched = new Scheduler({ lanes, now: clock.ticksMs, after: clock.after, ...options });
  const reads: Read[] = [];
  const ended = new Map<string, unknown>();
  const answers: Promise<unknown>[] = [];
  function ask(
    key: string,
    lane: string,
    more: {
      tag?: JobTag;
      prio?: number;
      alive?(): boolean;
      disposeResult?(value: unknown): void;
    } = {},
  ) {
    const start = (signal: AbortSignal) =>
      new Promise<unknown>((land, fail) => reads.push({ key, signal, land, fail }));
    const answer = sched.request({ key, lane, start, ...more });
    answers.push(answer);
    answer.then(
      (value) => ended.set(key, value),
      (error) => ended.set(key, error.reason ?? error),
    );
  }
  return { clock, sched, reads, ended, answers, ask, started: () => reads.map(({ key }) => key) };
}

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {}); // callbacks throw on purpose
});

const settle = (clock: FakeRuntime) => clock.advance(0);

describe('one read for one key', () => {
  test('is shared while it waits or runs, and asked anew afterwards', async () => {
    const { clock, sched, reads, answers, ask, started } = setUp({ vector: 1 });
    ask('a', 'vector');
    ask('a', 'vector');
    expect(answers[1]).toBe(answers[0]);
    reads[0].land(7);
    expect(await answers[0]).toBe(7);
    ask('a', 'vector');
    await settle(clock);
    expect(started()).toEqual(['a', 'a']);
    expect(sched.stats()).toMatchObject({ dedup: 1, done: 1 });
  });

  test('fails with its own error, also when it throws at once, and frees its slot', async () => {
    const { clock, sched, ask, started } = setUp({ vector: 1 });
    const boom = new Error('boom');
    const thrown = sched.request({
      key: 'x',
      lane: 'vector',
      start: () => {
        throw boom;
      },
    });
    await expect(thrown).rejects.toBe(boom);
    ask('b', 'vector');
    await settle(clock);
    expect(started()).toEqual(['b']);
  });

  test('is refused for an unknown lane', () => {
    expect(() => setUp({ vector: 1 }).ask('a', 'clouds')).toThrow(
      'sched: unknown lane "clouds" for key "a"',
    );
  });
});

test('an aborted read keeps its slot until it settles, or is given up for lost', async () => {
  const { clock, sched, reads, ended, ask, started } = setUp({ heights: 1 });
  let isWanted = true;
  const late: unknown[] = [];
  ask('a', 'heights', { alive: () => isWanted, disposeResult: (value) => late.push(value) });
  ask('b', 'heights');
  isWanted = false;
  expect(sched.resort()).toMatchObject({ aborted: 1, queued: 1 });
  await settle(clock);
  expect([ended.get('a'), reads[0].signal.aborted, started()]).toEqual(['aborted', true, ['a']]);
  reads[0].land('late');
  await settle(clock);
  expect([started(), late]).toEqual([['a', 'b'], ['late']]);

  isWanted = true;
  ask('c', 'heights');
  sched.clear();
  ask('d', 'heights');
  await clock.advance(29_000);
  expect(started()).toEqual(['a', 'b']);
  await clock.advance(2000);
  expect(started()).toEqual(['a', 'b', 'd']);
  expect(sched.stats().forceReleased).toBe(1);
});

test('the better number goes first, then the earlier request; on screen before off', async () => {
  const { clock, reads, ask, started } = setUp({ heights: 1, imagery: 1 });
  const on = priorityOf({ cls: CLS.SNOW });
  const off = priorityOf({ cls: CLS.HOLE, inView: false });
  ask('first', 'heights', { prio: on });
  ask('late', 'heights', { prio: on + 1 });
  ask('far', 'imagery', { prio: off });
  ask('soon', 'heights', { prio: on });
  ask('soon too', 'heights', { prio: on });
  expect(started()).toEqual(['first']);
  for (let i = 0; i < 3; i++) {
    reads[i].land();
    await settle(clock);
  }
  expect(started()).toEqual(['first', 'soon', 'soon too', 'late', 'far']);
});

test('a slow link loads fewer pictures at once', async () => {
  const { sched, ask, started } = setUp({ imagery: 16, merc: 16 }, { slow: true });
  for (let i = 0; i < 16; i++) ask(`picture ${i}`, 'imagery');
  expect(started()).toHaveLength(5);
  sched.setSlow(false);
  expect(started()).toHaveLength(16);
});

describe('background work', () => {
  const tag = { avyIdle: true };

  test('runs alone, one read at a time', async () => {
    const { clock, reads, ask, started } = setUp({ merc: 4 });
    ask('seen', 'merc');
    ask('idle 1', 'merc', { tag });
    ask('idle 2', 'merc', { tag });
    expect(started()).toEqual(['seen']);
    reads[0].land();
    await settle(clock);
    expect(started()).toEqual(['seen', 'idle 1']);
  });

  test('goes on as it is when somebody wants it now', async () => {
    const { clock, sched, reads, ended, ask, started } = setUp({ merc: 4 });
    ask('a', 'merc', { tag });
    ask('a', 'merc', { tag: { kind: 'merc-h' } });
    ask('a', 'merc', { tag });
    expect([started(), sched.stats().byLane.merc.inflight, sched.hasForegroundWork()]).toEqual([
      ['a'],
      1,
      true,
    ]);
    reads[0].land('ground');
    await settle(clock);
    expect(ended.get('a')).toBe('ground');
  });

  test('ends when other work arrives and nobody wants it any more', async () => {
    const { clock, ended, ask } = setUp({ merc: 4 });
    let isWanted = true;
    ask('idle', 'merc', { tag, alive: () => isWanted });
    isWanted = false;
    ask('seen', 'merc');
    await settle(clock);
    expect([...ended]).toEqual([['idle', 'aborted']]);
  });

  test('is no part of what the user asked for', async () => {
    const { clock, sched, ask, started } = setUp({ merc: 4 });
    sched.setFocus({ match: () => true });
    ask('idle', 'merc', { tag });
    await clock.advance(1600);
    expect(started()).toEqual(['idle']);
  });

  test('starts when a read that was put back still lands', async () => {
    const { clock, sched, reads, ended, ask, started } = setUp({ heights: 1, merc: 1 });
    let isWanted = true;
    ask('a', 'heights', { tag });
    ask('lost', 'heights', { alive: () => isWanted });
    isWanted = false;
    sched.resort();
    ask('next', 'merc', { tag });
    ask('a', 'heights', { tag: {} }); // no slot is free, so it queues
    reads[0].land('ground');
    await settle(clock);
    expect([ended.get('a'), started()]).toEqual(['ground', ['a', 'lost', 'next']]);
  });
});

describe('what the user just asked for', () => {
  const refine = priorityOf({ cls: CLS.REFINE });
  const hole = priorityOf({ cls: CLS.HOLE });
  const isPeak = (tag: JobTag | undefined) => tag?.layer === 'peak';

  test('goes first, and puts back what can wait', async () => {
    const { clock, sched, reads, ended, ask, started } = setUp({ heights: 2 });
    ask('finer', 'heights', { prio: refine });
    ask('hole', 'heights', { prio: hole });
    ask('finer too', 'heights', { prio: refine });
    sched.setFocus({ match: isPeak });
    ask('peak', 'heights', { prio: refine, tag: { layer: 'peak' } });
    expect([started(), reads[0].signal.aborted, reads[1].signal.aborted]).toEqual([
      ['finer', 'hole'],
      true,
      false,
    ]);
    reads[0].fail(new Error('aborted'));
    await settle(clock);
    expect([started(), ended.size]).toEqual([['finer', 'hole', 'peak'], 0]);
    reads[1].land();
    await clock.advance(5000);
    reads[2].land();
    await clock.advance(1400);
    expect(started()).toHaveLength(3);
    await clock.advance(200); // the gate opens by itself
    expect(started()).toEqual(['finer', 'hole', 'peak', 'finer', 'finer too']);
    ask('summit', 'heights', { prio: refine, tag: { layer: 'peak' } });
    expect(reads[3].signal.aborted).toBe(true);
  });

  test('puts a read back, whose value still counts', async () => {
    const { clock, sched, reads, ended, ask, started } = setUp({ heights: 2 });
    ask('finer', 'heights', { prio: refine });
    sched.setFocus({ match: isPeak });
    await clock.advance(1600);
    expect(started()).toEqual(['finer', 'finer']);
    reads[0].land('early');
    await settle(clock);
    expect([ended.get('finer'), reads[1].signal.aborted]).toEqual(['early', true]);
  });

  test('survives a jump to another place', async () => {
    const { clock, sched, ended, ask } = setUp({ heights: 1 });
    ask('running', 'heights');
    ask('left', 'heights', { prio: hole });
    ask('kept', 'heights', { prio: hole, tag: { keep: true } });
    sched.setFocus({ match: isPeak });
    ask('peak', 'heights', { prio: hole, tag: { layer: 'peak' } });
    expect(sched.jump((tag) => !tag?.keep)).toBe(1);
    await settle(clock);
    expect([...ended]).toEqual([['left', 'jump']]);
  });
});

test('callbacks that throw cost nothing but a line', async () => {
  const { clock, sched, reads, ended, ask, started } = setUp({ vector: 1 });
  const boom = () => {
    throw new Error('boom');
  };
  sched.onForegroundChange = boom;
  sched.setPriority(boom);
  sched.setFocus({ match: boom });
  ask('a', 'vector', { alive: boom, disposeResult: boom });
  ask('b', 'vector', { alive: boom });
  sched.resort();
  sched.jump(boom);
  reads[0].land(1);
  await clock.advance(2000);
  expect([started(), ended.get('a')]).toEqual([['a', 'b'], 1]);
});

test('a rule may end the job that it rates', async () => {
  const { clock, sched, ask } = setUp({ vector: 1 });
  sched.setFocus({ match: () => true });
  ask('a', 'vector');
  sched.setPriority(() => {
    sched.clear();
    return 0;
  });
  sched.resort();
  await clock.advance(1600);
  expect(sched.hasForegroundWork()).toBe(false);
});

/** A small generator, so that a failing run can be run again. */
function random(seed: number) {
  let state = seed;
  return (below: number) => {
    state = (state * 48271) % 2147483647;
    return state % below;
  };
}

test.each([1, 2, 3, 4, 5, 6, 7, 8])('promises hold under random load (%d)', async (seed) => {
  const pick = random(seed * 7919);
  const caps = { heights: 3, merc: 5, imagery: 8, vector: 2 };
  const lanes = Object.keys(caps) as (keyof typeof caps)[];
  const { clock, sched } = setUp(caps);
  const running = new Map<string, Set<symbol>>(lanes.map((lane) => [lane, new Set()]));
  const open: (() => void)[] = [];
  const overtaken: string[] = [];
  let asked = 0;
  let answered = 0;
  let unwanted = 10;
  const trip = () => {
    if (pick(200) === 0) throw new Error('tripped');
  };
  const isPeak = (tag: JobTag | undefined) => tag?.layer === 'peak';
  sched.onForegroundChange = trip;
  sched.setPriority((tag) => {
    if (isPeak(tag)) return priorityOf({ cls: tag?.z, dist: tag?.dist });
    trip();
    if ((tag?.dist ?? 0) % 50 === unwanted) return null;
    return priorityOf({ cls: tag?.z, inView: (tag?.x ?? 0) > 1, dist: tag?.dist });
  });

  /** Focused work that waits although its lane has a slot. */
  function waitingPeaks(): string[] {
    const { focus, byLane } = sched.stats();
    if (!focus.live.length) return [];
    return [...sched.jobs.values()]
      .filter(({ state, tag }) => state === 'queued' && isPeak(tag) && !tag?.avyIdle)
      .filter(({ lane }) => byLane[lane].inflight < caps[lane as keyof typeof caps])
      .map(({ key }) => key);
  }

  function request(): void {
    const lane = lanes[pick(lanes.length)];
    const key = `${lane} ${pick(60)}`;
    const dist = pick(1000);
    const mayDie = pick(5) === 0;
    const tag = { z: pick(6), x: pick(8), dist, avyIdle: !pick(10), layer: pick(6) ? '' : 'peak' };
    const alive = () => {
      trip();
      return !mayDie || dist % 50 !== unwanted + 1;
    };
    const start = (signal: AbortSignal) => {
      if (!isPeak(sched.jobs.get(key)?.tag)) overtaken.push(...waitingPeaks());
      if (pick(40) === 0) throw new Error('start');
      const slot = Symbol(key);
      const inLane = running.get(lane);
      inLane?.add(slot);
      // Background reads hold no slot, so nothing waits for the end of an aborted one.
      if (tag.avyIdle) signal.addEventListener('abort', () => inLane?.delete(slot));
      return new Promise<number>((land, fail) => {
        open.push(() => {
          inLane?.delete(slot);
          if (pick(4) === 0) fail(new Error('read'));
          else land(1);
        });
      });
    };
    const answer = () => {
      answered++;
    };
    asked++;
    sched.request({ key, lane, tag, alive, start }).then(answer, answer);
  }

  for (let step = 0; step < 1500; step++) {
    const deed = pick(20);
    if (deed < 9) request();
    else if (deed < 16) for (const end of open.splice(pick(open.length || 1), 1)) end();
    else if (deed === 16) unwanted = pick(50);
    else if (deed === 17) sched.resort();
    else if (deed === 18) sched.setFocus({ label: `${pick(2)}`, match: isPeak, ms: pick(5000) });
    else if (pick(3) === 0) sched.jump((tag) => (tag?.dist ?? 0) > 500);
    await clock.advance(pick(100));
    for (const lane of lanes) {
      // One more may run in the background.
      expect(running.get(lane)?.size).toBeLessThanOrEqual(caps[lane] + 1);
    }
  }
  unwanted = -100;
  while (open.length || sched.jobs.size) {
    for (const end of open.splice(0)) end();
    await clock.advance(6000); // longer than any focus
    expect(sched.jobs.size === 0 || open.length > 0).toBe(true); // never stuck
  }
  expect(overtaken).toEqual([]);
  expect(answered).toBe(asked);
  expect(sched.stats()).toMatchObject({ queued: 0, inflight: 0, idleInflight: 0, abandoning: 0 });
});

test('what is gathered starts after the work, the best first', async () => {
  const { clock, sched, ask, started } = setUp({ vector: 1 });
  sched.gather(() => {
    ask('far', 'vector', { prio: 9 });
    sched.gather(() => ask('near', 'vector', { prio: 1 }));
  });
  expect(started()).toEqual([]);
  await settle(clock);
  expect(started()).toEqual(['near']);
});
