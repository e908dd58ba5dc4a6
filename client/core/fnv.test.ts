import { expect, test } from 'vitest';
import { hash64 } from './fnv.ts';

test.each([
  ['', '811c9dc5cbf29ce4'],
  ['abc', '1a47e90b4f593017'],
  ['~/data/current.json', '6f620dd4da5bf73d'],
])('the hash of "%s"', (text, hash) => {
  expect(hash64(text)).toBe(hash);
});
