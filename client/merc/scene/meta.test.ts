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

test('on a slow link the terrain release may take its time, until nobody wants it', async () => {
  const asked: (AbortSignal | null | undefined)[] = [];
  vi.stubGlobal('fetch', (_: string, { signal }: RequestInit) => {
    asked.push(signal);
    return new Promise(() => {});
  });
  const { merc, runtime } = levelAlps({ cov: undefined });
  const areGivenUp = () => asked.map((signal) => signal?.aborted);
  await runtime.advance(60_000);
  expect(areGivenUp()).toEqual([false]);
  merc.dispose();
  expect(areGivenUp()).toEqual([true]);
});
