/*
 * Checks how a ranking's record of a tour, made against one danger level, is brought up to the
 * level known by now, and whether the tour may then be proposed. The records are variations of one
 * listed tour at level 3, run through `withDanger` and `mayPropose`; the last cases test
 * `alongLine`, which feeds a level read along the line into the known danger.
 */
import { expect, test } from 'vitest';
import {
  alongLine,
  mayPropose,
  type TourDayRecord,
  UNKNOWN_DANGER,
  withDanger,
} from './tour-day.ts';

const RANKED = { score: 60, listed: true, why: '', src: 'bulletin', l: 3, cm: 0 } as const;

test('the ranking is never lowered, and what it measured for a lesser danger calms nobody', () => {
  const along = (level: number, more: Partial<TourDayRecord> = {}) =>
    withDanger({ ...RANKED, ...more }, { ...UNKNOWN_DANGER, level });
  expect([along(2), along(3)]).toEqual([RANKED, RANKED]);
  // Level 4 exceeds the 3 that was checked, so the record counts as raised: its note is dropped,
  // and 0 m of steep ground turns into null, as it was measured in other zones.
  expect(along(4, { note: 'No steep slopes in the core zones of level 3.' })).toEqual({
    ...RANKED,
    l: 4,
    cm: null,
    checkedBy: 'bulletin',
    isRaised: true,
  });
  // An estimate gives way to a bulletin that has come since.
  expect(along(3, { src: 'estimate' })).toMatchObject({
    cm: null,
    checkedBy: 'estimate',
    isRaised: false,
  });
});

test.each<[string, boolean, Partial<TourDayRecord> | null, number?]>([
  ['is on the list of its day', true, {}],
  ['is in high danger, and was checked against it', true, { l: 4 }, 4],
  ['was checked in high danger before there was more of it', false, { l: 4 }, 5],
  ['was checked before the danger became high', false, {}, 4],
  ['is in no high danger on a day that nobody has checked', true, { checkedBy: 'none' }],
  ['is in high danger that nobody has checked', false, { l: 4, checkedBy: 'none' }],
  ['got its first bulletin after the check', false, { l: null, src: 'none' }, 4],
  ['was checked against a bulletin without a level', false, { l: null }, 4],
  ['is not on the list, however good its score', false, { listed: false, why: 'too little snow' }],
  ['has a day that nobody has read', false, null],
])('a tour that %s is proposed: %s', (_, isProposed, more, level) => {
  const record = more && { ...RANKED, ...more };
  expect(mayPropose(record, level)).toBe(isProposed);
  // Once `withDanger` has written the level into the record, `mayPropose` must answer the same
  // without being given it, which rests on `checkedBy` and `isRaised` being carried along.
  expect(mayPropose(withDanger(record, { ...UNKNOWN_DANGER, level: level ?? 0 }))).toBe(isProposed);
});

test.each([
  ['a low level says nothing of the end that nobody rates', { level: 2 }, 0],
  ['our estimate holds there too', { level: 2, isEstimate: true }, 2],
  ['one that is lower than at the other end does not', { level: 1, isEstimate: true }, 0],
  ['a higher level is told', { level: 3 }, 3],
])('along the line of a tour that is rated at one end alone, %s', (_, line, level) => {
  // The whole tour's level is 0, not known, and one end has 1. A bulletin's 2 only lifts
  // `atLeast`, so `level` stays 0, while an estimate of 2 exceeds 1 and becomes the level.
  const now = { ...UNKNOWN_DANGER, atLeast: 1 };
  expect(alongLine(now, line).level).toBe(level);
});
