/*
 * Checks the conversions between instants and Vienna's wall clock, above all around clock changes
 * and midnight, then the texts for times and the sun's position against published examples.
 */
import { expect, test } from 'vitest';
import { sunPosition } from './sun-position.ts';
import {
  advanceDay,
  hhmm,
  parseSunParam,
  sunParam,
  viennaDay,
  viennaInstant,
  viennaMinutes,
} from './vienna-clock.ts';

// In the March row, 02:30 read as UTC already has the summer offset of 2 hours. That leads to
// 00:30 UTC, where the offset is still 1 hour, and so to 01:30 UTC. 1440 is the next midnight, and
// 719.6 is rounded to noon.
test.each([
  ['2027-01-20', 600, '2027-01-20T09:00:00Z'],
  ['2026-07-01', 0, '2026-06-30T22:00:00Z'],
  ['2026-03-29', 150, '2026-03-29T01:30:00Z'], // does not exist: 03:30 on the clock
  ['2026-10-25', 150, '2026-10-25T01:30:00Z'], // comes twice: the later one
  ['2026-12-31', 1440, '2026-12-31T23:00:00Z'],
  ['2026-12-31', 719.6, '2026-12-31T11:00:00Z'],
])('%s, %d minutes after midnight in Vienna', (day, minutes, instant) => {
  expect(new Date(viennaInstant(day, minutes))).toEqual(new Date(instant));
});

test('an instant has its Vienna date and minutes, whatever the season', () => {
  const summerNight = Date.parse('2026-07-14T22:30:59Z');
  // 22:30:59 UTC is 00:30:59 in summer, so the date moves on and the seconds are dropped.
  expect([viennaDay(summerNight), viennaMinutes(summerNight)]).toEqual(['2026-07-15', 30]);
  const newYear = Date.parse('2026-12-31T22:59:59Z');
  expect([viennaDay(newYear), viennaMinutes(newYear)]).toEqual(['2026-12-31', 1439]);
});

test('clock texts wrap around midnight, and days carry', () => {
  expect([-10, 1440, 59.6, 570].map(hhmm)).toEqual(['23:50', '00:00', '01:00', '09:30']);
  expect(advanceDay('2026-12-31', 1)).toBe('2027-01-01');
  expect(advanceDay('2026-03-01', -1)).toBe('2026-02-28');
});

// Minutes need two digits, which is why "930" can only split into 9 and 30 and "12:5" is refused.
test.each([
  ['0930', 570],
  ['930', 570],
  ['9:30', 570],
  ['2359', 1439],
  ['2400', undefined],
  ['0960', undefined],
  ['12:5', undefined],
  ['', undefined],
  [null, undefined],
])('the address names the time %s', (text, minutes) => {
  expect(parseSunParam(text)).toBe(minutes);
  if (minutes !== undefined) expect(parseSunParam(sunParam(minutes))).toBe(minutes);
});

// From the pole the elevation equals the declination at any hour, so that row leaves the azimuth
// unchecked.
test.each([
  // The declination of example 25.a of the "Astronomical Algorithms", seen from the pole.
  ['1992-10-13T00:00:00Z', 90, 0, undefined, -7.785],
  // The worked example of the US solar position algorithm (NREL, 2003), less its refraction.
  ['2003-10-17T19:30:30Z', 39.7425, -105.1786, 194.34, 39.872],
])('the sun at %s from %d, %d stands where almanacs have it', (instant, lat, lon, az, el) => {
  const sun = sunPosition(Date.parse(instant), lat, lon);
  expect(sun.el).toBeCloseTo(el, 2);
  if (az !== undefined) expect(sun.az).toBeCloseTo(az, 2);
});
