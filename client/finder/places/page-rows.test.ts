/*
 * Checks whose record speaks for a row of tours: a proposable one by its score, then one listed
 * but not proposable, then one not listed, and last an absent one.
 */
import { expect, test } from 'vitest';
import { ABSENT } from '../core/day-records.ts';
import type { TourDayRecord } from '../core/tour-day.ts';
import { bestRecord } from './page-rows.ts';

const LISTED = { score: 60, listed: true, why: '', src: 'bulletin', l: 3 } as const;
const DAY: Readonly<Record<string, TourDayRecord>> = {
  absent: ABSENT,
  rejected: { ...LISTED, score: 0, listed: false, why: 'avalanche' },
  unchecked: { ...LISTED, score: 90, l: 4, checkedBy: 'none' },
  poor: { ...LISTED, score: 10 },
  good: LISTED,
};

test.each([
  [['absent', 'unchecked', 'poor', 'good'], 'good'],
  [['absent', 'rejected', 'unchecked'], 'unchecked'],
  [['unknown', 'absent', 'rejected'], 'rejected'],
  [['unknown', 'absent'], 'absent'],
])('of %j, a summit tells the day of the one that is %s', (tours, best) => {
  // An id missing from DAY gives undefined, which is passed over, so even an absent record wins
  // against it.
  const record = bestRecord(
    tours.map((id) => ({ id })),
    { recordOf: (id) => DAY[id] },
  );
  expect(record).toBe(DAY[best]);
});
