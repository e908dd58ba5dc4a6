/*
 * Checks the figures told about a tour from the bottom up: heights cut into climbs and descents,
 * modes chosen along them, numbers for one leg, then times and sums for a whole way. The later
 * tests make their legs with legStats over samples 10 m apart and pass the results on to
 * pathStats, legStarts and legTimes, so a change to legStats can fail the path tests as well. An
 * unknown height, angle or time is NaN, which keeps it from passing for 0.
 */
import { expect, test } from 'vitest';
import type { LegRef, Mode } from '../document/types.ts';
import { autoLegs, needlessTransitions } from './auto-legs.ts';
import { legSeconds, legStats, type SampledLeg } from './leg-stats.ts';
import { legStarts, pathStats } from './path-stats.ts';
import { davSeconds, legTimes } from './tour-time.ts';
import { segmentUpDown } from './up-down.ts';

/**
 * NaN is not equal to itself under ===, but toEqual and toMatchObject accept it as a match, so it
 * can stand in expected values.
 */
const NONE = Number.NaN;

// A piece reads i0, i1, dir, dh, counter. In 100, 50, 56, 0 the bank of 6 m stays below the usual
// 25 and becomes the counter of one descent; with riseThr 5 it ends the descent and is a climb of
// its own. In 100, 110, 120, 60 the first 20 m are settled only at the last sample, when the span
// reaches 25 m, so the code has to look back and cut at the high point.
test.each([
  { h: [NONE, 5, NONE], pieces: [] },
  { h: [100, 110, 120], pieces: [[0, 2, 0, 20, 0]] },
  { h: [0, 50, 30, 100], pieces: [[0, 3, 1, 100, 20]] },
  { h: [100, 50, 56, 0], pieces: [[0, 3, -1, -100, 6]] },
  {
    h: [100, 50, 56, 0],
    riseThr: 5,
    pieces: [
      [0, 1, -1, -50, 0],
      [1, 2, 1, 6, 0],
      [2, 3, -1, -56, 0],
    ],
  },
  { h: [100, 110, 120, 60], pieces: [[0, 3, -1, -40, 20]] },
  {
    h: [100, 110, 120, 60],
    riseThr: 5,
    pieces: [
      [0, 2, 1, 20, 0],
      [2, 3, -1, -60, 0],
    ],
  },
  // A ridge: its last dip is too small to end the climb.
  { h: [NONE, 0, 60, NONE, 40, 100, 90], pieces: [[1, 6, 1, 90, 20]] },
])('$h m fall into climbs and descents, a rise counting from $riseThr m', (given) => {
  const { h, riseThr, pieces } = given;
  const found = segmentUpDown(h, 25, riseThr ? { riseThr } : {});
  expect(found.map(({ i0, i1, dir, dh, counter }) => [i0, i1, dir, dh, counter])).toEqual(pieces);
});

/**
 * The last of n samples lies at (n - 1) * 10 m, so 31 of them span 300 m.
 */
const every10 = (n: number) => Array.from({ length: n }, (_, i) => i * 10);

// Neighbouring legs share the sample where they meet. Level ground is expected as ski, unknown
// ground as skin, and unknown heights at the ends still belong to the leg. The rise of 40 m over
// 10 m is about 76°, yet stays skin with bootFrom at 90.
test.each([
  {
    s: [0, 100, 110, 200],
    h: [100, 50, 56, 0],
    climbThr: 5,
    legs: ['ski 0-1', 'walk 1-2', 'ski 2-3'],
  },
  { s: [0, 10, 20], h: [7, 7, 7], legs: ['ski 0-2'] },
  { s: [0, 10, 20], h: [NONE, NONE, NONE], legs: ['skin 0-2'] },
  { s: [0, 10, 20, 30], h: [NONE, 0, 40, NONE], legs: ['skin 0-3'], bootFrom: 90 },
  {
    // 100 m at 17°, 100 m at 45°, and on at 17°: booted until a whole window is skinnable.
    s: every10(31),
    h: every10(31).map((s) => 0.3 * s + 0.7 * Math.min(100, Math.max(0, s - 100))),
    legs: ['skin 0-9', 'boot 9-22', 'skin 22-30'],
  },
])('over $h m one travels $legs', ({ s, h, legs, ...options }) => {
  const found = autoLegs(s, h, options);
  expect(found.map(({ mode, i0, i1 }) => `${mode} ${i0}-${i1}`)).toEqual(legs);
});

test.each([
  { modes: ['ski', 'skin', 'piste'], length: 100, become: ['ski', 'ski', 'piste'] },
  { modes: ['ski', 'skin', 'piste'], length: 500, become: ['ski', 'skin', 'piste'] },
  { modes: ['skin', 'ski', 'skin'], length: 100, become: ['skin', 'skin', 'skin'] },
  { modes: ['skin', 'boot'], length: 60, become: ['boot', 'boot'] },
  { modes: ['boot', 'skin'], length: 60, become: ['boot', 'skin'] },
] satisfies { modes: Mode[]; length: number; become: Mode[] }[])(
  'legs of $length m: $modes become $become',
  ({ modes, length, become }) => {
    // Climb, descent and free are the same for all legs, so the cases differ only in length and in
    // the order of modes. Order matters: 60 m of skin before boot is given up, but after boot it
    // stays.
    const legs = modes.map((mode) => ({ mode, free: true, up: 10, down: 10, length }));
    expect(needlessTransitions(legs)).toEqual(become);
  },
);

const road: LegRef = { src: 'osm', kind: 'road', id: 1, name: '', cls: 'track', group: 'track' };
const lift: LegRef = { src: 'openskimap', kind: 'lift', id: 'a', name: '', area: ['x', 'Xland'] };
/**
 * Two heights make a leg of 10 m, three one of 20 m. Whatever is given in more replaces the
 * defaults, s included.
 */
const leg = (mode: Mode, h: number[], more: Partial<SampledLeg> = {}) =>
  legStats({ mode, s: every10(h.length), h, ...more });

// The track gains 150 m over 300 m, about 27°. The time fits the longer way walked: (0.4616 km +
// 150 / 100) / 4 hours is 1765 s, where the plain 300 m would give 1620 s.
test('a steep skin track winds, and a road does not', () => {
  const h = every10(31).map((s) => s / 2);
  const winding = leg('skin', h);
  expect(winding.walked).toBeCloseTo(461.6, 1);
  expect(winding.switchbacks).toBe(1);
  expect(winding.seconds).toBeCloseTo(1765, 0);
  expect(leg('skin', h, { ref: road }).walked).toBe(300);
});

// One way climbs 300 m and loses 20; the way back swaps the two, so each total is 320, and 40 m of
// length count twice.
test('a leg there and back climbs and descends both', () => {
  const outAndBack = leg('skin', [0, 100, 200, 300, 280], { back: true });
  expect(outAndBack).toMatchObject({ up: 320, down: 320, length: 80 });
});

// The parts overlap by one sample, so no step between them is lost: 2 + 1 + 2 = 5. A threshold
// applied within each leg would swallow such small rises.
test('a tour cut into many legs climbs as much as in one', () => {
  const h = [1000, 1001, 1002, 1003, 1004, 1005];
  const cut = [h.slice(0, 3), h.slice(2, 4), h.slice(3)].map((part) => leg('skin', part).up);
  expect(cut).toEqual([2, 1, 2]);
  expect(leg('skin', h).up).toBe(5);
});

test('a ride counts its stations, and takes its wait', () => {
  const blind = leg('lift', [NONE, 1500, NONE]);
  expect(blind).toMatchObject({ up: 0, coverage: 0, hmin: NONE, seconds: 20 / 4 + 240 });
  // The 3000 in the middle is ground under the cable and counts neither for the climb nor for the
  // highest point: 1500 - 1000 = 500.
  expect(leg('lift', [1000, 3000, 1500], { ref: lift })).toMatchObject({ up: 500, hmax: 1500 });
  // Without any length a share would be 0 / 0, so it is told as unknown.
  expect(leg('skin', [])).toMatchObject({ length: 0, over30: NONE, depth: NONE });
});

// Five samples bound four stretches of 10 m, and the one that ends in an unknown angle drops out
// of the divisor, which leaves thirds. Counting samples instead would give 3/4 and 2/4.
test('shares of a leg are shares of its length', () => {
  const slope = [50, 29, 31, 36, NONE];
  const { over30, over35 } = leg('ski', [40, 30, 20, 10, 0], { slope });
  expect([over30, over35]).toEqual([2 / 3, 1 / 3]);
});

test.each([
  ['skin', { length: 2000, up: 600, down: 0 }, 7200],
  ['ski', { length: 3000, up: 0, down: 900 }, 4320],
  ['lift', { length: 1200, up: 300, down: 0 }, 540],
  ['transit', { length: 8000, up: 0, down: 0 }, 1000],
  ['boot', { length: 300, up: 270, down: 75 }, 3960],
] as const)('%s over %o takes %d s', (mode, stats, seconds) => {
  expect(legSeconds({ mode, ...stats })).toBeCloseTo(seconds, 6);
});

test('a tour takes the time of the guidebooks, lifts their own, and its legs their shares', () => {
  // 6 km take 1.5 h and 1200 m up 3.43 h; the shorter counts by half, and the descent adds 1.2 h:
  // 5.38 h. In the next line distance is the longer part, so height is halved.
  expect(davSeconds({ km: 6, up: 1200, skiDown: 1200 })).toBeCloseTo(19_363, 0);
  expect(davSeconds({ km: 10, up: 600, footDown: 600 })).toBeCloseTo(16_406, -1);
  const timed = (mode: Mode, length: number, up: number, down: number, seconds: number) => ({
    mode,
    length,
    up,
    down,
    seconds,
    coverage: 1,
  });
  const way = [
    timed('lift', 2000, 500, 0, 600),
    timed('skin', 4000, 700, 0, 10_000),
    timed('boot', 2000, 500, 0, 6000),
    timed('piste', 3000, 0, 1200, 4000),
  ];
  const [lift, skin, boot, piste] = legTimes(way);
  // The 19,363 s from above plus the lift's own 600. Skin and boot split the time on foot 10,000
  // to 6000, and the piste gets what the descent adds, 1.2 h or 4320 s.
  expect(lift + skin + boot + piste).toBeCloseTo(19_963, 0);
  expect([lift, boot / skin, piste]).toEqual([600, 0.6, 4320].map((n) => expect.closeTo(n)));
  // Whoever plans when to turn round reads the climb's time before the way down is drawn, and after.
  const [, alone] = legTimes(way.slice(0, 2));
  const [, followed] = legTimes([way[0], way[1], way[3]]);
  expect(followed).toBeCloseTo(alone, 6);
  // The legs' own seconds add up to 0 here; legTimes then divides by 1, as 0 / 0 would make the
  // time NaN.
  expect(legTimes([timed('skin', 0, 0, 0, 0)])).toEqual([0]);
});

test('a way sums its legs and has their steepest ground, lifts aside, and the clock along it ends with the whole', () => {
  const legs = [
    leg('skin', [1000, 1050, 1100, 1200], { slope: [20, 42, 42, 50] }),
    leg('ski', [1200, 1100], { depth: [1, 2], powder: [0.2, 0.2] }),
    leg('lift', [1100, 1500], { ref: lift, slope: [70, 70] }),
    leg('lift', [1500, 1600], { ref: lift }),
    leg('piste', [1600, 1500], { depth: [9, 9] }),
    leg('skin', [1500, 1510], { ref: road }),
  ];
  const path = pathStats(legs);
  // 42° is held over 20 m, 50° at a single sample only, and 70° lies under a lift. Both lifts name
  // the same area, which is listed once. The depth is the mean of 1 and 2, without the 9 of the
  // piste.
  expect(path).toMatchObject({
    length: 80,
    humanUp: 210,
    liftUp: 500,
    skiDown: 200,
    offPisteDown: 100,
    hmin: 1000,
    hmax: 1600,
    steepTerrain: 42,
    roadLength: 10,
    areas: [['x', 'Xland']],
    transitions: 2,
    descentDepth: 1.5,
    coverage: 1,
  });
  expect(path.descentPowder).toBeCloseTo(0.2, 9);
  // The start of the last leg plus its time must reach the total, or clock and sum would drift
  // apart.
  expect(legStarts(legs).at(-1)! + legTimes(legs).at(-1)!).toBeCloseTo(path.seconds, 6);
  expect(pathStats([])).toMatchObject({ length: 0, seconds: 0, coverage: 1, hmin: NONE });
});

test('of a climb that is known in part neither its heights nor its time are told, and a lift keeps both', () => {
  const ride = leg('lift', [1000, 1500], { ref: lift });
  const known = leg('skin', [1500, 1600, 1700]);
  const unknown = leg('ski', [1700, NONE, NONE]);
  expect(pathStats([ride, known, unknown])).toMatchObject({
    seconds: NONE,
    humanUp: NONE,
    skiDown: NONE,
    pisteDown: 0,
    liftUp: 500,
    hmax: NONE,
    hmin: NONE,
  });
  // The skin leg is fully known but gets NaN too: the rule is applied to all legs on foot and on
  // skis together, so one gap spoils each share.
  expect(legTimes([ride, known, unknown])).toEqual([ride.seconds, NONE, NONE]);
  const climbOf = (coverage: number) => pathStats([{ ...known, coverage }]).humanUp;
  // The two values lie on either side of the 0.98 that isGroundKnown asks for.
  expect([0.99, 0.95].map(climbOf)).toEqual([200, NONE]);
  // What lies under a bus says nothing of the tour.
  const bus = leg('transit', [NONE, NONE, NONE, NONE]);
  expect(pathStats([bus, known])).toMatchObject({ humanUp: 200, coverage: 1 });
});

// Both legs are equally long, so taking the unknown powder as 0 would halve the result to 0.1.
test('fresh snow on the way down is not thinned by a leg that nobody knows it of', () => {
  const known = leg('ski', [1200, 1100], { depth: [1, 1], powder: [0.2, 0.2] });
  const unknown = leg('ski', [1100, 1000], { depth: [1, 1] });
  expect(pathStats([known, unknown])).toMatchObject({
    descentPowder: expect.closeTo(0.2, 9),
  });
});
