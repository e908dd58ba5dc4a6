import { expect, onTestFinished, test, vi } from 'vitest';
import { messages } from '../language/messages.ts';
import { statusError } from './fetches.ts';
import { failWords, getJSON, save, saved } from './netcache.ts';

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

const SITE = 'https://site.example/';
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

test.each([
  ['drops its oldest copies for the newest', 25, 'new'],
  ['keeps no older copy where the newest does not fit', 0, undefined],
])('a full device %s', async (_, room, kept) => {
  const copies = new Map<string, Response>();
  const urlOf = (key: string | Request) =>
    new URL(typeof key === 'string' ? key : key.url, SITE).href;
  const store = {
    async put(key: string, copy: Response) {
      if (copies.size >= room) throw new DOMException('full', 'QuotaExceededError');
      copies.set(urlOf(key), copy);
    },
    match: async (key: string | Request) => copies.get(urlOf(key))?.clone(),
    delete: async (key: string | Request) => copies.delete(urlOf(key)),
    keys: async () => [...copies.keys()].map((url) => ({ url })),
  };
  vi.stubGlobal('location', { href: SITE });
  vi.stubGlobal('caches', { open: async () => store });
  onTestFinished(() => void vi.unstubAllGlobals());
  const older = (savedAt: number) =>
    new Response('"old"', { headers: { 'x-velmora-saved': String(savedAt) } });
  copies.set(`${SITE}bulletin`, older(1));
  for (let day = 2; day <= 30; day++) copies.set(`${SITE}bulletins/${day}`, older(day));

  await save('/bulletin', '"new"');
  expect((await saved('/bulletin'))?.json).toBe(kept);
  expect((await saved('/bulletins/2'))?.json).toBeUndefined();
  expect((await saved('/bulletins/30'))?.json).toBe('old');
});
