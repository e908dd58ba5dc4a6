/*
 * Checks both answers that an address gives: whether it names a view, and whether the page opens
 * over the whole range. `URL` splits each row into the query and path that the two functions take.
 */
import { expect, test } from 'vitest';
import { namesView, wantsOverview } from './named-view.ts';

// `area` and `page` name a view yet open from afar, since `wantsOverview` leaves them out of its
// keys.
test.each([
  ['/', { isNamed: false, fromFarOut: true }],
  ['/?layer=snow&region=pyrenees&date=2027-01-20', { isNamed: false, fromFarOut: true }],
  ['/?overview=0', { isNamed: false, fromFarOut: false }],
  ['/?d=9000', { isNamed: true, fromFarOut: false }],
  ['/?d=9000&overview=1', { isNamed: true, fromFarOut: true }],
  ['/?place=vent', { isNamed: true, fromFarOut: false }],
  ['/?area=solden', { isNamed: true, fromFarOut: true }],
  ['/?page=tirol/hut:n12', { isNamed: true, fromFarOut: true }],
  ['/tour/habicht', { isNamed: true, fromFarOut: false }],
])('%s leads to a view, and opens over the whole range: %o', (address, expected) => {
  const { searchParams, pathname } = new URL(address, 'https://brelkan.example');
  const found = {
    isNamed: namesView(searchParams, pathname),
    fromFarOut: wantsOverview(searchParams, pathname),
  };
  expect(found).toEqual(expected);
});

// `overview=1` is read before the phone flag, so it wins.
test.each([
  ['', false],
  ['overview=1', true],
])('a phone opened with "%s" starts over the whole range: %s', (query, wants) => {
  expect(wantsOverview(new URLSearchParams(query), '/', { phone: true })).toBe(wants);
});
