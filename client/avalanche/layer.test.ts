import { expect, test } from 'vitest';
import { FLAG } from '../bulletins/inputs-row.ts';
import { BulletinDay } from './day/bulletin-day.ts';
import { AvyLayer } from './layer.ts';
import type { AvyWorkerReply, ToAvyWorker } from './worker/protocol.ts';
import type { AvyWorkerPort } from './worker/seat.ts';

/**
 * Place 0 is ground outside of every region, so the regions start at 1.
 */
const IDS = [null, 'AT-07-01', 'AT-07-02'];

/** Knows two regions, once it has failed to read them so often. */
function worker(failures = 0): AvyWorkerPort {
  const port: AvyWorkerPort = {
    onmessage: null,
    onerror: null,
    terminate() {},
    postMessage(message: ToAvyWorker) {
      // Other jobs stay unanswered; these tests need none of their results.
      if ('cancel' in message || message.op !== 'regions') return;
      const answer =
        failures-- > 0 ? { error: 'HTTP 503' } : { ids: IDS, names: [{}, {}, {}], treelines: [] };
      const data = { id: message.id, ...answer } as AvyWorkerReply;
      // Answers after postMessage has returned, as a real worker would.
      queueMicrotask(() => port.onmessage?.({ data } as MessageEvent<AvyWorkerReply>));
    },
  };
  return port;
}

const settle = () => new Promise((resolve) => setTimeout(resolve, 1));

test('a region that nobody rates shows its steepness beside a rated one, never bare ground', async () => {
  const file = {
    day: '2026-12-22',
    bulletins: [{ src: 'AT-07', danger: { all_day: [{ lvl: 3 }] } }],
    regions: { 'AT-07-01': 0 },
    coverage: {
      'AT-07': { status: 'ok', from: '2026-12-22T00:00:00Z', to: '2026-12-22T23:00:00Z' },
    },
  };
  let publish = () => {};
  const published = new Promise<void>((resolve) => {
    publish = resolve;
  });
  const clock = {
    nowMs: () => Date.parse('2026-12-22T08:00Z'),
    setTimer: () => 0,
    clearTimer: () => {},
  };
  const days = new BulletinDay({
    ...clock,
    base: '/avalanche',
    async read(url) {
      // Holds the day in its loading state until the test publishes it.
      await published;
      if (url !== '/avalanche/2026-12-22.json') throw Object.assign(new Error(), { status: 404 });
      return { json: file, cached: false, savedAt: 0 };
    },
  });
  const layer = new AvyLayer({
    ...clock,
    days,
    base: '/avalanche',
    coverage: null,
    spawn: () => worker(),
    lang: 'en',
  });
  days.refreshDay();
  /** Danger level and flags, of ground outside of all regions and then of each. */
  const shown = () => {
    // Fetched on every call, because a rebuild replaces the texture.
    const { data } = layer.bulTex.image as { data: Float32Array };
    // Four numbers a region: the first is the level, the fourth holds the flags.
    return [0, 1, 2].map((k) => [data[4 * k], data[4 * k + 3] & FLAG.TERRAIN_ONLY]);
  };
  await settle();
  const unknown = [1, FLAG.TERRAIN_ONLY];
  // The regions are known by now but no bulletin is, so all three columns hold the steepness row.
  expect(shown()).toEqual([unknown, unknown, unknown]);
  publish();
  await settle();
  expect(shown()).toEqual([unknown, [3, 0], unknown]);
  expect(layer.summary).toMatchObject({ rated: 1 });
  // Set only when nothing at all is rated, and here one region is.
  expect(layer.summary?.terrainOnly).toBeUndefined();
  layer.dispose();
});

test('regions that could not be read are asked for again after a minute, without anybody', async () => {
  let nowMs = Date.parse('2026-12-22T08:00Z');
  const timers: { ms: number; run: () => void }[] = [];
  const clock = {
    nowMs: () => nowMs,
    clearTimer: () => {},
    setTimer: (run: () => void, ms: number) => timers.push({ ms, run }),
  };
  // Never answers, which is why the status ends as loading and not ok once the regions are there.
  const read = () => new Promise<never>(() => {});
  const days = new BulletinDay({ ...clock, read, base: '/avalanche' });
  const layer = new AvyLayer({
    ...clock,
    days,
    base: '/avalanche',
    coverage: null,
    spawn: () => worker(1),
    lang: 'en',
  });
  await settle();
  expect([layer.status, layer.ids]).toEqual(['error', null]);
  const [{ ms, run }] = timers;
  // The clock has to move before the timer runs: the layer asks again only if more than a minute
  // has passed since the failure.
  nowMs += ms;
  run();
  await settle();
  expect([layer.status, layer.ids]).toEqual(['loading', IDS]);
  layer.dispose();
});
