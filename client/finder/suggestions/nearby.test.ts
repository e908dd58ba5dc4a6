import { expect, test } from 'vitest';
import type { LonLat } from '../../geo/lon-lat.ts';
import { dayTable } from '../core/day-records.ts';
import type { GraphTourRow } from '../places/graph-rows.ts';
import { followView, nearShared, nearTours } from './nearby.ts';

const HERE: LonLat = [11, 47];
/** So many kilometres to the north. */
const north = (km: number): LonLat => [11, 47 + km / 111.195];
const tour = (id: string, km: number) => {
  const [lon, lat] = north(km);
  return { id, name: id, lon, lat } as GraphTourRow;
};

test('suggests what is near and not taken off the list for its danger, with the day’s score', () => {
  const day = dayTable(
    {
      fields: ['st', 'score', 'avy_lvl'],
      tours: {
        scored: ['listed', 60, 3],
        high: ['listed', 90, 4],
        dangerous: ['avalanche'],
        twin: ['near-duplicate'],
      },
    },
    null,
  );
  const unlisted = tour('unlisted', 3);
  const tours = [
    tour('scored', 29.9),
    tour('high', 4),
    tour('dangerous', 1),
    tour('twin', 2),
    tour('far', 30.1),
  ];
  const near = (isChecked: boolean) =>
    nearTours([...tours, unlisted], day, HERE, isChecked).map(({ id, score }) => [id, score]);
  expect(near(true)).toEqual([
    ['scored', 60],
    ['high', 90],
    ['twin', null],
  ]);
  // Nobody has checked it against such danger: it leads nothing.
  expect(near(false)).toContainEqual(['high', null]);
  expect(nearTours([unlisted], day, HERE, true)).toHaveLength(1);
  const shared = [null, north(9), north(2), north(31)].map((at, i) => ({
    name: `${i}`,
    slug: `${i}`,
    at,
  }));
  expect(nearShared(shared, HERE).map(({ name }) => name)).toEqual(['2', '1', '0']);
});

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
