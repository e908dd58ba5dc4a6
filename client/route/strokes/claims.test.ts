/*
 * Checks how stretches of painted samples go to lifts and roads, and how pieces and legs are laid
 * back onto strokes. Runs and trimming are tested on bare arrays. The waypoint and leg tests build
 * a corridor from points 25 m apart, so on a straight line a sample's index times 25 is its metres
 * along, and expected claims can be worked out by hand. Claims include both end samples.
 */
import { expect, test } from 'vitest';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { ReadPiece } from '../document/types.ts';
import { type LineFeature, liftRuns, mergeSeamClaims } from './claim-run.ts';
import { linkStrokes } from './corridor.ts';
import { forcedLiftClaim, forcedRoadClaim } from './forced-claim.ts';
import { at } from './made-up-strokes.ts';
import { freeClaim, trimLiftClaim, trimToPaint } from './narrow-claim.ts';
import { legSpans, slicePieces } from './stroke-legs.ts';

const near = [10, 10];

// A bridged gap adds its own distances to the sum: 4 × 10 + 4 × 54 = 256 over 8 samples, with 125
// m missed, the five steps from sample 1 to sample 6. The short gap adds neither distance, count
// nor missed metres. A single 55 among the 54s is enough to split the run.
test.each([
  { why: 'a short gap costs nothing', d: [...near, 90, 90, 90, ...near], runs: [[0, 6, 40, 4, 0]] },
  {
    why: 'a long gap close by is bridged at a price',
    d: [...near, 54, 54, 54, 54, ...near],
    runs: [[0, 7, 256, 8, 125]],
  },
  {
    why: 'a long gap that strays too far ends a run',
    d: [...near, 54, 55, 54, 54, ...near],
    runs: [
      [0, 1, 20, 2, 0],
      [6, 7, 20, 2, 0],
    ],
  },
  {
    why: 'a gap may reach 400 m',
    d: [...near, ...Array<number>(16).fill(50), ...near],
    runs: [[0, 19, 840, 20, 425]],
  },
  {
    why: 'and no farther',
    d: [...near, ...Array<number>(17).fill(50), ...near],
    runs: [
      [0, 1, 20, 2, 0],
      [19, 20, 20, 2, 0],
    ],
  },
  { why: 'one sample is no run', d: [90, 10, 90, 90, 90, 90], runs: [] },
])('along a cable, $why', ({ d, runs }) => {
  const found = liftRuns(
    d,
    d.map(() => 40),
    d.map((_, i) => 25 * i),
  );
  expect(found.map(({ i0, i1, sum, cnt, missM }) => [i0, i1, sum, cnt, missM])).toEqual(runs);
});

test('runs of one line are united across unpainted samples only', () => {
  const run = (type: LineFeature['type'], id: number, i0: number, i1: number, missM?: number) => ({
    ft: { f: { type, id } },
    i0,
    i1,
    sum: 10,
    cnt: 2,
    ...(missM && { missM }),
  });
  const paint = Uint8Array.from([1, 1, 1, 0, 0, 1, 1, 1, 1, 1]);
  // The later half of the lift comes first, so the union can't depend on the order given. The
  // `run` with the same id must stay apart, because an id counts only together with its type.
  const runs = [run('lift', 1, 5, 6, 30), run('run', 1, 0, 2), run('lift', 1, 0, 2)];
  // Sample 7 lies between this run and the one ending at 6, and it is painted, so the two stay
  // separate.
  const later = run('lift', 1, 8, 9);
  const merged = { ...run('lift', 1, 0, 6, 30), sum: 20, cnt: 4 };
  expect(mergeSeamClaims([...runs, later], paint)).toEqual([merged, run('run', 1, 0, 2), later]);
  expect(mergeSeamClaims(runs, paint, () => false)).toHaveLength(3);
});

// Only places more than 1 m inside both stations count as inner, and one sample beyond them is
// kept at each end. In the first row samples 3 and 4 are inner, which gives [2, 5]. NaN fails both
// comparisons and so is never inner, but between two inner samples it does no harm. With no inner
// sample the claim stays whole.
test.each([
  { pos: [0, 0, 0, 40, 80, 100, 100], claim: [2, 5] },
  { pos: [0.5, 40, 80, 99.5], claim: [0, 3] },
  { pos: [40, Number.NaN, 80], claim: [0, 2] },
  { pos: [0, 0, 100, 100], claim: [0, 3] }, // stations alone
])('places $pos along a cable of 100 m leave $claim', ({ pos, claim }) => {
  expect(trimLiftClaim(0, pos.length - 1, pos, 100)).toEqual(claim);
});

// Only the ends are trimmed, so the hole at sample 3 stays inside the claim. A single painted
// sample makes both ends meet, which is no claim.
test.each([
  { paint: [0, 0, 1, 0, 1, 0], claim: [2, 4] },
  { paint: [0, 1, 0], claim: null },
  { paint: [0, 0], claim: null },
])('paint on $paint leaves $claim', ({ paint, claim }) => {
  expect(trimToPaint(0, paint.length - 1, Uint8Array.from(paint))).toEqual(claim);
});

// Eight free samples of ten just reach the share of 0.8, so the claim stays whole, taken samples
// included. Seven do not: trimming then helps only if they are side by side, as 3 to 9 are, and at
// least two.
test.each([
  { taken: '..x.....x.', whole: [0, 9], trimmed: [0, 9] },
  { taken: 'xxx.......', whole: null, trimmed: [3, 9] },
  { taken: 'x..x...x..', whole: null, trimmed: null },
  { taken: 'xxxxxxxxx.', whole: null, trimmed: null },
  { taken: 'xxxxxxxxxx', whole: null, trimmed: null },
])('of the samples $taken a claim gets $whole, or $trimmed when trimmed', (row) => {
  const isTaken = (i: number) => row.taken[i] === 'x';
  expect(freeClaim(0, 9, isTaken)).toEqual(row.whole);
  expect(freeClaim(0, 9, isTaken, { trim: true })).toEqual(row.trimmed);
});

const paint = (...path: LonLat[]) => linkStrokes([{ path, radius: 60 }]);

/** To the north with a point every 25 m, each of which becomes a sample. */
const north = (from: number, to: number, east = 0) =>
  Array.from({ length: (to - from) / 25 + 1 }, (_, i) => at(from + 25 * i, east));

test('a waypoint on a lift claims the ride up, on the pass where it lies', () => {
  const [base, top] = [at(0), at(1000)];
  expect(forcedLiftClaim(paint(...north(-250, 1200)), 20, base, top)).toEqual([10, 50]);
  // Painted downhill, the base is the last sample, so none is left after it in which to find the
  // top.
  expect(forcedLiftClaim(paint(top, base), 20, base, top)).toBeNull();
  expect(forcedLiftClaim(linkStrokes([]), 0, base, top)).toBeNull();

  const up = north(0, 1000);
  // The loop 3600 m to the east puts the second ride 9200 m along, outside the 2000 m window
  // around a waypoint on the first.
  const twice = paint(...up, at(1000, 3600), at(0, 3600), ...up);
  const last = twice.n - 1;
  expect(forcedLiftClaim(twice, 5, base, top)).toEqual([0, 40]);
  expect(forcedLiftClaim(twice, last - 5, base, top)).toEqual([last - 40, last]);
});

// A brush of 60 m gives the minimum reach of 140 m. Sample 5 is 125 m short of the road's end and
// 50 m beside it, about 135 m away, while sample 4 is about 158 m away. At 200 m nothing is within
// reach, but the 250 m for dragged waypoints still allows two samples to each side of sample 20.
test.each([
  { why: 'as far as its brush reaches', east: 50, road: north(250, 750), claim: [5, 35] },
  { why: 'as far as told', east: 50, road: north(250, 750), reachM: 60, claim: [9, 31] },
  {
    why: 'a little, beside a road too far away',
    east: 200,
    road: north(475, 500),
    claim: [18, 22],
  },
  { why: 'nothing where there is no road', east: 260, road: north(475, 500), claim: null },
  { why: 'nothing along a single point', east: 0, road: north(500, 500), claim: null },
])('a waypoint on a road claims $why', ({ east, road, reachM, claim }) => {
  const corridor = paint(...north(0, 1000, east));
  expect(forcedRoadClaim(corridor, 18, road, { reachM })).toEqual(claim);
});

test('a claim on a road passes over a short pause and a short detour', () => {
  const road = [at(0), at(5000)];
  // A gap of 175 m gets six connectors, the most that a claim passes over in a row; 200 m gets
  // seven.
  const paused = (gap: number) =>
    linkStrokes([
      { path: north(0, 250), radius: 60 },
      { path: north(250 + gap, 500 + gap), radius: 60 },
    ]);
  expect(forcedRoadClaim(paused(175), 5, road)).toEqual([0, 27]);
  expect(forcedRoadClaim(paused(200), 5, road)).toEqual([0, 10]);

  // At 22 m to the side the paint is just outside the reach of 20 m. A length of 75 makes three
  // stray samples, which are passed over, and 100 makes four, which end the claim.
  const detour = (length: number) =>
    paint(...north(0, 250), ...north(275, 250 + length, 22), ...north(275 + length, 500));
  expect(forcedRoadClaim(detour(75), 5, road, { reachM: 20 })).toEqual([0, 20]);
  expect(forcedRoadClaim(detour(100), 5, road, { reachM: 20 })).toEqual([0, 10]);
});

test('up a road and back down it, a claim takes the way that it is made on', () => {
  const upAndBack = paint(...north(0, 1000), ...north(0, 975).reverse());
  // Both ends of the paint lie 100 m along the road and the turn at sample 40 lies 1100 m along,
  // so the claim is split there. The search for the nearest sample goes 400 m at most, which keeps
  // it on the waypoint's side of the turn.
  const claimAt = (i: number) => forcedRoadClaim(upAndBack, i, [at(-100), at(1500)]);
  expect([claimAt(10), claimAt(70)]).toEqual([
    [0, 40],
    [40, 80],
  ]);
});

test('each stroke gets its share of the pieces', () => {
  const { s, ranges } = linkStrokes([
    { path: [at(0), at(240.4)], radius: 60 },
    { radius: 60 },
    { path: [at(300), at(540)], radius: 60 },
  ]);
  const lift = { kind: 'lift', id: 'l7', name: 'Gondola' } as const;
  const pieces: ReadPiece[] = [
    { kind: 'terrain', from: 0, to: 100 },
    { ...lift, from: 100, to: 400 },
    { kind: 'terrain', from: 400, to: 540 },
  ];
  // Metres restart at 0 in each stroke: the lift's end at 400 is 100 in the stroke that starts at
  // 300. The lift is cut in two, and its part over the gap belongs to neither stroke. The stroke
  // without a path still keeps its place, with an empty list.
  expect(slicePieces(pieces, { s, ranges })).toEqual([
    [
      { kind: 'terrain', from: 0, to: 100 },
      { ...lift, from: 100, to: 240 },
    ],
    [],
    [
      { ...lift, from: 0, to: 100 },
      { kind: 'terrain', from: 100, to: 240 },
    ],
  ]);
});

test('legs are found on the paint in their order, out and back again', () => {
  const outAndBack = paint(...north(0, 1250), ...north(0, 1225).reverse());
  // The places at 625 m are equally near samples 25 and 75, so only the order of the legs can tell
  // the way out from the way back.
  const lines = [
    [at(0, 30), at(625, 30)],
    [at(625, 30), at(1250, 30)],
    [at(1250, 30), at(625, -30)],
    [at(625, -30), at(0)],
  ];
  expect(legSpans(lines, outAndBack)).toEqual([
    { a: 0, b: 25 },
    { a: 25, b: 50 },
    { a: 50, b: 75 },
    { a: 75, b: 100 },
  ]);
});
