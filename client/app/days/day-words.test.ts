/*
 * Checks the words that the page finds for a day: the pill's status, the labels of the depth
 * scale, and what the menu says of the corrected forecast. It also checks which published day is
 * offered in place of an empty one. Most cases give only what differs from a plain day or a plain
 * set of facts.
 */
import { expect, test } from 'vitest';
import type { DayRow } from '../../forecast/records.ts';
import { depthLabel } from '../layers/depth-label.ts';
import { nearestPublished } from './day-notice.ts';
import { dayRow } from './fake-forecast.ts';
import { type DayGap, pillWords } from './pill-words.ts';
import { treeDescription, treeStatus } from './tree-words.ts';

const DAY = '2027-01-20';
const entry = (run: string, lead_h: number) => ({ run, lead_h, path: 'p' });
/**
 * Spread over dayRow's defaults, which otherwise make a published day with a fine entry.
 */
const NONE = { any: false, fine: undefined };

test.each<[Partial<DayRow>, string, boolean, DayGap?]>([
  [{ fine: entry('2027012012', 0) }, 'evening run (12 UTC)', false],
  [{ rel: 1, fine: entry('2027012000', 36) }, 'morning run (00 UTC) · 36 h ahead', false],
  [{ fine: undefined, coarse: entry('new', 0) }, 'unknown run', false],
  [{ rel: -3 }, 'archive', false],
  [{ rel: -3, ...NONE }, 'nothing published for this day', true],
  [{ rel: 2, ...NONE }, 'forecast being prepared', true],
  [{ rel: -3 }, 'nothing published for this day', true, 'missing'],
  [{ rel: 0 }, 'forecast being prepared', true, 'missing'],
  [{ rel: 2, ...NONE }, 'no connection', true, 'unheard'],
])('of a day with %o the pill says "%s"', (more, status, isWarning, gap) => {
  // Compares the status and the warning alone; other fields of the words may differ.
  expect(pillWords(dayRow(DAY, more), gap)).toMatchObject({ status, isWarning });
});

test('the nearest day with a forecast is the earlier of two, and one whose files are there', () => {
  const rows = [true, true, false, false, true, true].map((any, day) =>
    dayRow(`2027-01-0${day + 1}`, { any }),
  );
  // The fifth day is listed as published but its files are missing, so it has to be passed over.
  const badDays = new Set(['2027-01-05']);
  const nearest = (index: number) => nearestPublished({ rows, badDays }, index);
  // The search starts one day away and never looks at the index itself: from 5 it passes 4, which
  // is bad, then 3 and 2, and ends at 1.
  expect([nearest(2), nearest(3), nearest(5)]).toEqual([1, 1, 1]);
  expect(nearestPublished({ rows: rows.slice(2, 4), badDays }, 0)).toBe(-1);
});

test.each([
  [0.9, [0, 0.45, 0.9], ['0 cm', '45 cm', '90 cm']],
  [1.5, [0, 0.75, 1.5], ['0 m', '0.8 m', '1.5 m']],
])('a scale up to %d m', (topM, depths, labels) => {
  // The top of the scale picks the unit for all its labels: 0.9 gives whole centimetres, 1.5 gives
  // metres, where 0.75 is rounded to 0.8.
  expect(depths.map(depthLabel(topM))).toEqual(labels);
});

const PLAIN = { info: {}, ageH: 2, isWanted: true, isDayCorrected: null };

// Whole days are counted, so 40 hours are 1 day. A date that cannot be read gives no text.
test.each([
  [{ info: { stations_through: '2027-01-19' } }, 'Stations through Tue 19 Jan'],
  [{ info: { stations_through: '2027-99-99' } }, ''],
  [{ ageH: 40 }, 'not updated for 1 day: days it has not caught up show the plain forecast'],
  [{ ageH: Infinity }, 'age unknown: days it has not caught up show the plain forecast'],
  [{ info: null, isWanted: false }, ''],
  [{ isDayCorrected: false }, 'This day: plain forecast (no station-corrected version)'],
])('of a corrected forecast with %o the menu says "%s"', (facts, words) => {
  expect(treeStatus({ ...PLAIN, ...facts })).toBe(words);
});

test("the corrected forecast describes itself in the page's language, or leaves that to the page", () => {
  // Italian is only a space and French is absent; both count as no description.
  const info = { description: { de: 'Mit Stationen', en: 'With stations', it: ' ' } };
  const languages = ['de', 'fr', 'it'].map((language) => treeDescription(info, language));
  expect(languages).toEqual(['Mit Stationen', undefined, undefined]);
  expect(treeDescription({ description: 'text' }, 'en')).toBeUndefined();
});
