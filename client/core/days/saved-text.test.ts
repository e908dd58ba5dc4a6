/*
 * Checks the day word and the Vienna clock time of a saved copy; no site clock is set here, so
 * device times count unchanged.
 */
import { expect, test } from 'vitest';
import { savedText } from './saved-text.ts';

test.each([
  ['2027-01-20T05:07:00Z', '2027-01-20T22:59:00Z', 'today 06:07'],
  ['2027-01-19T23:30:00Z', '2027-01-20T09:00:00Z', 'today 00:30'],
  ['2027-01-19T22:30:00Z', '2027-01-20T09:00:00Z', 'yesterday 23:30'],
  // The day before this one had 23 hours.
  ['2027-03-28T16:40:00Z', '2027-03-28T22:10:00Z', 'yesterday 18:40'],
  ['2026-11-29T17:40:00Z', '2026-12-13T09:00:00Z', '29 Nov 18:40'],
])('a copy saved at %s reads at %s as "%s"', (saved, now, text) => {
  expect(savedText(Date.parse(saved), Date.parse(now))).toBe(text);
});

// 0 counts as unknown, just like `undefined`, and is not shown as a date in 1970.
test('a copy of unknown age says nothing', () => {
  expect([savedText(0), savedText(undefined)]).toEqual(['', '']);
});
