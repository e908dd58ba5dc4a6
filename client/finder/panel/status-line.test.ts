/*
 * Checks the wording of the line above the list: what the list lacks, and where a name was sought
 * in vain. Each case lays its few own fields over one common status, so a row shows just what
 * brings its words about.
 */
import { expect, test } from 'vitest';
import { type ListStatus, omissions, placeAndDay } from './status-line.ts';

/**
 * Neither ranked nor checked, so the plain case already has two things to tell.
 */
const status: ListStatus = {
  tours: 3,
  groups: 2,
  scope: 'all',
  radius: 50,
  place: null,
  isWidened: false,
  hasPosition: false,
  hasView: true,
  date: '2027-01-20',
  isRanked: false,
  isChecked: false,
  raised: 0,
  unchecked: 0,
  unsafe: 0,
  unknownSnow: 0,
  unmeasured: 0,
  isCut: false,
  isDayCut: false,
};

// With 3 of 3 tours unchecked, none is left for them to come after, so nothing is said.
test.each<[string, Partial<ListStatus>, string]>([
  ['tours', {}, 'no tour ranking for this day · no avalanche check for this day'],
  ['no match', { tours: 0 }, ''],
  [
    'some unchecked tours of a high level',
    { isRanked: true, isChecked: true, unchecked: 2 },
    'unchecked tours of level 4 and 5 come last',
  ],
  ['no others', { isRanked: true, isChecked: true, unchecked: 3 }, ''],
  [
    'no match, as their conditions were not read',
    { tours: 0, isDayCut: true, unknownSnow: 2 },
    'not all conditions of this day could be read · 2 hidden, since their snow is not known',
  ],
])('a list with %s tells what it lacks', (_, own, text) => {
  expect(omissions({ ...status, ...own })).toBe(text);
});

const place = { name: 'Gossensaß', lon: 11.4, lat: 46.9 };

test.each<[string, Partial<ListStatus>, string]>([
  ['around a place of the map', { scope: 'place', place }, 'none within 50 km of Gossensaß'],
  ['near the reader', { scope: 'near', hasPosition: true }, 'none near you'],
  ['on screen, where no position is known', { scope: 'near' }, 'none on screen'],
])('a name that nothing has %s says so', (_, own, text) => {
  // Only the part in brackets is compared. Without a position, "near" falls back to the screen.
  expect(placeAndDay({ ...status, isWidened: true, ...own })).toContain(`(${text})`);
});
