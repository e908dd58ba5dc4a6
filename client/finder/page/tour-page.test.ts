import { expect, test } from 'vitest';
import { detailsFile } from '../../tour/photos/route-details.ts';
import type { FinderTour } from '../core/finder-tour.ts';
import type { TourDayRecord } from '../core/tour-day.ts';
import { conditionsOf, twinOf } from './conditions.ts';
import { numbersOf } from './numbers.ts';
import { routeDescription } from './route-description.ts';
import { otherDescents, waysDownOf, wayUp } from './ways.ts';

test('names only the numbers that a tour has', () => {
  const known = { asc: 1240, fun_lo: 1800, fun_hi: 2400, d: 2, dsrc: 'terrain', smax: 38 };
  expect(numbersOf(known as FinderTour)).toEqual([
    ['Climb', '1,240\u00a0m'],
    ['Skiing at', '1,800\u2060–\u20602,400\u00a0m'],
    ['Steepest', '38°'],
    ['Terrain', 'moderate (by the slope of its track)'],
  ]);
  expect(numbersOf({ asc: 0, effort_h: null, d: 0, len: null } as FinderTour)).toEqual([]);
});

const LISTED: TourDayRecord = { listed: true, score: 41.5, why: '', src: 'bulletin', l: 2, cm: 0 };
const UNLISTED: TourDayRecord = { listed: false, score: 0, why: '', src: 'none', dmean: 80 };

test.each<[Partial<TourDayRecord>, object]>([
  [
    { new3: 12, new1: 4, dmean: 95, carry: 0 },
    { score: '42', avalanche: { cls: 'ok' } },
  ],
  [{ cm: null }, { levels: { level: 2 }, avalanche: { cls: 'mid', text: '' } }],
  [
    { cm: 150, note: 'Steep at the top.' },
    {
      avalanche: {
        cls: 'warn',
        text: '150 m of 30°+ in the problem zones · Steep at the top.',
      },
    },
  ],
  [{ new5: 30, carry: 1240 }, { snow: '30 cm new snow in 5 days · 1.2 km carry' }],
])('tells of a listed tour with %o', (more, view) => {
  expect(conditionsOf({ ...LISTED, ...more }, null)).toMatchObject(view);
});

test('where the line meets another danger than the ranking went by, both are told', () => {
  const along = { level: 3, halves: [] };
  expect(conditionsOf(LISTED, null, along)).toMatchObject({
    levels: along,
    avalanche: { text: 'level 2 · no 30°+ in the problem zones' },
  });
});

test.each([
  [{}, /, filtered by the avalanche bulletin\. Not/],
  [{ src: 'estimate' }, /, filtered by an estimate .+, not by a bulletin\. Not/],
  [{ checkedBy: 'none' }, /, not checked against the avalanche bulletin\. Not/],
  [{ isRaised: true }, /, not checked against the avalanche bulletin\. Not/],
] as const)('tells against what a tour was checked: %o', (more, words) => {
  expect(conditionsOf({ ...LISTED, ...more }, null).basis).toMatch(words);
});

test.each([
  ['', "Not on today's list", null],
  ['not listed', "Not on today's list", null],
  ['near-duplicate of t-12', "Not on today's list: nearly the same as another tour", 't-12'],
  ['avalanche', "Not on today's list: avalanche", null],
])('tells why a tour is not listed: "%s"', (why, refusal, twin) => {
  expect(twinOf({ ...UNLISTED, why })).toBe(twin);
  const none = { score: null, levels: null, avalanche: null, basis: null };
  const view = { ...none, refusal, snow: '80 cm mean depth' };
  expect(conditionsOf({ ...UNLISTED, why }, null)).toEqual(view);
});

test('tells the way up step by step, and what is known of each way down', () => {
  const up = [
    { kind: 'lift', a_n: 'Valley', b_n: 'Top station', len: 2400, asc: 900 },
    17,
    { a: 'fork:1', b_n: 'Summit', len: 3200 },
  ];
  expect(wayUp(up)).toEqual({
    steps: [
      { from: 'Valley', about: 'by lift · 2.4 km · 900 m up', isLift: true },
      { from: 'fork:1', about: '3.2 km', isLift: false },
    ],
    end: 'Summit',
  });
  expect(wayUp([1, 2]).steps).toEqual([]);

  const down = [
    {
      fun_m: 1100,
      to_n: 'Valley',
      via_n: ['Hut', 'Wood'],
      evidence: ['retrace'],
      records: [1, 2, 3],
    },
    null,
    { evidence: ['recorded', 'retrace'], records: 1 },
  ];
  expect(waysDownOf({ down })).toEqual([
    {
      title: '1,100 m of skiing down to Valley via Hut, Wood',
      about: 'retraced along the climb · 3 records',
    },
    { title: 'Descent', about: 'no evidence · 1 record' },
  ]);
  expect(otherDescents({ other_descents: [{ to_n: 'Hut', evidence: 'constructor' }] })).toEqual([
    { title: 'down to Hut', about: 'no evidence' },
  ]);
});

test('reads what a community tells of a route, in both forms of its files', () => {
  expect([detailsFile(130), detailsFile('../x'), detailsFile(null)]).toEqual([
    'places/overlays/tourdetails/c2c/02.json',
    null,
    null,
  ]);
  const file = {
    '1': {
      rating: { global: 'AD', ski: '3.2' },
      text: 'Up.\n\nThen\ndown.',
      img: [['4711_ab.jpg', 'Ridge', 'Ana', 4], { id: 5, f: 'b.jpg' }, {}],
      outings: [{ d: '2027-01-02', q: 'good', c: 'Powder' }, {}, 'x'],
    },
    '2': { rating: 'ZS', outings: 7, last: '2027-01-05', cond: 'good' },
    '3': { outings: [{}, {}] },
  };
  expect(routeDescription(file, 1)).toMatchObject({
    grade: 'AD · ski 3.2',
    paragraphs: ['Up.', 'Then\ndown.'],
    photos: [
      { name: '4711_ab.jpg', title: 'Ridge' },
      { file: 'b.jpg', imageId: '5' },
    ],
    reports: [{ date: '2027-01-02', quality: 'good', comment: 'Powder' }],
    reportCount: 0,
  });
  expect(routeDescription(file, 2)).toMatchObject({ grade: 'ZS', reports: [], reportCount: 7 });
  expect(routeDescription(file, 3)?.reportCount).toBe(2);
  expect([routeDescription(file, 4), routeDescription(null, 1)]).toEqual([null, null]);
});
