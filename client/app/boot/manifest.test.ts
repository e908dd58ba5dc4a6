import { afterEach, expect, test, vi } from 'vitest';
import { fetchLiveCurrent } from './manifest.ts';

afterEach(() => vi.unstubAllGlobals());

test.each([
  ['before its answer', () => Promise.reject(new DOMException('signal timed out', 'TimeoutError'))],
  [
    'in the middle of it',
    async () => {
      const start = (body: ReadableStreamDefaultController) =>
        body.error(new DOMException('aborted', 'AbortError'));
      return new Response(new ReadableStream({ start }));
    },
  ],
])('an early request that ran out %s, before the code came, is made anew', async (_, ask) => {
  vi.stubGlobal('fetch', async () => new Response('{"dates":{}}'));
  const { root } = await fetchLiveCurrent(
    { DATA_LIVE: './data', DATA_BETA: undefined },
    { early: ask },
  );
  expect(root).toBe('./data');
});
