/*
 * Runs `afterQuiet` on a fake clock: each call replaces the timer of the one before, so one at
 * most is waiting.
 */
import { expect, test, vi } from 'vitest';
import { afterQuiet } from './after-quiet.ts';
import { fakeRuntime } from './fake-runtime.ts';

test('it is done once after the last call, by one timer, unless it is given up', async () => {
  const runtime = fakeRuntime();
  const run = vi.fn();
  const ask = afterQuiet(runtime, 100, run);
  for (let frame = 0; frame < 20; frame++) {
    ask();
    expect(runtime.waiting()).toBe(1);
    await runtime.advance(16);
  }
  expect(run).not.toHaveBeenCalled();
  // The last call was 16 ms ago, so 84 more complete the 100.
  await runtime.advance(84);
  expect(run).toHaveBeenCalledTimes(1);
  expect(runtime.waiting()).toBe(0);

  const giveUp = ask();
  giveUp();
  await runtime.advance(200);
  expect(run).toHaveBeenCalledTimes(1);

  // Giving up ends only the pending run; a later call starts a new wait.
  ask();
  await runtime.advance(100);
  expect(run).toHaveBeenCalledTimes(2);
});
