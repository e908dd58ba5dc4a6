import { afterEach, expect, test, vi } from 'vitest';
import { requestEarly, takeEarly } from './early.ts';

afterEach(() => vi.unstubAllGlobals());

const BASE = 'https://brelkan.example/';
const roots = { DATA_LIVE: './data', DATA_BETA: undefined, TERRAIN: './terrain' };

test('an early answer serves its own address once', async () => {
  const answer = new Response('{}');
  vi.stubGlobal('fetch', () => Promise.resolve(answer));
  const early = requestEarly(roots);
  expect(takeEarly('current', `${BASE}other/current.json`, early, BASE)).toBeUndefined();
  expect(await takeEarly('current', `${BASE}data/current.json`, early, BASE)).toBe(answer);
  expect(takeEarly('current', `${BASE}data/current.json`, early, BASE)).toBeUndefined();
  expect(Object.keys(early)).toEqual(['terrain']);
});

test('the beta asks for both manifests, with a deadline', () => {
  const ask = vi.fn((_url: string, _options?: RequestInit) => Promise.reject(new Error('offline')));
  vi.stubGlobal('fetch', ask);
  requestEarly({ ...roots, DATA_BETA: 'https://beta.example/data' });
  expect(ask.mock.calls.map(([url, options]) => [url, !!options?.signal])).toEqual([
    ['./data/current.json', true],
    ['https://beta.example/data/current.json', true],
    ['./terrain/index.json', false],
  ]);
});
