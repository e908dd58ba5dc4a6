/*
 * Checks the pure rules behind the suggestions: which tours lie near enough and may be proposed,
 * when a list tells something new, and from which view a move is measured. Places are set out due
 * north of one point, so a case can state its distance in kilometres. Day tables are built from
 * small rankings, and the proposals are made from these as in the panel.
 */
import { expect, test } from 'vitest';
import type { LonLat } from '../../geo/lon-lat.ts';
import { dayTable } from '../core/day-records.ts';
import { UNKNOWN_DANGER, withDanger } from '../core/tour-day.ts';
import type { GraphTourRow } from '../places/graph-rows.ts';
import { dayTold, followView, nearShared, nearTours, proposedTours } from './nearby.ts';

const HERE: LonLat = [11, 47];
/** So many kilometres to the north. */
const north = (km: number): LonLat => [11, 47 + km / 111.195];
const tour = (id: string, km: number) => {
  const [lon, lat] = north(km);
  return { id, name: id, lon, lat } as GraphTourRow;
};

// The distances straddle the radius of 30 km: 29.9 stays and 30.1 goes, which leaves eight of
// nine.
test('of the tours near by, those on the day’s list are suggested, with their scores', () => {
  const day = dayTable(
    {
      fields: ['st', 'score', 'avy_lvl', 'avy_src'],
      tours: {
        scored: ['listed', 60, 3, 'bulletin'],
        long: ['listed', 80, 1, 'bulletin'],
        unscored: ['listed', null, 2, 'bulletin'],
        unchecked: ['listed', 90, 4, 'none'],
        unrated: ['listed', 95, null, 'none'],
        dangerous: ['avalanche', null, 3, 'bulletin'],
        bare: ['too little snow', null, 1, 'bulletin'],
        far: ['listed', 99, 1, 'bulletin'],
      },
    },
    null,
  );
  const near = nearTours(
    [
      tour('scored', 29.9),
      { ...tour('long', 4), shape: 'multi_day' },
      tour('unscored', 4),
      tour('unchecked', 4),
      tour('unrated', 4),
      tour('dangerous', 1),
      tour('bare', 2),
      tour('unknown', 3),
      tour('far', 30.1),
    ],
    HERE,
  );
  expect(near).toHaveLength(8);
  // The proposals keep the order of the input; nothing is sorted here. A tour without a score gets
  // null, while one with an unknown danger is ranked 1000 lower, from 95 to -905. The tour of
  // several days is dropped for its shape, and "unknown" for having no record.
  expect(proposedTours(near, day).map(({ id, score }) => [id, score])).toEqual([
    ['scored', 60],
    ['unscored', null],
    ['unrated', -905], // nobody knows its danger
  ]);
  expect(proposedTours(near, null)).toEqual([]);
});

// The ranking holds an estimated level of 2. A level of 1 from elsewhere tells the same as 0, but
// a 2 changes the text although the number is the same.
test('a list is another once a bulletin has the level that was our estimate', () => {
  const ranking = { fields: ['st', 'avy_lvl', 'avy_src'], tours: { a: ['listed', 2, 'estimate'] } };
  const day = dayTable(ranking, null);
  const toldAt = (level: number) =>
    dayTold(
      proposedTours([tour('a', 1)], {
        has: () => true,
        get: (id) => withDanger(day?.get(id), { ...UNKNOWN_DANGER, level }),
      }),
    );
  expect(toldAt(1)).toBe(toldAt(0));
  expect(toldAt(2)).not.toBe(toldAt(0));
});

// Names are the indexes of the distances: 31 km falls outside the radius, while a tour without a
// place has no distance to fail by and is kept.
test('shared tours near by, those that lie nowhere last', () => {
  const shared = [null, north(9), north(2), north(31)].map((at, i) => ({
    name: `${i}`,
    slug: `${i}`,
    at,
  }));
  expect(nearShared(shared, HERE).map(({ name }) => name)).toEqual(['2', '1', '0']);
});

// The last column says where the returned view lies. After 2.9 km it is still the old one, so that
// small moves add up until they reach 3 km. A held flight moves the view along without a new list,
// and the day is compared before the hold is looked at.
test.each([
  ['a first view', null, 0, false, true, 0],
  ['a small move', '2027-01-20', 2.9, false, false, 0],
  ['a move', '2027-01-20', 3.1, false, true, 3.1],
  ['the flight to a picked tour', '2027-01-20', 20, true, false, 20],
  ['another day, though held', '2027-01-19', 0, true, true, 0],
])('%s', (_, lastDate, km, isHeld, isNew, fromKm) => {
  const last = lastDate === null ? null : { date: lastDate, at: HERE };
  const next = followView(last, { date: '2027-01-20', at: north(km) }, isHeld);
  expect(next).toEqual({ isNew, view: { date: '2027-01-20', at: north(fromKm) } });
});
