/*
 * Checks which paths count as a tour's page, and that extra leading slashes shrink to one in the
 * base.
 */
import { expect, test } from 'vitest';
import { tourBase } from './tour-folder.ts';

test.each([
  ['/tour/abc', '/'],
  ['/beta/tour/abc/', '/beta/'],
  ['//tour/abc', '/'],
  ['//evil.example/tour/abc', '/evil.example/'],
  ['/tour/', undefined],
  ['/tour/a/b', undefined],
  ['/tours/abc', undefined],
])('the path %s has its application in %s', (path, base) => {
  expect(tourBase(path)).toBe(base);
});
