/*
 * Lays a few chosen filters over the defaults and checks the words on each tile, and that the tile
 * counts as set with them and as unset without.
 */
import { expect, test } from 'vitest';
import { DIALS, type DialId } from './dials.ts';
import { DEF, type FinderFilterState } from './filter-state.ts';

// "0–2,000" has 7 characters and keeps its unit, while "1,200–2,000" has 11, over the limit of 9,
// and loses it. An upper mark of 2400 ends the scale, so only the lower one is told. In the last
// row, one shape, two contents and the access make 4.
test.each<[DialId, Partial<FinderFilterState>, string]>([
  ['vert', { vert: [0, 2000] }, '0–2,000 m'],
  ['vert', { vert: [1200, 2000] }, '1,200–2,000'],
  ['vert', { vert: [1200, 2400] }, '≥ 1,200 m'],
  ['band', { band: [1800, 2600] }, '1,800–2,600'],
  ['rose', { rose: [2, 1, 0, 0, 0, 0, 0, 2] }, 'N NE NW'],
  ['rose', { rose: [0, 1, 1, 0, 0, 0, 0, 0] }, 'NE E'],
  ['grade', { grade: [2, 2], smax: 35 }, 'moderate · ≤ 35°'],
  ['avy', { avy: 'all' }, 'Show all'],
  ['snow', { newSnow: 20, carryMax: 1500 }, '≥ 20 cm · ≤ 1.5 km carry'],
  ['snow', { carryMax: 0 }, 'Ski from car'],
  ['effort', { effort: [0, 4.5], noBoot: true }, '≤ 4.5 h · no bootpack'],
  ['effort', { effort: [6, 12] }, '≥ 6 h'],
  ['more', { shape: ['loop'], content: ['text', 'photos'], access: 'lift' }, '4 set'],
])('the tile %s tells %o as "%s"', (id, chosen, words) => {
  const { value, isSet } = DIALS[id];
  expect(isSet(DEF)).toBe(false);
  expect(isSet({ ...DEF, ...chosen })).toBe(true);
  expect(value({ ...DEF, ...chosen }, true)).toBe(words);
});

test.each<[FinderFilterState['avy'], string]>([
  ['pass', 'Not checked'],
  ['warn', 'Not checked'],
  ['all', 'Show all'],
])('on a day that nobody has checked, "%s" promises no avalanche check', (avy, words) => {
  expect(DIALS.avy.value({ ...DEF, avy }, false)).toBe(words);
});
