/*
 * Tables for the folding of search text and for the paths that name a place or a shared tour,
 * where null means that the path names none.
 */
import { expect, test } from 'vitest';
import { normalizeSearchText } from '../search-text.ts';
import { slugFromPath, tourSlugFromPath } from './place-slug.ts';

test.each([
  ['Großvenediger', 'grossvenediger'],
  ["Val d'Isère", 'val d isere'],
  ['  Ötztaler  Œuvre, 3768 m ', 'otztaler oeuvre 3768 m'],
  ['東山', ''],
])('"%s" is compared as "%s"', (text, folded) => {
  expect(normalizeSearchText(text)).toBe(folded);
});

// Escapes are decoded before slashes and dots are looked for, so `/a%2Fb` fails, while `/100%`
// can't be decoded and stays as it is. `/tour~abc` falls with the reserved word before its tilde.
test.each([
  ['/serles/', 'serles'],
  ['/beta2', 'beta2'],
  ['/S%C3%B6lden', 'Sölden'],
  ['/100%', '100%'],
  [`/${'a'.repeat(120)}`, 'a'.repeat(120)],
  [`/${'a'.repeat(121)}`, null],
  ['/', null],
  ['/index.html', null],
  ['/a/b', null],
  ['/a%2Fb', null],
  ['/x.json', null],
  ['/API', null],
  ['/cdn-cgi', null],
  ['/tour~abc', null],
])('the path %s names the place %s', (path, slug) => {
  expect(slugFromPath(path)).toBe(slug);
});

test('only paths under the app are its own', () => {
  expect([slugFromPath('/beta/serles', '/beta/'), slugFromPath('/serles', '/beta/')]).toEqual([
    'serles',
    null,
  ]);
});

// The `.tour` ending goes first, in either case; a dot still left, as in `a.b`, is refused.
test.each([
  ['/tour/my_trip-1', 'my_trip-1'],
  ['/tour/my_trip-1.TOUR', 'my_trip-1'],
  ['/tour/a.b', null],
  ['/tour/', null],
  ['/tour/a/b', null],
  ['/serles', null],
])('the path %s names the tour %s', (path, slug) => {
  expect(tourSlugFromPath(path)).toBe(slug);
});
