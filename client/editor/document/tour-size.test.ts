import { expect, test } from 'vitest';
import type { LonLat } from '../../geo/lon-lat.ts';
import { addLeg, addVariant } from '../../route/document/edit.ts';
import { exampleTour } from '../../route/document/example-tour.ts';
import { addNote } from '../../route/document/notes.ts';
import { addStroke, addWaypoint } from '../../route/document/paint.ts';
import { serialize } from '../../route/document/text.ts';
import type { TourDocument } from '../../route/document/types.ts';
import { isHollow, isTooMuch, isTooWide } from './tour-size.ts';

/** Winds up a valley, a point every 20 m. */
const winding = (points: number): LonLat[] =>
  Array.from({ length: points }, (_, i) => [11 + Math.sin(i / 50) / 100, 46.5 + i / 1e5]);
const FAR: LonLat[] = [
  [6, 45],
  [15, 47],
];

test('weeks in the mountains, painted, drawn and described, are no more than a tour', () => {
  const tour = exampleTour();
  for (let day = 0; day < 50; day++) {
    addLeg(tour, { coords: winding(2000), mode: 'skin', brk: true });
    addLeg(tour, {
      coords: [
        [11, 46.5],
        [12, 47],
      ],
      mode: 'transit',
      brk: true,
    });
    addStroke(tour, { path: winding(800), radius: 60 });
    addNote(tour, { coords: winding(800), text: 'Wind slab' });
    addWaypoint(tour, { at: [11, 47] });
  }
  expect(isTooMuch(tour)).toBe(false);
  expect(isHollow(serialize(tour))).toBe(false);
});

test('a file of hardly more than brackets is told before it is read', () => {
  expect(isHollow(JSON.stringify(Array(50_000).fill({})))).toBe(true);
});

/** To and fro over the Alps, from north to south: a point every `stepDeg` degrees. */
const overTheAlps = (stepDeg: number): LonLat[] =>
  Array.from({ length: 30 }, (_, row) =>
    Array.from({ length: 10 / stepDeg + 1 }, (_, i): LonLat => {
      const east = i * stepDeg;
      return [row % 2 ? 16 - east : 6 + east, 47.8 - row / 10];
    }),
  ).flat();

const many = (count: number, add: () => void) => {
  for (let i = 0; i < count; i++) add();
};
const nested = (depth: number): unknown => (depth ? [nested(depth - 1)] : 1);

test.each<[what: string, ask: (tour: TourDocument) => void]>([
  ['variants', (tour) => many(200, () => addVariant(tour, {}))],
  ['legs across the whole map', (tour) => many(200, () => addLeg(tour, { coords: FAR }))],
  ['ground under many points', (tour) => addLeg(tour, { coords: overTheAlps(0.1) })],
  ['ground under the lines between few', (tour) => addLeg(tour, { coords: overTheAlps(10) })],
  ['strokes', (tour) => many(1001, () => addStroke(tour, { path: winding(2), radius: 60 }))],
  [
    'strokes far from each other',
    (tour) => many(10, () => FAR.map((at) => addStroke(tour, { path: [at, at], radius: 60 }))),
  ],
  [
    'a fine brush over hundreds of kilometres',
    (tour) => addStroke(tour, { path: winding(80_000), radius: 10 }),
  ],
  [
    'bent paint',
    (tour) => {
      const span = { r: 60, back: 9, fwd: 9, bands: Array(10).fill(FAR) };
      addWaypoint(tour, { at: [11, 47], span });
    },
  ],
  ['a drawing', (tour) => addNote(tour, { coords: winding(60_000) })],
  ['lists in lists', (tour) => Object.assign(tour, { other: nested(1000) })],
])('too much: %s', (_, ask) => {
  const tour = exampleTour();
  ask(tour);
  expect(isTooMuch(tour)).toBe(true);
});

test('a line is walked by its length, or one to and fro at a pole would take minutes', () => {
  const aroundThePole: LonLat[] = [
    [-180, 90],
    [180, 90],
  ];
  expect(isTooWide([aroundThePole])).toBe(false);
});
