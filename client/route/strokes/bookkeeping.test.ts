/*
 * Checks how a tour keeps track of what was read from painted strokes: which legs and strokes may
 * still be read again, when a reading is due, and what a working copy leaves out. A leg or stroke
 * is live while its after equals the number of the person's own legs, so most cases change legs or
 * strokes and then look at that count. The functions and the tests change the document in place,
 * which is why each test starts from a new exampleTour().
 */
import { expect, test } from 'vitest';
import type { LonLat } from '../../geo/lon-lat.ts';
import { addNode, splitLeg } from '../document/edit.ts';
import { exampleTour } from '../document/example-tour.ts';
import { legs } from '../document/read.ts';
import type { TourDocument, TourLeg, TourStroke } from '../document/types.ts';
import { anchorCount, liveLegs, liveStrokes, needsRebuild, staleVariants } from './anchors.ts';
import { at } from './made-up-strokes.ts';
import { cloneFrozen, cloneWithout, remapVariants } from './working-copy.ts';

const legOf = (tour: TourDocument, id: string) => legs(tour).find((leg) => leg.id === id)!;
/**
 * Forks the leg at its second point and returns the part from the fork on. On an own leg the count
 * stays at 2, because ownCount passes over a leg marked cut.
 */
const halve = (tour: TourDocument, id: string): TourLeg =>
  legOf(tour, splitLeg(tour, id, 0, legOf(tour, id).geometry.coordinates[1])!.leg);

// The first of three legs was read from strokes.
test.each<{ why: string; change?: (tour: TourDocument) => void; own: number; painted: number }>([
  { why: 'as it was read', own: 2, painted: 1 },
  {
    why: 'with another mode for the painted leg',
    // The mode no longer equals auto, the one noted at the reading, and that alone turns a painted
    // leg into an own one: 2 + 1 = 3.
    change: (tour) => (legOf(tour, 'l1').properties.mode = 'boot'),
    own: 3,
    painted: 0,
  },
  {
    why: 'with the painted leg there and back',
    change: (tour) => (legOf(tour, 'l1').properties.back = true),
    own: 3,
    painted: 0,
  },
  {
    why: 'with another mode for the rest of the painted leg from a fork on',
    // Only the part behind the fork differs from its auto mode. The part before it is still paint
    // with after 0, so one painted leg remains live.
    change: (tour) => (halve(tour, 'l1').properties.mode = 'boot'),
    own: 3,
    painted: 1,
  },
  { why: 'with a fork on an own leg', change: (tour) => halve(tour, 'l2'), own: 2, painted: 1 },
])('a tour $why has $own legs of the person', ({ change, own, painted }) => {
  const tour = exampleTour();
  change?.(tour);
  expect(anchorCount(tour)).toBe(own);
  // The first call strips by, after, auto and cut from changed legs. The second finds them as
  // plain own legs and must reach the same number, or strokes would lose their match with each
  // call.
  expect(anchorCount(tour)).toBe(own);
  expect(liveLegs(tour, 0)).toHaveLength(painted);
  for (const { properties } of legs(tour)) {
    if (!properties.by) expect([properties.after, properties.auto]).toEqual([undefined, undefined]);
  }
});

/**
 * Two points by default, since brushStrokes drops shorter paths. A stroke without a brush belongs
 * to A, the main line.
 */
const stroke = (members: Partial<TourStroke>) =>
  ({ radius: 60, path: [at(0), at(100)], ...members }) as TourStroke;

test('only the strokes drawn since the last own leg are read', () => {
  const tour = exampleTour();
  const live = [stroke({ after: 2 }), stroke({ after: 2, brush: 'A' })];
  // Each stroke outside live fails on one point alone: no count, an older count, another brush, a
  // single point, or no path.
  tour.velmora.strokes = [
    stroke({}),
    live[0]!,
    stroke({ after: 1 }),
    stroke({ after: 2, brush: 'B' }),
    stroke({ after: 2, path: [at(0)] }),
    stroke({ after: 2, path: undefined }),
    live[1]!,
  ];
  expect(liveStrokes(tour, 2)).toEqual(live);
  delete tour.velmora.strokes;
  expect(liveStrokes(tour, 2)).toEqual([]);
});

// Without a record, only an A stroke with a count makes a reading due; the count on the B stroke
// does not matter. With a record the number of A strokes decides, and here one without a path
// counts too.
test.each<{ why: string; read?: number; strokes: Partial<TourStroke>[]; due: boolean }>([
  { why: 'no record, strokes of an old file', strokes: [{}, { brush: 'B', after: 0 }], due: false },
  { why: 'no record, a stroke never read', strokes: [{}, { after: 0 }], due: true },
  {
    why: 'as many as read',
    read: 2,
    strokes: [{}, { path: undefined }, { brush: 'C' }],
    due: false,
  },
  { why: 'one more', read: 1, strokes: [{}, {}], due: true },
  { why: 'all gone', read: 1, strokes: [], due: true },
])('strokes are read again: $why', ({ read, strokes, due }) => {
  const tour = exampleTour();
  tour.velmora.strokes = strokes.map(stroke);
  if (read !== undefined) {
    tour.velmora.rebuilt = { t: '', strokes: read, live: 0, after: 0, ms: 0, pieces: [] };
  }
  expect(needsRebuild(tour)).toBe(due);
});

test('a variant is read again when its brush gained or lost strokes', () => {
  const tour = exampleTour();
  const rebuilt = { t: '', ms: 0, pieces: [] };
  const [, b, c] = tour.velmora.variants;
  // v1 has one stroke and no record, so 0 is compared with 1. v2 has a brush but no strokes yet,
  // and 0 equals 0.
  expect(staleVariants(tour)).toEqual(['v1']);
  b!.rebuilt = { ...rebuilt, strokes: 1 };
  expect(staleVariants(tour)).toEqual([]);
  // The B stroke has a single point and is not counted, so v1 stays up to date; the C stroke has
  // two and makes v2 stale.
  tour.velmora.strokes!.push(stroke({ brush: 'B', path: [at(0)] }), stroke({ brush: 'C' }));
  expect(staleVariants(tour)).toEqual(['v2']);
  // A variant without a brush is not read from strokes and can't be stale.
  delete c!.brush;
  expect(staleVariants(tour)).toEqual([]);
});

const ids = ({ features }: TourDocument) => features.map(({ id }) => id);

test('a reading gets a copy without what it replaces', () => {
  const tour = exampleTour();
  const before = JSON.stringify(tour);
  const copy = cloneFrozen(tour, liveLegs(tour, 0));
  expect(ids(tour).filter((id) => !ids(copy).includes(id))).toEqual(['n1', 'l1']);
  // The tour's own data is shared, not copied, so writing to it through the copy would change the
  // original. Legs have their own coordinates, as emptying them below shows.
  expect(copy.velmora).toBe(tour.velmora);
  for (const leg of legs(copy)) leg.geometry.coordinates.length = 0;
  expect(JSON.stringify(tour)).toBe(before);

  // n1 went only because no remaining leg needed it. A variant that starts there holds it in
  // place.
  tour.velmora.variants[1]!.from = 'n1';
  expect(ids(cloneFrozen(tour, liveLegs(tour, 0)))).toContain('n1');
  expect(ids(cloneFrozen(tour, liveLegs(tour, 1)))).toEqual(ids(tour));
});

test('a variant that is read again takes along the nodes that only it needs', () => {
  const tour = exampleTour();
  const summit = addNode(tour, { lon: 11.15, lat: 46.9, kind: 'summit', name: 'Spitz' });
  legOf(tour, 'l4').properties.to = summit;
  expect(ids(tour).filter((id) => !ids(cloneWithout(tour, 'v1')).includes(id))).toEqual([
    'l4',
    summit,
  ]);
  // The end of v1 itself does not keep the summit, as v1 is being read again; the end of another
  // variant does.
  tour.velmora.variants[1]!.to = summit;
  expect(ids(cloneWithout(tour, 'v1'))).not.toContain(summit);
  tour.velmora.variants[2]!.to = summit;
  expect(ids(cloneWithout(tour, 'v1'))).toContain(summit);
});

test('a variant whose fork is gone moves to the nearest node of the main line', () => {
  const tour = exampleTour();
  const [, fork, lap] = tour.velmora.variants;
  const places = new Map<string, LonLat>([
    ['old fork', [11.121, 46.921]],
    ['old lap', [11.139, 46.909]],
  ]);
  // An id that is not in places has no position to search from, so it stays as it is.
  Object.assign(fork!, { from: 'old fork', to: 'never seen' });
  Object.assign(lap!, { from: 'old lap', to: 'old lap' });
  expect(remapVariants(tour, places)).toEqual(['v1', 'v2']);
  expect(fork).toMatchObject({ from: 'n2', to: 'never seen' });
  expect(lap).toMatchObject({ from: 'n3', to: 'n3' });
  // Both variants now hang on nodes that exist, so a second run moves nothing and reports none.
  expect(remapVariants(tour, places)).toEqual([]);
});
