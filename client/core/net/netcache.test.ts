import { expect, test } from 'vitest';
import { messages } from '../language/messages.ts';
import { statusError } from './fetches.ts';
import { failWords } from './netcache.ts';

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
