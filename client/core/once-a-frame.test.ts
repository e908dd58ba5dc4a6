/*
 * Checks that asks made before a frame share one run.
 */
import { expect, test } from 'vitest';
import { fakeRuntime } from './fake-runtime.ts';
import { onceAFrame } from './once-a-frame.ts';

test('all who ask before a frame are answered by it, and who asks meanwhile by the next', async () => {
  const runtime = fakeRuntime();
  let runs = 0;
  const ask = onceAFrame(runtime, () => {
    runs++;
    if (runs === 1) ask();
  });
  ask();
  ask();
  expect(runs).toBe(0);
  await runtime.advance(100);
  // `isAsked` is cleared before `run`, so the ask from within the first run books another frame.
  expect(runs).toBe(2);
});
