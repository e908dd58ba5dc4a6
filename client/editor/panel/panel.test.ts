import { expect, test } from 'vitest';
import type { BulletinStanding } from '../../avalanche/day/shown-bulletin.ts';
import { addLeg, addVariant } from '../../route/document/edit.ts';
import { exampleTour } from '../../route/document/example-tour.ts';
import { newRoute } from '../../route/document/new-route.ts';
import { addStroke } from '../../route/document/paint.ts';
import { path } from '../../route/document/path.ts';
import { byId, legs, pointsAlong, variant } from '../../route/document/read.ts';
import type { TourLeg } from '../../route/document/types.ts';
import { legStats } from '../../route/stats/leg-stats.ts';
import { pathStats } from '../../route/stats/path-stats.ts';
import { legTimes } from '../../route/stats/tour-time.ts';
import type { ProfileStrip } from '../../tour/strip/profile-strip.ts';
import type { StripOptions } from '../../tour/strip/strip-options.ts';
import { beside, fakeEditor, SUMMIT } from '../fake-editor.ts';
import { dayHeading, dayNumbers, liftTickets } from './day-numbers.ts';
import { legWords } from './leg-words.ts';
import { sheetHeights, sheetSnap } from './sheet-heights.ts';
import { stretches } from './sun-along-tour.ts';
import { tourSections } from './tour-sections.ts';
import { createTourStrip, variantChoices } from './tour-strip.ts';
import { variantWords } from './variant-words.ts';

test('a leg is told by how one travels, what it follows and what it takes', async () => {
  const { rooms, state } = fakeEditor();
  state.start = beside(-2000);
  await rooms.legs.addTerrain(rooms.legs.desk, beside(1500), { via: [SUMMIT] });
  const words = legs(state.doc).map((leg) => legWords(leg, rooms.legs.sample(leg), 3600));
  expect(words.map(({ label, climb }) => [label, climb[0]])).toEqual([
    ['Skin up', '↑'],
    ['Ski down', '↓'],
  ]);
  expect(words[0].detail).toMatch(/^switchbacks on \d+ % · terrain to 30°$/);

  const [up] = legs(state.doc);
  const ref = { src: 'osm', kind: 'road', id: 7, name: '', cls: 'track', group: 'track' } as const;
  const road: TourLeg = { ...up, properties: { ...up.properties, ref, back: true } };
  expect(legWords(road, rooms.legs.sample(up), 3600)).toMatchObject({
    name: 'forest road',
    detail: expect.stringContaining('there and back · '),
  });
});

test('the day is summed up, with a ticket for each ski area', () => {
  const { rooms } = fakeEditor();
  const way = path(exampleTour(), 'main');
  const sums = pathStats(way.map((leg) => rooms.legs.sample(leg).stats));
  const numbers = new Map(dayNumbers(sums, 3));
  expect([...numbers.keys()].slice(0, 3)).toEqual([
    'time, about',
    'distance',
    'climbed on your own',
  ]);
  expect(numbers.has('skied on piste')).toBe(false);
  expect(liftTickets(sums, () => null)).toBe('Lift tickets: Ice (1 ride)');
  const pass = { access: 'limited', text: '3 days per season', note: 'not from 26 Dec to 6 Jan' };
  expect(liftTickets(sums, () => pass)).toBe(
    'Lift tickets: Ice (1 ride, 3 days per season · not from 26 Dec to 6 Jan)',
  );
});

test.each([
  [0.12, 1, 'fresh on the descent in 1 day', '12 cm'],
  [-0.04, 3, 'fresh on the descent in 3 days', undefined],
])('%d m on the way down within %d days read "%s: %s"', (descentPowder, days, label, value) => {
  const way = { ...pathStats([]), descentPowder };
  expect(new Map(dayNumbers(way, days)).get(label)).toBe(value);
});

test('the numbers of a variant that no main line leads to are not called the day', () => {
  const tour = exampleTour();
  expect([dayHeading(tour, 'main'), dayHeading(tour, 'v1')]).toEqual(['The day', 'The day']);
  delete variant(tour, 'v1')!.from;
  expect(dayHeading(tour, 'v1')).toBe('Variant B alone');
});

test('over ground that is known in part no climb is told, nor how high and how long it is', () => {
  const leg = path(exampleTour(), 'main').find(({ properties }) => properties.mode === 'skin')!;
  const line = { s: [0, 500, 1000], h: [1500, 1600, Number.NaN] };
  const stats = legStats({ ...fakeEditor().rooms.legs.sample(leg), ...line });
  expect(legWords(leg, { stats }, legTimes([stats])[0])).toMatchObject({
    climb: '–',
    length: '1.00 km · –',
  });
  const numbers = new Map(dayNumbers({ ...pathStats([stats]), steepTerrain: 31 }, 3, true));
  expect(
    ['time, about', 'climbed on your own', 'highest point', 'steepest terrain crossed'].map(
      (label) => numbers.get(label),
    ),
  ).toEqual(['–', '–', '–', 'at least 31°']);
});

test('lift, climb and piste stand apart in the profile of a tour that was saved, and its parts do not', () => {
  const { rooms } = fakeEditor();
  const doc = newRoute();
  const modes = ['lift', 'skin', 'boot', 'piste', 'piste'] as const;
  const parts = ['lift', 'climb', 'boot', 'descent', 'glide'] as const;
  for (const [i, mode] of modes.entries()) {
    const id = addLeg(doc, { coords: [beside(-100 * i), beside(-100 * (i + 1))], mode });
    Object.assign(byId(doc, id)!.properties!, { part: parts[i] });
  }
  const way = legs(doc);
  const sections = tourSections(
    doc,
    way,
    way.map((leg) => rooms.legs.sample(leg)),
    () => '#fff',
  );
  expect(sections.map(({ isCut }) => isCut)).toEqual([false, false, true, false, true]);
});

test('the profile knows where a tour starts, what it reaches and how it goes on as a variant', async () => {
  const { rooms, terrain } = fakeEditor();
  const doc = exampleTour();
  await terrain.ensure(pointsAlong(legs(doc)));
  Object.assign(byId(doc, 'n1')!.properties!, { kind: 'bus' });
  const way = path(doc, 'v1');
  const [first, ...others] = way.map((leg) => rooms.legs.sample(leg));
  const sections = tourSections(
    doc,
    way,
    [{ ...first, danger: 'search' }, ...others],
    () => '#fff',
  );
  expect(sections.map(({ danger }) => danger)).toEqual(['unread', undefined]);
  expect(sections.map(({ summit, stopFrom, descent }) => [summit, stopFrom, descent])).toEqual([
    ['Rotspitz', { kind: 'bus', name: 'bus stop' }, false],
    ['', null, true],
  ]);
  Object.assign(byId(doc, 'n1')!.properties!, { kind: 'lift_top' });
  const fromLift = tourSections(doc, way, [first, ...others], () => '');
  expect(fromLift.map(({ isFromLift }) => isFromLift)).toEqual([true, false]);
  expect(sections[0].at).toBe(0);
  expect(sections[1].at).toBeGreaterThan(0);
  const choices = variantChoices(doc, 'v1');
  expect(choices.map(({ letter, on, condition }) => [letter, on, condition])).toEqual([
    ['A', false, ''],
    ['B', true, 'in firn'],
    ['C', false, ''],
  ]);
});

test.each<[BulletinStanding, boolean]>([
  ['reading', true],
  ['unread', true],
  ['none', true],
  ['held', false],
])(
  'while a bulletin is "%s", the danger may rise in the course of the day: %s',
  (standing, mayRise) => {
    const { host, ...editor } = fakeEditor();
    let options: StripOptions = {};
    const strip = {
      holds: () => false,
      set() {},
      claim: (_: string, given: StripOptions) => void (options = given),
    } as unknown as ProfileStrip;
    const danger = { ...host.danger, bulletinState: () => standing };
    const shown = createTourStrip(
      { ...editor, host: { ...host, danger, strip } },
      { resized() {}, variantWords: () => '' },
    );
    shown.render({ way: [], sampled: [], notes: [], colourOf: () => '' });
    expect(options.mayDangerRise?.()).toBe(mayRise);
  },
);

test('in place of its profile, a painted variant without a route tells why', () => {
  const { host, state, ...editor } = fakeEditor();
  let options: StripOptions = {};
  const told: (string | undefined)[] = [];
  const strip = {
    holds: () => told.length > 0,
    claim: (_: string, given: StripOptions) => void (options = given),
    set: () => void told.push(options.empty?.()),
  } as unknown as ProfileStrip;
  let why = 'still reading';
  const shown = createTourStrip(
    { ...editor, state, host: { ...host, strip } },
    { resized() {}, variantWords: () => why },
  );
  const render = () => shown.render({ way: [], sampled: [], notes: [], colourOf: () => '' });
  state.vid = 'v1';
  render();
  why = 'all of it lies on A';
  render();
  expect(told).toEqual(['still reading', why]);
});

test('the profile reaches the end of a tour when the guidebooks do', () => {
  const { rooms } = fakeEditor();
  const doc = exampleTour();
  const way = path(doc, 'v1');
  const [climb, descent] = way.map((leg) => rooms.legs.sample(leg));
  const up = {
    ...climb.stats,
    mode: 'skin' as const,
    coverage: 1,
    length: 6000,
    up: 1200,
    down: 0,
    seconds: 16_200,
  };
  const down = {
    ...descent.stats,
    mode: 'ski' as const,
    coverage: 1,
    length: 6000,
    up: 0,
    down: 1200,
    seconds: 6480,
  };
  const sampled = [
    { ...climb, stats: up },
    { ...descent, stats: down },
  ];
  const { at = 0, seconds = 0 } = tourSections(doc, way, sampled, () => '').at(-1)!;
  // 1,200 m up at 350 m an hour, half of 6 km at 4 km an hour, and 1,200 m down at 1,000 m an hour.
  expect((at + seconds) / 3600).toBeCloseTo(1200 / 350 + 6 / 4 / 2 + 1200 / 1000, 6);
});

test('stretches of a way meet, and a leg there and back ends where it began', () => {
  const doc = newRoute();
  const [a, b, c, d] = [beside(0), beside(500), beside(1000), beside(4000)];
  addLeg(doc, { coords: [a, b] });
  addLeg(doc, { coords: [b, c], back: true });
  addLeg(doc, { coords: [b, a] });
  addLeg(doc, { coords: [d, c] });
  expect(stretches(legs(doc)).map((line) => line.length)).toEqual([2, 3, 2]);
});

test('a variant is explained from its paint on', () => {
  const doc = exampleTour();
  const tell = (letter: 'B' | 'C', id: string) =>
    variantWords(doc, letter, variant(doc, id), { heightAt: () => 2344, isReading: false });
  expect(tell('B', 'v1')).toBe(
    'B is an alternative descent · leaves A at Rotspitz, back on A at 2,340 m. Guessed from the paint.',
  );
  variant(doc, 'v1')!.returns = true;
  expect(tell('B', 'v1')).toContain('Set by you.');
  expect(tell('C', 'v2')).toContain('Nothing painted with C yet');

  const empty = newRoute();
  const id = addVariant(empty, { brush: 'B' });
  addStroke(empty, { path: [beside(0), beside(9)], radius: 80, brush: 'B' });
  const now = () =>
    variantWords(empty, 'B', variant(empty, id), { heightAt: () => 0, isReading: true });
  expect(now()).toBe('Finding the way…');
  const guess = { why: 'on-main' };
  variant(empty, id)!.rebuilt = { t: '', strokes: 1, ms: 1, pieces: [], guess };
  expect(now()).toContain('lies on route A all the way');
});

test.each([
  [800, 0, { line: 62, peek: 350, full: 624 }],
  [800, 34, { line: 62, peek: 384, full: 624 }],
  [350, 0, { line: 62, peek: 288, full: 288 }], // two, and the top row stays in reach
])('in a window of %d px the sheet has its heights', (windowPx, extraPx, heights) => {
  expect(sheetHeights(windowPx, extraPx)).toEqual(heights);
});

test.each([
  [206, 0, 'line'], // halfway: the lower one
  [300, 0.1, 'peek'],
  [100, 0.6, 'peek'],
  [640, 0.6, 'full'],
  [400, -0.6, 'peek'],
  [55, -0.9, 'line'],
])('a sheet released at %d px with %d px/ms goes to "%s"', (height, speed, state) => {
  expect(sheetSnap(height, speed, sheetHeights(800))).toBe(state);
});
