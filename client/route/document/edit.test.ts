/*
 * Runs the edits of a tour on small documents and looks at what they leave behind: which nodes and
 * ids exist, whether line, anchors and times still match, and which legs a variant travels.
 * Cutting and joining are tested as a pair, since the second has to undo the first. Removal and
 * paths use the example tour, because they need shared nodes, a named one and a lap.
 */
import { expect, test } from 'vitest';
import type { LonLat } from '../../geo/lon-lat.ts';
import { addLeg, addVariant, joinLegs, removeLeg, splitLeg } from './edit.ts';
import { exampleTour } from './example-tour.ts';
import { newRoute } from './new-route.ts';
import { addWaypoint, removeWaypoint } from './paint.ts';
import { path } from './path.ts';
import { byId, legs, nodes } from './read.ts';
import type { Mode, TourDocument, TourLeg } from './types.ts';
import { validate } from './validate.ts';

const A: LonLat = [11, 47];
const B: LonLat = [11.01, 47];
const C: LonLat = [11.02, 47];

const kinds = (tour: TourDocument) =>
  nodes(tour).map(({ id, properties }) => [id, properties.kind]);
const leg = (tour: TourDocument, id: string) => byId(tour, id) as TourLeg;

test('legs get nodes where none are given, and positions of ten centimetres', () => {
  const tour = newRoute();
  // toEqual tells -0 from 0, so a tiny negative degree must lose its sign along with its digits.
  // The second leg names its start and adds only n3.
  addLeg(tour, { coords: [[-0.0000003, 42.12345678], B] });
  addLeg(tour, { coords: [B, C], from: 'n2' });
  expect(kinds(tour)).toEqual([
    ['n1', 'start'],
    ['n2', 'via'],
    ['n3', 'via'],
  ]);
  expect(leg(tour, 'l1').geometry.coordinates[0]).toEqual([0, 42.123457]);
  expect(validate(tour)).toEqual([]);
});

test.each([
  [{ coords: [A, B], mode: 'fly' as Mode }, 'unknown leg mode "fly"'],
  [{ coords: [A] }, 'a leg needs at least two points'],
  [{ coords: [A, B], variant: 'v9' }, 'no variant "v9"'],
])('a leg that cannot be leaves the tour as it was: %j', (wish, message) => {
  const tour = newRoute();
  // addLeg makes nodes for missing ends, so an empty list shows that it checks before it writes.
  expect(() => addLeg(tour, wish)).toThrow(message);
  expect(tour.features).toEqual([]);
});

test('variants are lettered, unless their brush or a name says otherwise', () => {
  const tour = newRoute();
  // The route already has variant A. Brush B finds its letter taken and gives C, and brush C then
  // gives D. Letters follow the count of variants: after Gully, the fifth, comes F, E is skipped,
  // and the 27th is A1.
  for (const wish of [{}, { brush: 'B' }, { brush: 'C' }, { name: 'Gully' }] as const) {
    addVariant(tour, wish);
  }
  const names = () => tour.velmora.variants.map(({ name }) => name);
  expect(names()).toEqual(['A', 'B', 'C', 'D', 'Gully']);
  while (names().length < 27) addVariant(tour);
  expect(names().slice(-2)).toEqual(['Z', 'A1']);
  expect(() => addVariant(tour, { from: 'n1' })).toThrow(
    'a variant leaves the main line at a node',
  );
  expect(() => addVariant(tour, { to: 'n1' })).toThrow('unknown rejoin node');
});

// The first cut halves a stretch timed 0 to 100 and gets 50. The second, once rounded, lies
// 0.000001° from B, so it replaces B instead of adding a fourth position, at a time that rounds to
// 100.
test.each<[string, LonLat, LonLat[], number[]]>([
  ['between two positions', [11.005, 47], [A, [11.005, 47], B, C], [0, 50, 100, 300]],
  ['on a position', [11.0100011, 47], [A, [11.010001, 47], C], [0, 100, 300]],
])('a leg cut %s keeps line and times in step, also when joined again', (_, at, line, times) => {
  const tour = newRoute();
  const t0 = '2027-01-20T09:00:00Z';
  addLeg(tour, { coords: [A, B, C], anchors: [A, C], times: [0, 100, 300], t0, by: 'paint' });
  expect(splitLeg(tour, 'l1', 0, at)).toEqual({ node: 'n3', leg: 'l2' });
  const [head, rest] = legs(tour);
  expect(head.geometry.coordinates.concat(rest.geometry.coordinates.slice(1))).toEqual(line);
  const cut = rest.geometry.coordinates[0];
  expect([head.properties.anchors, rest.properties.anchors]).toEqual([
    [A, cut],
    [cut, C],
  ]);
  expect(rest.properties).toMatchObject({ from: 'n3', to: 'n2', cut: true, by: 'paint', t0 });
  expect(validate(tour)).toEqual([]);

  joinLegs(tour, 'l1', 'l2');
  expect(kinds(tour)).toEqual([
    ['n1', 'start'],
    ['n2', 'via'],
  ]);
  const whole = leg(tour, 'l1');
  expect(whole.geometry.coordinates).toEqual(line);
  expect(whole.properties).toMatchObject({ to: 'n2', anchors: [A, C] });
  expect(whole.properties.times?.map(Math.round)).toEqual(times);
});

test('a recording of many days can be cut and joined', () => {
  const tour = newRoute();
  // A list this long can exceed what an engine takes as arguments of one call, so a push(...line)
  // could throw where concat does not.
  const coords = Array.from({ length: 200_000 }, (_, i): LonLat => [i / 10_000, 47]);
  addLeg(tour, { coords });
  splitLeg(tour, 'l1', 1, [0.00015, 47]);
  joinLegs(tour, 'l1', 'l2');
  expect(leg(tour, 'l1').geometry.coordinates.length).toBe(200_001);
});

test('times go when a leg without any is joined on', () => {
  const tour = newRoute();
  addLeg(tour, { coords: [A, B], times: [0, 9] });
  addLeg(tour, { coords: [B, C], from: 'n2' });
  joinLegs(tour, 'l1', 'l2');
  expect(validate(tour)).toEqual([]);
  expect(leg(tour, 'l1').properties).not.toHaveProperty('times');
});

test('a removed leg takes its nodes with it, but for named and shared ones, and frees its id', () => {
  const tour = exampleTour();
  // n4 and n5 served l3 alone. With the other legs gone too, n2 stays for its name and as the
  // start of v1, and n3 because v1 and v2 refer to it.
  removeLeg(tour, 'l3');
  expect(nodes(tour).map(({ id }) => id)).toEqual(['n1', 'n2', 'n3']);
  for (const { id } of legs(tour)) removeLeg(tour, id);
  expect(nodes(tour).map(({ id }) => id)).toEqual(['n2', 'n3']);
  expect(addLeg(tour, { coords: [A, B] })).toBe('l1');
});

// v2 leaves and rejoins at n3, so l5 comes between l2 and l3; with `from` n1 and `to` n2 it takes
// the place of l1. A null `to` means that the main line is not taken up again, and an unknown
// variant gives an empty way.
test.each([
  ['main', undefined, 'l1 l2 l3'],
  ['v1', undefined, 'l1 l4'], // no leg of the main line starts at its end
  ['v2', undefined, 'l1 l2 l5 l3'], // a lap
  ['v2', { from: 'n1', to: 'n2' }, 'l5 l2 l3'],
  ['v2', { to: null }, 'l1 l2 l5'],
  ['v9', undefined, ''],
])('variant %s with %j travels %s', (id, over, expected) => {
  const way = path(exampleTour(), id, over);
  expect(way.map((each) => each.id).join(' ')).toBe(expected);
});

test('the list of waypoints goes with the last one', () => {
  const tour = newRoute();
  const road = { id: 7 };
  expect(addWaypoint(tour, { at: A, road, offRoad: true, roadId: 8 })).toEqual({
    id: 'w1',
    at: A,
    to: A,
    road: { id: 7, name: '' },
    offRoad: true,
    roadId: 8,
  });
  expect([removeWaypoint(tour, 'w2'), removeWaypoint(tour, 'w1')]).toEqual([false, true]);
  expect(tour.velmora).not.toHaveProperty('waypoints');
});
