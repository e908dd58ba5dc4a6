/*
 * Pins down the wording, the season statistics and the window arithmetic behind a station card, by
 * plain function calls without a DOM. The statistics start from one observed, graded day and
 * override single fields, so a day that is wrongly let in changes a count or a mean. The window
 * tests also cover clamping at both ends.
 */
import { expect, test } from 'vitest';
import { dayAt, daysInView, dayX, homeStart, slotsOf, ticks } from './chart-window.ts';
import {
  biasWords,
  convDepth,
  conversionNote,
  errorWords,
  type StationDay,
  seasonNumbers,
} from './season-day.ts';

test('errors and leanings are put in words', () => {
  expect([0.4, -0.5, 12].map(errorWords)).toEqual([
    'Model matches the mast',
    'Model 1 cm too shallow',
    'Model 12 cm too deep',
  ]);
  expect([-0.3, 0.5, -2].map(biasWords)).toEqual([
    'no lean',
    'model too deep',
    'model too shallow',
  ]);
  expect(convDepth({ mod: 10, cv: 15 })).toBe(0);
});

const day = (more: Partial<StationDay>): StationDay => ({
  date: '2027-01-01',
  any: true,
  file: true,
  forecast: false,
  obs: 50,
  mod: 60,
  cv: 0,
  ec: null,
  er: null,
  ...more,
});

test('numbers of a season count only days with the error that is told', () => {
  // Only the first and third days have an ec that counts: (4 − 8) / 2 = −2 and (4 + 8) / 2 = 6.
  // The values of 100 would stand out if the silent or the forecast day slipped in. The raw
  // numbers use er and so gain the second day.
  const days = [
    day({ ec: 4, er: 10 }),
    day({ er: -20 }),
    day({ ec: -8, er: 2 }),
    day({ ec: 100, er: 100, obs: null }),
    day({ ec: 100, er: 100, forecast: true }),
  ];
  const { key, season, raw } = seasonNumbers(days);
  expect([key, season]).toEqual(['ec', { n: 2, bias: -2, mae: 6 }]);
  expect(raw.n).toBe(3);
  const rawOnly = Array.from({ length: 9 }, (_, i) => day({ er: i }));
  expect(seasonNumbers(rawOnly).last).toEqual({ n: 7, bias: 5, mae: 5 });
});

test('numbers wait for the files of their days', () => {
  const season = Array.from({ length: 12 }, (_, i) => day({ rel: i - 12, ec: i }));
  season[9] = { ...season[9], obs: null };
  const without = (...unread: number[]) =>
    seasonNumbers(
      season.map((each, i) => (unread.includes(i) ? { ...each, missing: 'unread' } : each)),
    );
  expect([without().season?.n, without().last?.n]).toEqual([11, 7]);
  // The mast sent nothing on one of the seven days that are read.
  const { season: all, last, graded } = without(0, 4);
  // Place 0 is unread, which withholds the season's numbers. Places 5 to 11 are read, and without
  // the silent 9 six remain.
  expect([all, last?.n, graded.length]).toEqual([null, 6, 6]);
  expect([without(6).last, without(6).graded]).toEqual([null, []]);
  const lost = season.map((each) => ({ ...each, file: false, missing: 'lost' as const }));
  expect(seasonNumbers(lost)).toMatchObject({ season: null, last: null });
  // One file came, in which the mast is silent.
  expect(seasonNumbers([day({ obs: null }), ...lost]).season?.n).toBe(0);
});

test.each([
  ['BOOSTER, 9 winters', 12, /fitted to this mast/],
  [undefined, 12, /^$/],
  ['', null, /has none/],
  ['<b>other</b>', 3, /^The file says “<b>other<\/b>”\.$/],
])('the conversion %s is explained', (conversion, cm, words) => {
  const station = { id: 'a', network: 'n', lat: 47, lon: 11, product: '' };
  expect(conversionNote({ ...station, conversion, point_conversion_cm: cm })).toMatch(words);
});

test('the window opens on the shown day, unless that is long past', () => {
  // The anchor stands round(0.72 × 28) = 20 slots in, so 85 gives 65. Then 40 is over 14 days from
  // today, so 90 anchors and gives 70. Last, 99 − 20 = 79 is cut to 100 − 28 = 72.
  expect(homeStart(100, 28, 90, 85)).toBe(65);
  expect(homeStart(100, 28, 90, 40)).toBe(70);
  expect(homeStart(100, 28, 90, 99)).toBe(72);
  expect([slotsOf(5, '1 week'), slotsOf(100, 'Season')]).toEqual([7, 100]);
  expect([homeStart(5, 7, 4, 3), homeStart(100, 100, 90, 85)]).toEqual([0, 0]);
  // A graded week, today and tomorrow.
  expect(daysInView(homeStart(100, 9, 96, 95), 9)).toEqual([89, 98]);
});

test('a pointer finds the day that is drawn under it', () => {
  const view = { W: 300, start: 3.4, slots: 28 };
  for (const at of [4, 17, 30]) expect(dayAt(dayX(at, view), view, 100)).toBe(at);
  expect([dayAt(-500, view, 100), dayAt(5000, view, 20)]).toEqual([0, 19]);
});

test('grid lines are round in the length that the reader declared', () => {
  expect(ticks(100, 1)).toEqual([0, 50, 100]);
  expect(ticks(228, 1)).toEqual([0, 100, 200]);
  // 100 cm are about 39.4 inches: lines at 0 and 20 inches, returned in centimetres.
  expect(ticks(100, 2.54)).toEqual([0, 20 * 2.54]);
});
