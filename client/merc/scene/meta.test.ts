import { afterEach, expect, test, vi } from 'vitest';
import { levelAlps } from '../fake-scene.ts';

afterEach(() => vi.unstubAllGlobals());

test('the wait for the terrain release ends when there is a network again', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const ask = vi.fn(() => Promise.reject(new TypeError('Failed to fetch')));
  vi.stubGlobal('fetch', ask);
  const { merc, runtime } = levelAlps({ cov: undefined });
  const failed = (times: number) =>
    vi.waitFor(() => expect([ask.mock.calls.length, runtime.waiting()]).toEqual([times, 1]));
  await failed(1);
  await runtime.advance(1000);
  await failed(2);
  merc.askAgain();
  await failed(3);
  merc.dispose();
  expect(runtime.waiting()).toBe(0);
});
