/*
 * Checks that a full moon is counted to the night it falls in, named by the evening's date.
 */
import { expect, test } from 'vitest';
import { advanceDay } from '../../core/days/vienna-clock.ts';
import { fullMoonNight, nextFullMoonNight } from './moon-nights.ts';

test('each moon is full in one night of the season, under the date of its evening', () => {
  // 212 days run from 1 October to 30 April.
  const season = Array.from({ length: 212 }, (_, day) => advanceDay('2026-10-01', day));
  const nights = season.filter(fullMoonNight);
  expect(nights).toHaveLength(7);
  // Full on the 24th at about 02:20.
  expect(nights).toContain('2026-12-23');
});

// In the early morning the night just past still counts; by 11:00 UTC the next one does.
test.each([
  ['2026-12-20T12:00Z', '2026-12-23'],
  ['2026-12-24T06:00Z', '2026-12-23'],
  ['2026-12-24T11:00Z', '2027-01-22'],
])('at %s the next night of full moon is %s', (now, night) => {
  expect(nextFullMoonNight(Date.parse(now))).toBe(night);
});
