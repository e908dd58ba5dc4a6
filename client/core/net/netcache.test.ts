import { expect, test } from 'vitest';
import { messages } from '../language/messages.ts';
import { statusError } from './fetches.ts';
import { failWords, savedText } from './netcache.ts';

test.each([
  ['2027-01-20T05:07:00Z', '2027-01-20T22:59:00Z', 'today 06:07'],
  ['2027-01-19T23:30:00Z', '2027-01-20T09:00:00Z', 'today 00:30'],
  ['2027-01-19T22:30:00Z', '2027-01-20T09:00:00Z', 'yesterday 23:30'],
  // The day before this one had 23 hours.
  ['2027-03-28T16:40:00Z', '2027-03-28T22:10:00Z', 'yesterday 18:40'],
  ['2026-11-29T17:40:00Z', '2026-12-13T09:00:00Z', '29 Nov 18:40'],
])('a copy saved at %s reads at %s as "%s"', (saved, now, text) => {
  expect(savedText(Date.parse(saved), Date.parse(now))).toBe(text);
});

test('a copy of unknown age says nothing', () => {
  expect([savedText(0), savedText(undefined)]).toEqual(['', '']);
});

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
