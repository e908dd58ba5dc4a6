import { expect, test } from 'vitest';
import { glassKind } from './kinds.ts';

/** Matches the parts of a selector list that are given as the element's own. */
const element = (...own: string[]) => ({
  matches: (selector: string) =>
    own.some((each) => selector.split(/,\s*(?![^(]*\))/).includes(each)),
});

test.each([
  ['#menuBtn', true, 1, true],
  ['#menuBtn', false, 1, true],
  ['#bubble', false, 0.5, true],
  ['#datePill', true, 0.5, true],
  ['#readout', false, 0.5, false],
  ['#legend > .lg-under', false, 0.5, false],
  ['#legend > .lg-under', true, 1, true],
  ['#mapctl button', true, 1, true],
  ['#mapctl button', false, 0, false],
  ['#search', false, 0, false],
])('%s, on a phone: %s, bends by %d', (id, isPhone, refract, disperse) => {
  expect(glassKind(element(id), isPhone)).toEqual({ refract, disperse });
});
