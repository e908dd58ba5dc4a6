import { expect, test } from 'vitest';
import type { LineFeature, TourFeature } from '../lines/line-feature.ts';
import { difficultyStyle, TOUR_STYLE } from '../lines/line-style.ts';
import type { RouteSlopes } from '../lines/route-slopes.ts';
import { createPass } from '../passes/pass.ts';
import { pisteTeller, tourTeller } from './line-card.ts';
import { keepKnown, type LineReading } from './line-reading.ts';

const shape = { lon: new Float64Array(2), lat: new Float64Array(2) };
const run: LineFeature = {
  ...shape,
  id: 'run1',
  type: 'run',
  name: 'Talabfahrt',
  difficulty: 'easy',
  lift: '',
  sid: '',
  area: 'Sölden',
  k: '',
  ref: '',
  tunnel: false,
};
const tour: TourFeature = {
  ...run,
  area: '',
  s: 4,
  c: 12,
  av: 0,
  d: 2,
  dl: '',
  o: 1,
  h: 900,
  sw: 0,
  gid: '',
};

const flat: RouteSlopes = {
  samples: 100,
  coverage: 1,
  maxSlope: 24.4,
  steepShare: 0,
  nearest: Number.POSITIVE_INFINITY,
};
const read = (top: number, slopes: RouteSlopes | null = null): LineReading => ({
  facts: { feat: run, length: 1234, pieces: 3, top, bottom: 1400, drop: top - 1400 },
  slopes,
});

const plainPistes = {
  labelOf: () => 'Funicular (in a tunnel)',
  styleOf: ({ difficulty }: LineFeature) => difficultyStyle(difficulty),
  statusOf: () => null,
  pass: null,
  passStatus: () => null,
};
const pistes = pisteTeller(plainPistes, () => 0);
const tours = tourTeller({ labelOf: () => 'Ski tour route', styleOf: () => TOUR_STYLE });

test('a run, a lift and a tour each tell what they are', () => {
  expect(pistes.view(run, read(2000))).toMatchObject({
    title: 'Talabfahrt',
    subtitle: 'Easy run',
    numbers: [
      ['top', '2,000 m'],
      ['bottom', '1,400 m'],
      ['vertical drop', '600 m'],
      ['length', '1.23 km'],
    ],
    rows: [['ski area', 'Sölden']],
  });
  const tunnel: LineFeature = { ...run, type: 'lift', name: '', area: '', tunnel: true };
  expect(pistes.view(tunnel, read(Number.NaN))).toMatchObject({
    title: 'Funicular (in a tunnel)',
    numbers: [
      ['top station', '–'],
      ['bottom station', '1,400 m'],
      ['rise', '–'],
      ['length', '1.23 km'],
    ],
    note: expect.stringContaining('Runs in a tunnel'),
  });
  expect(tours.view({ ...tour, name: '' }, read(2300, flat))).toMatchObject({
    title: 'Unnamed ski tour route',
    subtitle: 'Mapped ski tour route · moderate',
    rows: [
      ['height gain', '900 m'],
      ['aspect', 'N'],
    ],
    credits: [{ text: 'Camptocamp, CC BY-SA 3.0', href: 'https://www.camptocamp.org/routes/12' }],
  });
  expect(
    ['skiroute', 'constructor', ''].map((difficulty) => pistes.words({ ...run, difficulty })[1]),
  ).toEqual(['Ski route', 'Run, difficulty not mapped', 'Run, difficulty not mapped']);
});

test('a run tells whether it is open, and what the chosen pass says of it', () => {
  const pass = createPass({
    id: 'card',
    name: 'Ötztal Card',
    season: '2026/27',
    checked: '2026-12-01',
    areas: [{ osm: ['Sölden'], access: 'limited', days: 3, note: 'on weekdays' }],
  });
  const told = pisteTeller(
    {
      ...plainPistes,
      statusOf: () => ({
        open: false,
        stale: false,
        name: 'Sölden lifts',
        url: 'https://lifts.example',
        updated: '2027-01-20T09:30',
        savedAt: 0,
        fail: null,
      }),
      pass,
      passStatus: pass.featureStatus,
    },
    () => Date.parse('2027-01-21T06:00Z'),
  );
  expect(told.words(run).slice(2)).toEqual([
    'closed',
    'Sölden: Ötztal Card: 3 days per season (on weekdays)',
  ]);
  expect(told.view(run, read(2000))).toMatchObject({
    rows: [
      ['status', 'closed · updated 20 Jan 09:30'],
      ['ski area', 'Sölden'],
    ],
    pass: { note: 'on weekdays', source: 'Pass list: Ötztal Card 2026/27, checked 1 Dec 2026' },
    credits: [
      {},
      { text: 'Status: Sölden lifts, updated 20 Jan 09:30', href: 'https://lifts.example' },
    ],
  });
  expect(told.view({ ...run, area: '' }, read(2000)).pass?.text).toBe(
    'Ötztal Card: ski area unknown',
  );
});

test.each([
  ['nothing is loaded', { coverage: 0, steepShare: Number.NaN }, 'not loaded yet'],
  ['some is steep', { coverage: 0.6, steepShare: 0.002, maxSlope: 31 }, 'along about 1 % of it'],
  ['no steep ground is known, but not all is', { coverage: 0.9 }, 'not loaded yet'],
  ['steep ground is near', { nearest: 80 }, '(steepest 24°); the nearest is about 80 m away'],
  ['there is none', {}, 'within 120 m of it (steepest on it 24°)'],
])('where %s, a tour’s card says so', (_, slopes, words) => {
  const { warning } = tours.view(tour, read(2300, { ...flat, ...slopes }));
  expect(warning[0]?.[1]).toContain(words);
});

test('a card keeps what the map has forgotten', () => {
  const known = read(2000, flat);
  const faded = read(Number.NaN, { ...flat, coverage: 0.2 });
  expect(keepKnown(known, faded)).toEqual(known);
  const shorter = { ...known, facts: { ...known.facts, pieces: 2, length: 800 } };
  expect(keepKnown(known, shorter)).toEqual(known);
  const finer = read(2003, { ...flat, maxSlope: 27 });
  expect(keepKnown(known, finer)).toEqual(finer);
});
