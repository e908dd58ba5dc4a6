/*
 * Drives `untilAnswered` on a fake clock with a read that always fails, and counts its tries
 * before and after the link is back.
 */
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../fake-runtime.ts';
import { untilAnswered } from './until-answered.ts';

test('a read that fails once more right after the link is back does not wait for long', async () => {
  const page = new EventTarget();
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page));
  vi.stubGlobal('removeEventListener', page.removeEventListener.bind(page));
  const clock = fakeRuntime();
  const read = vi.fn(async () => {
    throw new Error('offline');
  });
  const isWanted = () => read.mock.calls.length < 20;
  untilAnswered(read, { clock, isWanted }).catch(() => {});
  await clock.advance(300_000);
  const tries = read.mock.calls.length;
  page.dispatchEvent(new Event('online'));
  await clock.advance(2500);
  // Waits double from 2 s up to 60 s: tries fall at 0, 2, 6, 14, 30, 62, 122, 182 and 242 s, then
  // at once and 2 s later.
  expect([tries, read.mock.calls.length]).toEqual([9, 11]);
  vi.unstubAllGlobals();
});
