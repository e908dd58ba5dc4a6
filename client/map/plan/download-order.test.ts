import { EventDispatcher } from 'three';
import { beforeEach, expect, test, vi } from 'vitest';
import { type FakeRuntime, fakeRuntime } from '../../core/fake-runtime.ts';
import type { JobTag } from '../../core/net/job-tag.ts';
import { Scheduler } from '../../core/net/scheduler.ts';
import { createPriority } from './download-order.ts';
import { fakePlanMap, squareOfCells } from './fake-plan-map.ts';

vi.stubGlobal('innerHeight', 900);

let runtime: FakeRuntime;

const SKI = { kind: 'ski', lon: 11.15, lat: 46.95 };

function setup(bps?: number) {
  const { ctx, S } = fakePlanMap(runtime, squareOfCells(9));
  const controls = new EventDispatcher<{ change: object }>();
  const map = { ...ctx, controls } as unknown as Parameters<typeof createPriority>[0];
  const sched = new Scheduler({
    lanes: { vector: 1, imagery: 1 },
    now: runtime.ticksMs,
    after: runtime.after,
  });
  const order = createPriority(map, sched, () => bps);
  const finish = new Map<string, () => void>();
  const ask = (key: string, tag: JobTag) => {
    const lane = tag.kind === 'vec' ? 'vector' : 'imagery';
    const start = () => new Promise<void>((done) => finish.set(key, done));
    sched.request({ key, lane, tag, start }).catch(() => {});
  };
  const moved = () => controls.dispatchEvent({ type: 'change' });
  return { order, sched, S, ask, finish, moved };
}

beforeEach(() => {
  runtime = fakeRuntime();
});

test('a moving camera re-sorts ten times a second, and once more at its last pose', async () => {
  const { sched, ask, moved } = setup();
  ask('picture', { kind: 'img' });
  const resort = vi.spyOn(sched, 'resort');
  await runtime.advance(1000);
  for (let frame = 0; frame < 60; frame++) {
    moved();
    await runtime.advance(16);
  }
  expect(resort.mock.calls.length).toBeGreaterThanOrEqual(8);
  expect(resort.mock.calls.length).toBeLessThanOrEqual(10);
  resort.mockClear();
  moved();
  await runtime.advance(200);
  expect(resort).toHaveBeenCalled();
  resort.mockClear();
  await runtime.advance(1000);
  expect(resort).not.toHaveBeenCalled();
});

test('a ski area that was asked for brings its pistes first, for 25 seconds', async () => {
  const { order, ask, finish } = setup();
  const far = { kind: 'vec', lon: 12.5, lat: 46.95 };
  ask('running', far);
  order.setLoadFocus(SKI);
  ask('tours', { ...far, layer: 'tours' });
  ask('pistes', { ...far, layer: 'pistes' });
  ask('outline', { kind: 'vec', lon: 11.2, lat: 46.95 });
  const next = async () => {
    const [key, done] = [...finish].at(-1) ?? [];
    done?.();
    await runtime.advance(0);
    return key;
  };
  expect([await next(), await next(), await next(), await next()]).toEqual([
    'running',
    'outline',
    'pistes',
    'tours',
  ]);

  ask('later', far);
  await runtime.advance(25_000);
  ask('far pistes', { ...far, layer: 'pistes' });
  ask('near tours', { ...far, layer: 'tours', lon: 11.2 });
  expect([await next(), await next()]).toEqual(['later', 'near tours']);
});

test.each<[string, string, number | undefined]>([
  ['an unknown link', 'put back', undefined],
  ['10 Mbit/s', 'put back', 10e6],
  ['50 Mbit/s', 'left running', 50e6],
])('on %s, a picture that can wait is %s for an extra just switched on', (_, outcome, bps) => {
  const { order, sched, ask } = setup(bps);
  ask('picture', { kind: 'img' });
  ask('pistes', { kind: 'vec', layer: 'pistes', lon: 11, lat: 47 });
  order.focusLayer('pistes');
  expect(sched.jobs.get('picture')?.state).toBe(outcome === 'put back' ? 'queued' : 'inflight');
  expect(sched.jobs.get('pistes')?.state).toBe('inflight');
});

test('without a queue, a wish changes nothing', () => {
  const { ctx } = fakePlanMap(runtime, squareOfCells(1));
  const order = createPriority(ctx as unknown as Parameters<typeof createPriority>[0], null);
  order.setLoadFocus(SKI);
  order.setLoadFocus(null);
  order.focusLayer('winter');
  order.resortQueue();
  expect(runtime.waiting()).toBe(0);
});
