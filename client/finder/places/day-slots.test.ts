/*
 * Lays a network's own file of a day over the ranking's table, then checks the short texts that
 * entries become. An empty text stands for what nobody knows, so a known 0 must stay a text.
 */
import { expect, test } from 'vitest';
import { daySlots, waySnow } from './day-slots.ts';
import { bestEntry, dayTable } from './day-table.ts';

/**
 * Columns are found by name, so those left out here, such as new5_cm, come out null. Row c is no
 * array and is skipped.
 */
const RANKING = {
  fields: ['st', 'score', 'avy_lvl', 'new1_cm', 'new3_cm', 'depth_cm'],
  tours: {
    a: ['listed', 50, 2, null, 30, 120],
    b: ['avalanche', 77, 3, 5, null, 90],
    c: 'cut off',
  },
};

test("a network's own day lies over the ranking, which keeps what it lacks", () => {
  // For a, 48 replaces 50 and new_cm fills a null, while new3_cm stays 30; e is no record and adds
  // no key.
  const day = dayTable(RANKING, { a: { score: 48, new_cm: 10 }, d: { score: 60 }, e: null });
  expect(day?.get('a')).toMatchObject({
    ...{ score: 48, new_cm: 10, new3_cm: 30, depth_cm: 120, listed: true },
  });
  expect(day?.get('b')).toMatchObject({ score: null, listed: false, why: 'avalanche' });
  expect([...(day?.keys() ?? [])]).toEqual(['a', 'b', 'd']);
  // Without a score, b ranks at minus infinity, and x has no entry, so 60 beats 48.
  expect(bestEntry([{ id: 'b' }, { id: 'a' }, { id: 'd' }, { id: 'x' }], day)?.score).toBe(60);
  expect([dayTable(null, null), dayTable('x', [])]).toEqual([null, null]);
});

test('a slot is empty only when nobody knows', () => {
  const values = (entry: Parameters<typeof daySlots>[0]) =>
    daySlots(entry).map(({ value }) => value);
  expect(values({ score: 0, new_cm: 0, new5_cm: 7, avy_level: 3 })).toEqual([
    '0',
    '7 cm',
    'avalanche 3',
  ]);
  expect(values({ score: null, new5_cm: 7.5 })).toEqual(['', '8 cm', '']);
  expect(values(null)).toEqual(['', '', '']);
  const flagged = { listed: false, why: 'avalanche', avy_level: 2 };
  expect(values(flagged)).toEqual(['', '', 'avalanche 2 (flagged)']);
});

// The shortest span with fresh snow is told: 4 cm in 3 days goes before 9 cm in 5.
test.each<[NonNullable<Parameters<typeof waySnow>[0]>, string]>([
  [
    { depth_cm: 119.6, new_cm: 0, new5_cm: 7, carry_m: 0 },
    '120 cm base · 7 cm new snow in 5 days · ski from start',
  ],
  [{ new3_cm: 4, new5_cm: 9, carry_m: 450 }, '4 cm new snow in 3 days · 450 m carry'],
  [{ new_cm: 0, avy_level: 2 }, '0 cm new snow in one day · avalanche 2'],
  [{ listed: false, why: 'avalanche', avy_level: 3 }, 'avalanche 3 (flagged)'],
  [{}, ''],
])('the snow on a way: %j', (entry, words) => {
  expect(waySnow(entry)).toBe(words);
});
