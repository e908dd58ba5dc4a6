/*
 * Reads mapped seasons on a given day and compares the whole text. Of `today` only month and day
 * count, whatever its year, and the last day of a season still counts as open: 10 May.
 */
import { expect, test } from 'vitest';
import { seasonText } from './hut-season.ts';

// The last three rows are no plain list of seasons, for a weekday, a date that does not exist and
// free words, and come back as mapped.
test.each([
  ['Jun 15-Sep 25', '2027-08-01', '15 June to 25 September'],
  ['Jun 15-Sep 25', '2026-12-25', 'closed today · 15 June to 25 September'],
  ['Mar 1-May 10, Jun 20-Sep 30', '2028-05-10', '1 March to 10 May, 20 June to 30 September'],
  ['Dec 20-Apr 15', '2026-12-25', '20 December to 15 April'],
  ['Feb; Jul 1-10', '2027-01-31', 'closed today · 1 February to 28 February, 1 July to 10 July'],
  ['Jun-Sep: 08:00-20:00', '2027-08-01', '1 June to 30 September (08:00–20:00)'],
  ['Jun 15-Sep 25 Mo-Su 00:00-24:00', '2027-08-01', '15 June to 25 September'],
  ['Jun-Sep: Sa,Su', '2027-08-01', 'Jun-Sep: Sa,Su'],
  ['Feb 31-Mar 2', '2027-08-01', 'Feb 31-Mar 2'],
  ['im Sommer', '2027-08-01', 'im Sommer'],
])('the season "%s" reads on %s: %s', (mapped, today, text) => {
  expect(seasonText(mapped, today)).toBe(text);
});
