import { expect, test } from 'vitest';
import type { DrawnTour } from './finder-tables.ts';
import { conditionsOn } from './tour-conditions.ts';
import type { Spot } from './tour-profile.ts';

/** Much snow fell: level 3 before the main ridge, and 4 on it above the treeline. */
const DAY = '2026-12-25';

const spot = (region: string, heightM: number): Spot => ({
  region,
  heightM,
  slopeDeg: 20,
  octant: 0,
  oldShare: 1,
  newShare: 1,
});

test.each([
  ['its top alone', [spot('AT-S2', 2900)], 3, 'bulletin'],
  ['a ridge on the way', [spot('AT-S4', 2300), spot('AT-S2', 2900)], 4, 'bulletin'],
  ['the foot of that ridge', [spot('AT-S4', 1890), spot('AT-S2', 2900)], 3, 'bulletin'],
  ['ground that only the afternoon makes dangerous', [spot('IT-S1', 2000)], 4, 'bulletin'],
  ['ground that no service rates', [spot('IT-S2', 2900)], 3, 'estimate'],
  ['no region', [spot('', 2900)], null, 'none'],
])('a tour over %s has the highest level on its line', (_, up, level, src) => {
  const tour = { profile: { up, down: up.toReversed() } } as unknown as DrawnTour;
  expect(conditionsOn(DAY, true)(tour)).toMatchObject({ level, src });
});
