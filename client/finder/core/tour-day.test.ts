import { expect, test } from 'vitest';
import { type TourDayRecord, withLevel } from './tour-day.ts';

const RANKED = { score: 60, listed: true, why: '', src: 'bulletin', l: 3, cm: 0 } as const;

test('the ranking is never lowered, and what it measured for a lesser danger calms nobody', () => {
  const along = (level: number, more: Partial<TourDayRecord> = {}) =>
    withLevel({ ...RANKED, ...more }, level);
  expect([along(2), along(3)]).toEqual([RANKED, RANKED]);
  expect(along(4)).toEqual({ ...RANKED, l: 4, cm: null, checkedBy: 'bulletin', isRaised: true });
  // An estimate gives way to a bulletin that has come since.
  expect(along(3, { src: 'estimate' })).toMatchObject({
    cm: null,
    checkedBy: 'estimate',
    isRaised: false,
  });
  expect(along(4, { absent: true })).toEqual({ ...RANKED, absent: true });
});
