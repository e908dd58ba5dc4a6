import { expect, test } from 'vitest';
import { fakeRuntime } from './fake-runtime.ts';
import { whileSeen } from './while-seen.ts';

const MINUTE = 60_000;

test('what is seen is read again by the wall clock, at once after a sleep, and never on a hidden page', async () => {
  const clock = fakeRuntime();
  const page = Object.assign(new EventTarget(), { hidden: false });
  const life = new AbortController();
  const startMs = clock.nowMs();
  const runs: number[] = [];
  const run = () => void runs.push((clock.nowMs() - startMs) / MINUTE);
  function turn(hidden: boolean): void {
    page.hidden = hidden;
    page.dispatchEvent(new Event('visibilitychange'));
  }
  whileSeen(30 * MINUTE, run, { clock, page: page as unknown as Document, signal: life.signal });

  await clock.advance(61 * MINUTE);
  expect(runs.splice(0)).toEqual([30, 60]);
  turn(true);
  await clock.advance(39 * MINUTE);
  clock.sleep(100 * MINUTE);
  expect(runs).toEqual([]);
  turn(false);
  turn(false);
  expect(runs.splice(0)).toEqual([200]);

  // A laptop that was closed does not always say that its page is seen again.
  clock.sleep(300 * MINUTE);
  await clock.advance(MINUTE);
  clock.sleep(-400 * MINUTE);
  await clock.advance(MINUTE);
  expect(runs.splice(0)).toEqual([501, 102]);

  life.abort();
  expect(clock.waiting()).toBe(0);
  clock.sleep(60 * MINUTE);
  turn(false);
  expect(runs).toEqual([]);
});
