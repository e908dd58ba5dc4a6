/*
 * Checks what hover words and cards say of runs and lifts, and which reading a card keeps when a
 * newer one knows less. One run, one maker of readings and a plain layer without status or pass
 * serve as the base, and the tests override what they are about. The clock and the day on the map
 * are handed to the teller as functions, so a test can fix both.
 */
import { expect, test } from 'vitest';
import { keepKnown } from '../lines/line-facts.ts';
import type { LineFeature } from '../lines/line-feature.ts';
import { difficultyStyle } from '../lines/line-style.ts';
import { createPass } from '../passes/pass.ts';
import { pisteTeller } from './line-card.ts';

/**
 * Two points at zero are enough: length and heights come from `read`, not from the shape.
 */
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

/**
 * A `top` of NaN plays ground whose height is not known.
 */
const read = (top: number) => ({
  feat: run,
  length: 1234,
  pieces: 3,
  top,
  bottom: 1400,
  spacingM: 10,
});

/**
 * Gives the tunnel label to whatever is asked. Runs are not affected, since their words come from
 * the difficulty.
 */
const plainPistes = {
  labelOf: () => 'Funicular (in a tunnel)',
  styleOf: ({ difficulty }: LineFeature) => difficultyStyle(difficulty),
  statusOf: () => null,
  pass: null,
  passStatus: () => null,
};
const pistes = pisteTeller(
  plainPistes,
  () => 0,
  () => null,
);

test('a run and a lift each tell what they are', () => {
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
  // The plain difference is 600.8, which would round to 601, while the ends are shown as 2,000 and
  // 1,400. The card has to say 600, so that its numbers agree with each other.
  const inPart = { ...read(2000.4), bottom: 1399.6 };
  expect(pistes.view(run, inPart).numbers).toEqual(pistes.view(run, read(2000)).numbers);
  const tunnel: LineFeature = { ...run, type: 'lift', name: '', area: '', tunnel: true };
  // With the top unknown the rise is unknown too, but the bottom is still told. The lift has no
  // name, so its label becomes the title.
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
  // Every plain object inherits a `constructor`, so a careless lookup by difficulty would find
  // something there. It must count as not mapped, like the empty text.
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
      // The update is of 20 January, and the map stands on the 21st: the card therefore adds when
      // the news was updated.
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
    () => Date.parse('2027-01-20T12:00Z'),
    // Tomorrow's map: whether the run is open then, nobody knows.
    () => '2027-01-21',
  );
  // The first two words are name and kind. Status and pass follow, the pass with its note in
  // brackets.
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
  // Without a ski area the pass has no answer, and the card says so instead of leaving the pass
  // out.
  expect(told.view({ ...run, area: '' }, read(2000)).pass?.text).toBe(
    'Ötztal Card: ski area unknown',
  );
});

test('a card keeps what the map has forgotten', () => {
  const known = read(2000);
  // Lost heights, and in the next line fewer pieces, leave the known reading in place.
  expect(keepKnown(known, read(Number.NaN))).toEqual(known);
  expect(keepKnown(known, { ...known, pieces: 2, length: 800 })).toEqual(known);
  const finer = read(2003);
  // With as many pieces and the same spacing, the newer reading wins.
  expect(keepKnown(known, finer)).toEqual(finer);
  // Heights read every 200 m are coarser than those read every 10 m, so the older ones stay.
  expect(keepKnown(known, { ...read(1960), spacingM: 200 })).toEqual(known);
});
