import { expect, test } from 'vitest';
import { daySlots, waySnow } from './day-texts.ts';
import type { TourDayRecord } from './tour-day.ts';

const LISTED: TourDayRecord = { score: 0, listed: true, why: '', src: 'bulletin' };
const FLAGGED = { ...LISTED, listed: false, why: 'avalanche' };

test('a slot is empty only when nobody knows', () => {
  const values = (record: TourDayRecord | null) => daySlots(record).map(({ value }) => value);
  expect(values({ ...LISTED, new1: 0, new5: 7, l: 3 })).toEqual(['0', '7 cm', 'avalanche 3']);
  expect(values({ ...LISTED, unscored: true, new5: 7.5 })).toEqual([
    '',
    '8 cm',
    'Avalanche danger unknown',
  ]);
  expect(values(null)).toEqual(['', '', '']);
  expect(values({ ...FLAGGED, l: 2 })).toEqual([
    "Not on today's list: avalanche",
    '',
    'avalanche 2',
  ]);
});

test.each<[Partial<TourDayRecord>, string]>([
  [
    { dmean: 119.6, new1: 0, new5: 7, carry: 0 },
    '120 cm base · 7 cm new snow in 5 days · ski from start · Avalanche danger unknown',
  ],
  [
    { new3: 4, new5: 9, carry: 450 },
    '4 cm new snow in 3 days · 450 m carry · Avalanche danger unknown',
  ],
  [{ new1: 0, l: 2 }, '0 cm new snow in one day · avalanche 2'],
  [{ ...FLAGGED, l: 3 }, "Not on today's list: avalanche · avalanche 3"],
  // Our own word is told as such, and so is a danger that came after the check.
  [{ l: 2, src: 'estimate' }, 'avalanche: estimate 2'],
  [{ l: 3, isRaised: true }, 'avalanche 3 (tour not checked)'],
  // What a row praises, it also warns of; "at least" tells that the check is older than the danger.
  [{ l: 3, cm: 400 }, 'avalanche 3 · 400\u00a0m of 30°+ in the problem zones'],
  [
    { l: 4, cm: 400, isRaised: true },
    'avalanche 4 · at least 400\u00a0m of 30°+ in the problem zones',
  ],
  [{ l: 2, cm: 0 }, 'avalanche 2'],
  [{}, ''],
])('the snow on a way: %j', (record, words) => {
  expect(waySnow({ ...LISTED, ...record })).toBe(words);
});
