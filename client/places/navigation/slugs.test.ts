/*
 * Checks addresses both ways over one small list: rows are written as slugs, and slugs, misspelt
 * texts and positions are resolved back to rows. The tests share ROWS and pick from it by index,
 * so both the order of the rows and the distances between them decide what is expected.
 */
import { expect, test } from 'vitest';
import { normalizeSearchText } from '../../core/search-text.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import { coordHash, coordHashFine } from './position-suffix.ts';
import { findInIndex, pinnedSlug, resolvePlace, slugOf } from './slugs.ts';

const place = (name: string, kind: string, lat = 47, lon = 11, ele = 0): PlaceRow => ({
  name,
  kind,
  lat,
  lon,
  ele,
  terms: normalizeSearchText(name),
});

/**
 * The peaks at 47.03 and 47.0312 both round to row 13703 of the coarse grid and share its suffix,
 * so only the fine one tells them apart.
 */
const ROWS = [
  place('St. Anton am Arlberg', 'town'),
  place('Mutters', 'village'),
  place('Muttereralm', 'ski'),
  place('Rotspitze', 'peak', 47.05, 11, 3000),
  place('Rotspitze', 'peak', 47.03, 11, 2800),
  place('Rotspitze', 'peak', 47.0312, 11, 2700),
  place('Rotspitze', 'hut', 47.2),
  place('Tour', 'village', 46),
  place('Drei Zinnen', 'peak'),
  place('3 Zinnen', 'ski'),
  place('東山', 'peak', 47.0742, 12.6947),
];

// The coarse one by hand: row 13707 and column 19269 give 13707 * 36007 + 19269 = 493567218, which
// leaves 1439730 modulo 36 ** 4, and that is uuwi in base 36.
test('the position suffixes', () => {
  const at = { lat: 47.0742, lon: 12.6947 };
  expect([coordHash(at), coordHashFine(at)]).toEqual(['uuwi', 'ymol7h']);
});

test('every place that has a name leads back to itself, with the shortest slug that does', () => {
  const slugs = ROWS.map((row) => slugOf(row, ROWS));
  const [, , , , lower, lowest] = ROWS;
  expect(slugs).toEqual([
    'st-anton-am-arlberg',
    'mutters-village',
    'muttereralm',
    'rotspitze',
    `rotspitze-peak~${coordHash(lower!)}`,
    `rotspitze-peak~${coordHashFine(lowest!)}`,
    'rotspitze-hut',
    'tour-village', // the bare name is a page of the site
    'drei-zinnen',
    '3-zinnen',
    'peak~uuwi',
  ]);
  // The last slug is left out: it holds only a kind and a cell, and no row bears the name "peak".
  for (const [i, slug] of slugs.slice(0, -1).entries()) {
    expect(resolvePlace(ROWS, slug).place).toBe(ROWS[i]);
  }
});

// "~abc" is cut off as a suffix but fits no row, so the text before it is searched. "x" is below
// the shortest length of 2.
test.each([
  ['Sankt_Anton', 'St. Anton am Arlberg'],
  ['mutters', 'Muttereralm'],
  ['mutters-hut', undefined],
  ['rotspitze~abc', 'Rotspitze'],
  ['rotspize', 'Rotspitze'],
  ['x', undefined],
  ['zugspitze-nord', undefined],
])('"%s" means %s', (slug, name) => {
  expect(resolvePlace(ROWS, slug).place?.name).toBe(name);
});

test('an address with a fine position means the place there, also where a list has it a little apart', () => {
  const [, , , , lower] = ROWS;
  const pinned = (lat: number) => pinnedSlug(place('Rotspitze', 'peak', lat)) ?? '';
  // 47.0302 is about 22 m from the row at 47.03 and in another fine cell, so no row answers
  // exactly and the nearest within 3 km is taken.
  expect(resolvePlace(ROWS, pinned(47.0302)).place).toBe(lower);
  // One of another valley is offered, but not taken.
  const far = resolvePlace(ROWS, pinned(46.5));
  expect([far.place, far.suggestions[0]?.name]).toEqual([null, 'Rotspitze']);
});

test('a name that nearly matches is suggested, and not taken while places are missing', () => {
  const { place: none, suggestions } = resolvePlace(ROWS, 'rutspaze');
  expect([none, suggestions[0]?.name]).toEqual([null, 'Rotspitze']);
  expect(resolvePlace(ROWS, 'rotspize', { isComplete: false }).place).toBeNull();
  expect(resolvePlace(ROWS, 'rotspitz', { isComplete: false }).place?.name).toBe('Rotspitze');
});

test('a place from elsewhere is its nearest namesake within 3 km', () => {
  const find = (name: string, lat: number, kind?: string) =>
    findInIndex(ROWS, { name, lat, lon: 11, kind })?.ele;
  // 0.026° of latitude is about 2.9 km and still reaches the peak at 47.05; 0.028° is about 3.1 km
  // and reaches none.
  expect([
    find('ROTSPITZE', 47.034),
    find('Rotspitze', 47.076),
    find('Rotspitze', 47.078),
    find('Rotspitze', 47.05, 'hut'),
    find('東', 47.0742),
  ]).toEqual([2700, 3000, undefined, undefined, undefined]);
});
