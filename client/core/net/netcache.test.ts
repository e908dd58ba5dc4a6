import { expect, test, vi } from 'vitest';
import { messages } from '../language/messages.ts';
import { statusError } from './fetches.ts';
import { failWords, getJSON } from './netcache.ts';

test.each([
  [new DOMException('', 'TimeoutError'), 'the connection is too slow'],
  [new TypeError('Failed to fetch'), 'no connection'],
  [new TypeError('Failed to fetch (no network: offline test mode)'), 'no connection'],
  [new Error('NetworkError when attempting to fetch resource.'), 'no connection'],
  [new TypeError("Cannot read properties of null (reading 'hourly')"), 'it could not be read'],
  [statusError(429, '/'), 'the service is busy right now'],
  [statusError(503, '/'), 'the service is not answering properly'],
  [statusError(404, '/'), 'not published'],
  [new SyntaxError('Unexpected token'), 'it could not be read'],
])('%s is told in plain words of every language', (error, words) => {
  expect(failWords(error)).toBe(words);
  expect(messages).toHaveProperty([words]);
});

const MINUTE_MS = 60_000;
const PHONE = { 'x-velmora-offline': '1' };
const STANDS_IN = { 'x-from-sw-cache': '1' };

test.each<[string, Record<string, string>, number, object]>([
  ['of the phone app, a day old', PHONE, 24 * 60, { cached: true }],
  ['of the phone app from before its clock was set back', PHONE, -24 * 60, { cached: true }],
  ['of the phone app that the network has just confirmed', PHONE, 1, { cached: false }],
  [
    'of the phone app without a network',
    { ...PHONE, ...STANDS_IN },
    1,
    { cached: true, error: expect.any(Error) },
  ],
])('a copy %s keeps its age', async (_, marks, minutes, told) => {
  const put = vi.fn();
  vi.stubGlobal('caches', { open: async () => ({ put }) });
  const savedAt = Date.now() - minutes * MINUTE_MS;
  const headers = { ...marks, 'x-velmora-saved': String(savedAt) };
  const answer = await getJSON('/a.json', { fetcher: async () => new Response('1', { headers }) });
  expect(answer).toEqual({ json: 1, savedAt, ...told });
  await Promise.resolve();
  vi.unstubAllGlobals();
  const kept = put.mock.calls.map(([, copy]) => Number(copy.headers.get('x-velmora-saved')));
  expect(kept).toEqual(answer.cached ? [] : [savedAt]);
});
