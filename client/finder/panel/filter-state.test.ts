/*
 * Checks that `parseFilters` judges each stored field by itself and lets the default stand in for
 * whatever fails, also when the text as a whole is no JSON object.
 */
import { expect, test } from 'vitest';
import { DEF, parseFilters } from './filter-state.ts';

test('kept filters come back, and whatever makes no sense is as if never chosen', () => {
  expect(parseFilters(JSON.stringify({ ...DEF, avy: 'warn', vert: [1800, 600] }))).toEqual({
    ...DEF,
    avy: 'warn',
    vert: [600, 1800],
  });
  // `smax` 40 survives because its reader checks no range.
  const odd = {
    scope: 'all',
    radius: 30,
    rose: [1, 0, 0, 0, 0, 0, 0],
    newSnow: -5,
    carryMax: 'far',
    band: [2000],
    shape: ['loop', 7, 'spiral'],
    sort: 'fun',
    smax: 40,
    noBoot: 'yes',
  };
  expect(parseFilters(JSON.stringify(odd))).toEqual({
    ...DEF,
    shape: ['loop'],
    sort: 'fun',
    smax: 40,
  });
  for (const text of [null, '', '{"scope":', '[]', '7']) expect(parseFilters(text)).toEqual(DEF);
});
