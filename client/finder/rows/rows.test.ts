/*
 * Checks what a tour's row says: the cells that cellsOf makes of a tour and its day, and the
 * titles that rowTitles gives within a group. Two builders supply a plain tour and a plain listed
 * day, so that a case names just the fields it is about. Results are compared as data, without
 * building elements. Titles have to be checked for several tours at once, because one is
 * lengthened when another tour shares it.
 */
import { expect, test } from 'vitest';
import { NOT_LISTED } from '../core/day-records.ts';
import type { FinderTour } from '../core/finder-tour.ts';
import type { GroupMode } from '../core/groups.ts';
import type { TourDayRecord } from '../core/tour-day.ts';
import { cellsOf } from './cells.ts';
import { rowTitles, shortArea } from './row-titles.ts';

/**
 * With graph set, the title is put together from the tour's fields instead of taken from title. A
 * hut_n of null reads as "direct", whereas undefined says nothing about huts.
 */
const tour = (more: Partial<FinderTour> = {}) =>
  ({ key: 'a1', title: 'Own title', graph: true, hut_n: null, ...more }) as FinderTour;

const day = (more: Partial<TourDayRecord> = {}): TourDayRecord => ({
  score: 50,
  listed: true,
  why: '',
  src: 'bulletin',
  ...more,
});

// The second record carries a level and snow figures on purpose: being absent has to outweigh
// them.
test.each([
  [undefined, "Today's avalanche check is not available for this tour yet"],
  [day({ absent: true, listed: false, l: 3, vs: 5, new3: 9 }), "Not on today's list"],
  [NOT_LISTED, "Not on today's list"],
])('a day that does not know the tour leaves its cells empty (%#)', (record, reason) => {
  // No level is passed here, so the avalanche cell has nothing but the record to go by.
  const { avy, vs, new: fresh } = cellsOf(tour(), { day: record });
  expect([avy, vs, fresh]).toEqual([
    { missing: reason },
    { missing: 'Snow against the regional average is not available yet' },
    { missing: "New snow on the descent is not in today's table" },
  ]);
  // What is known of the danger along its line holds all the same.
  const told = [false, true].map(
    (isEstimate) => cellsOf(tour(), { day: record, level: 4, isEstimate }).avy,
  );
  expect(told).toMatchObject([
    { level: 4, small: 'bulletin' },
    { level: 4, small: 'estimate' },
  ]);
});

// The flagged case has a level of 4 in its record, yet its cell must come without one.
test.each([
  [
    { l: 3, cm: 120 },
    { cls: 'av warn', level: 3, small: 'bulletin' },
  ],
  [
    { l: 3, src: 'none' },
    { cls: 'av mid', small: 'no bulletin' },
  ],
  [
    { l: 2, src: 'estimate', cm: 0 },
    { cls: 'av mid', level: 2, small: 'estimate' },
  ],
  [
    { listed: false, why: 'avalanche', l: 4 },
    { cls: 'av bad', small: 'flagged' },
  ],
] as const)('the avalanche cell of %o', (more, cell) => {
  // The tip is taken out and checked just for being there; the rest must match exactly, so an
  // extra field fails the case.
  const { tip, ...shown } = cellsOf(tour(), { day: day(more) }).avy;
  expect(shown).toEqual(cell);
  expect(tip).toBeTruthy();
});

// An effort without known parts becomes a single stretch with a share of 1. The lift flag
// outweighs the car park as the way to the start.
test.each([
  [
    { d: 3, dsrc: 'terrain' },
    'gr',
    { cls: 'gr g3', bold: 'diff.*', tip: 'difficult (by the slope of its track)' },
  ],
  [{ d: 2, dl: 'WS+' }, 'gr', { cls: 'gr g2', bold: 'mod.', tip: 'moderate (WS+)' }],
  [{ d: 0 }, 'gr', { missing: 'No grade for this tour' }],
  [{ effort_h: 5 }, 'eff', { bold: '5.0 h', bar: [{ cls: 'un', share: 1 }] }],
  [{ flags: ['lift'], start_kind: 'parking' }, 'acc', { icon: 'lift', tip: 'From a lift' }],
  [{ start_kind: 'train' }, 'acc', { icon: 'bus', tip: 'By bus or train' }],
  [{ nsrc: 1 }, 'src', { bold: '1', tip: '1 source', photos: '' }],
  [{ nphoto: 4 }, 'src', { bold: '', tip: '', photos: '4' }],
] as const)('%o shows in "%s"', (more, key, cell) => {
  expect(cellsOf(tour(more as Partial<FinderTour>), { day: day() })[key]).toEqual(cell);
});

// One of five hours gives 0.2 and four give 0.8; the part of zero hours gets no stretch.
test('the effort is split as far as its parts are known', () => {
  const parts = { effort_flat_h: 1, effort_skin_h: 4, effort_boot_h: 0 };
  const { bar } = cellsOf(tour({ effort_h: 5, ...parts }), {}).eff;
  expect(bar).toEqual([
    { cls: 'fl', share: 0.2, tip: 'Road and flat 1.0 h' },
    { cls: 'sk', share: 0.8, tip: 'Skinning 4.0 h' },
  ]);
});

// Values are rounded to whole centimetres first, so 0.3 becomes a plain 0 without a plus. The
// minus is the typographic sign, not a hyphen.
test.each([
  [3.6, '+4 cm'],
  [-2.4, '−2 cm'],
  [0.3, '0 cm'],
])('%s cm against the region reads %s', (vs, text) => {
  expect(cellsOf(tour(), { day: day({ vs }) }).vs.bold).toBe(text);
});

/**
 * The index serves as key because rowTitles returns a map by key: tours with equal keys would
 * collapse into one title. The map keeps the order of the tours.
 */
const titlesOf = (mode: GroupMode, ...tours: Partial<FinderTour>[]) => [
  ...rowTitles(
    tours.map((more, i) => tour({ key: String(i), dest_n: 'Kogel', ...more })),
    mode,
  ).values(),
];

test('titles tell what a group has not in common', () => {
  const start = { start_n: 'Vent' };
  const area = { area_n: 'Neustift im Stubaital', start_kind: 'parking' } as const;
  const hut = { hut_n: 'Martin-Busch-Hütte' };
  const rows = [{ ...start, ...hut }, start, { ...area, hut_n: undefined }, { graph: false }];
  // The third tour's hut is undefined, so neither a hut nor "direct" follows its start. The last
  // has no graph and keeps its own title.
  expect(titlesOf('objective', ...rows)).toEqual([
    'from Vent via Martin-Busch-Hütte',
    'from Vent, direct',
    'from Neustift car park',
    'Own title',
  ]);
  // By hut, the first two tours read alike and have no climb or length to tell them apart, so the
  // slice takes just one of them.
  expect(titlesOf('hut', ...rows).slice(1, 3)).toEqual([
    'Kogel from Vent',
    'Kogel from Neustift car park',
  ]);
  expect(titlesOf('area', ...rows).slice(0, 3)).toEqual([
    'Kogel via Martin-Busch-Hütte',
    'Kogel, direct',
    'Kogel',
  ]);
});

// The first three all begin as "direct", so each gets its climb. That leaves two at 1,450 m, and
// these get their length too: 8300 m reads 8.3 km. The variant's suffix already makes its title
// unique, so nothing is added.
test('tours that would be called alike tell their climb, and then their length', () => {
  const facts = [{ asc: 1200 }, { asc: 1450, len: 8300 }, { asc: 1450, len: 9100 }, { main: 't' }];
  expect(titlesOf('objective', ...facts)).toEqual([
    'direct · 1,200 m',
    'direct · 1,450 m · 8.3 km',
    'direct · 1,450 m · 9.1 km',
    'direct (approach variant)',
  ]);
});

// The joining word must stand between spaces and may have any case, so "An Der" cuts the name
// while the first letters of Innsbruck don't.
test.each([
  ['Neustift im Stubaital', 'Neustift'],
  ['Kirchberg An Der Pielach', 'Kirchberg'],
  ['Innsbruck', 'Innsbruck'],
])('%s is short for %s', (name, short) => {
  expect(shortArea(name)).toBe(short);
});
