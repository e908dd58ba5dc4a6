import { expect, test } from 'vitest';
import type { LonLat } from '../../geo/lon-lat.ts';
import { removeLeg } from './edit.ts';
import { exampleTour } from './example-tour.ts';
import { newRoute, touch } from './new-route.ts';
import { addNote } from './notes.ts';
import { addStroke } from './paint.ts';
import { legs } from './read.ts';
import { routeLines } from './route-lines.ts';
import { findTour, isSameWork, linesKeyOf, versionId } from './same-tour.ts';
import { setTitle } from './title.ts';
import type { TourDocument } from './types.ts';
import { validate } from './validate.ts';

test('takes the points of all shapes and strokes, and leaves out those outside the Earth', () => {
  const feature = (type: string, coordinates: unknown) => ({ geometry: { type, coordinates } });
  const document = {
    features: [
      { geometry: null },
      feature('Point', [11, 47, 2000]),
      feature('LineString', [
        [11, 47],
        ['11', 47],
        [11, 91],
        [11.1, 47.1],
      ]),
      feature('Polygon', [[[1, 2]], [[3, 4]]]),
      feature('MultiPolygon', [[[[1, 2]]]]),
      feature('Point', [181, 0]),
    ],
    velmora: { strokes: [{ path: [[5, 6]] }, {}] },
  };
  expect(routeLines(document)).toEqual([
    [[11, 47]],
    [
      [11, 47],
      [11.1, 47.1],
    ],
    [[1, 2]],
    [[3, 4]],
    [[5, 6]],
  ]);
  expect(routeLines(null)).toEqual([]);
});

const LINE: readonly LonLat[] = [
  [11, 47],
  [11, 47.1],
];
const markOf = (tour: TourDocument) => ({
  id: tour.velmora.id,
  linesKey: linesKeyOf(routeLines(tour)),
});

test('a tour is found by its id, and one that was opened anew by its lines', () => {
  const [own, again, edited] = [exampleTour(), exampleTour(), exampleTour()];
  edited.velmora.id = own.velmora.id;
  removeLeg(edited, 'l3');
  const known = [{ id: 'area', linesKey: null }, markOf(again), markOf(own)];
  expect(findTour(known, markOf(edited))).toBe(known[2]);
  expect(findTour(known, markOf(exampleTour()))).toBe(known[1]);
  edited.velmora.id = versionId(own.velmora.id);
  expect(findTour(known, markOf(edited))).toBeUndefined();
});

test.each<[string, isSame: boolean, (tour: TourDocument) => unknown]>([
  ['saved again', true, (tour) => touch(tour)],
  ['opened anew', true, ({ velmora }) => Object.assign(velmora, { id: newRoute().velmora.id })],
  ['placed in the network', true, (tour) => Object.assign(legs(tour)[0].properties, { conn: [] })],
  [
    'told which lift it takes',
    true,
    (tour) =>
      Object.assign(legs(tour)[0].properties, { ref: { src: 'gpx', kind: 'lift', name: 'Ice' } }),
  ],
  ['renamed', false, (tour) => setTitle(tour, 'Sunday')],
  [
    'with another way of travel',
    false,
    (tour) => Object.assign(legs(tour)[1].properties, { mode: 'boot' }),
  ],
  ['with a note more', false, (tour) => addNote(tour, { coords: LINE })],
  ['drawn on', false, (tour) => addStroke(tour, { path: LINE, radius: 80 })],
])('%s: the same work %s', (_, isSame, change) => {
  const tour = exampleTour();
  const other = structuredClone(tour);
  change(other);
  expect(isSameWork(tour, other)).toBe(isSame);
});

test('versions of a tour have ids of their own, the same ones each time', () => {
  const tour = exampleTour();
  const { id } = tour.velmora;
  const ids = [id, versionId(id), versionId(versionId(id))];
  expect(new Set(ids).size).toBe(3);
  expect(versionId(id)).toBe(ids[1]);
  tour.velmora.id = ids[2];
  expect(validate(tour)).toEqual([]);
});
