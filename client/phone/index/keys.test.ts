/*
 * Checks that different addresses of one file lead to the same key, and that a tour keeps its id
 * or gets one made from its title and first point. Expected hashes of tours are built with hash64
 * itself, while one blob path is spelled out, so a change that would lose track of stored files
 * shows up.
 */
import { expect, test } from 'vitest';
import { hash64 } from '../../core/fnv.ts';
import { BETA_HOST_NAME } from '../../core/site.ts';
import { blobPath, keyOf, lookupKeys, tourId } from './keys.ts';

test('one file has one key, wherever it was asked for', () => {
  const key = '~/data/current.json?v=1';
  expect(keyOf('/data/current.json?v=1')).toBe(key);
  expect(keyOf(`https://${BETA_HOST_NAME}/data/current.json?v=1#a`)).toBe(key);
  expect(keyOf('brelkan://app/data/current.json?v=1')).toBe(key);
  // This origin counts as home only because it is passed as the page's own.
  expect(
    keyOf('http://phone.test:81/data/current.json?v=1', undefined, 'http://phone.test:81'),
  ).toBe(key);
  expect(keyOf('https://pictures.test/a?b')).toBe('https://pictures.test/a?b');
  expect(keyOf('http://')).toBe('http://');
  expect(lookupKeys('/data/current.json?v=1')).toEqual([key, '~/data/current.json']);
  expect(lookupKeys('/data/current.json')).toEqual(['~/data/current.json']);
  expect(blobPath('~/data/current.json')).toBe('b/6f/6f620dd4da5bf73d');
});

test('a tour without a usable id is known by its title and start', () => {
  const geometry = {
    type: 'LineString',
    coordinates: [
      [11.5, 47.25, 900],
      [11.6, 47.3],
    ],
  };
  // The first feature has no geometry, so the start comes from the second.
  const tour = (velmora: object) => ({ velmora, features: [{ geometry: null }, { geometry }] });
  const byStart = `t${hash64('Ridge|[11.5,47.25,900]')}`;
  expect(tourId(tour({ id: 'a-1.b_2' }))).toBe('a-1.b_2');
  // A space isn't allowed in an id, and 81 characters are one too many.
  expect(tourId(tour({ id: 'a b', title: 'Ridge' }))).toBe(byStart);
  expect(tourId(tour({ id: 'a'.repeat(81) }), 'Ridge')).toBe(byStart);
  expect(tourId(null)).toBe(`t${hash64('|""')}`);
});
