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
  expect([viennaDay(summerNight), viennaMinutes(summerNight)]).toEqual(['2026-07-15', 30]);
  const newYear = Date.parse('2026-12-31T22:59:59Z');
  expect([viennaDay(newYear), viennaMinutes(newYear)]).toEqual(['2026-12-31', 1439]);
});

test('clock texts wrap around midnight, and days carry', () => {
  expect([-10, 1440, 59.6, 570].map(hhmm)).toEqual(['23:50', '00:00', '01:00', '09:30']);
  expect(advanceDay('2026-12-31', 1)).toBe('2027-01-01');
  expect(advanceDay('2026-03-01', -1)).toBe('2026-02-28');
});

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

// Worked example 25.a/13.b style references: solstice and equinox noons follow from the obliquity.
test('the sun stands where almanacs have it', () => {
  const noonHeight = (day: string, lat: number) => {
    let best = { az: 0, el: -90 };
    for (let minute = 600; minute < 840; minute++) {
      const sun = sunPosition(Date.parse(`${day}T00:00:00Z`) + minute * 60_000, lat, 0);
      if (sun.el > best.el) best = sun;
    }
    return best;
  };
  const winter = noonHeight('2026-12-21', 47);
  expect(winter.el).toBeCloseTo(90 - 47 - 23.436, 1);
  expect(winter.az).toBeCloseTo(180, 0);
  expect(noonHeight('2026-06-21', 47).el).toBeCloseTo(90 - 47 + 23.436, 1);
  // Innsbruck, 20 January: sunrise 7:52, sunset 16:58 by almanac (with 0.83 degrees of refraction and radius).
  const horizon = (minutes: number) =>
    sunPosition(viennaInstant('2027-01-20', minutes), 47.27, 11.4).el;
  expect(horizon(7 * 60 + 52)).toBeCloseTo(-0.83, 0);
  expect(horizon(16 * 60 + 58)).toBeCloseTo(-0.83, 0);
});
