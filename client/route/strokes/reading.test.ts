/*
 * Checks the decisions made from a route's heights and lengths: the mode of each leg, whether a
 * peak is visited, and which way a stretch of paint is meant to go. Inputs are plain numbers,
 * without a corridor or map. Many rows come in pairs just on either side of a limit, so a changed
 * constant shows up as a failing row.
 */
import { expect, test } from 'vitest';
import type { Mode } from '../document/types.ts';
import type { ModeLeg } from '../stats/auto-legs.ts';
import { decideModes } from './modes.ts';
import { peakPoints } from './peaks.ts';
import { isSameModeRoute, strokeStretchPlan } from './stretch.ts';

/** Metres of climb (below 0: of descent) over metres of length; `own` legs keep their mode. */
type Row = readonly [mode: Mode, rise: number, length: number, own?: 'own'];

const bootpack: Row = ['boot', 200, 300];

// The rules run in turn on the same modes, so a row can pass through several. In the level stretch
// between descents, the skinned leg is first turned into a walk as a short ascent, and then both
// walks are skied, as 5 m of climb and 400 m of length are still allowed. A walk of 100 m joins
// the ascents around it, one of 101 m parts them, and each side is then judged by its own climb.
test.each<{ why: string; legs: Row[]; modes: string }>([
  {
    why: 'skins stay on through a dip',
    legs: [
      ['skin', 100, 500],
      ['ski', -20, 300],
      ['skin', 100, 500],
    ],
    modes: 'skin skin skin',
  },
  {
    why: 'but not through a deep one',
    legs: [
      ['skin', 100, 500],
      ['ski', -31, 300],
      ['skin', 100, 500],
    ],
    modes: 'skin ski skin',
  },
  {
    why: 'a short ascent is walked',
    legs: [
      ['skin', 10, 150],
      ['walk', 0, 50],
      ['skin', 15, 100],
    ],
    modes: 'walk walk walk',
  },
  {
    why: 'unless a part of it is the person’s own',
    legs: [
      ['skin', 10, 150],
      ['walk', 0, 50],
      ['skin', 15, 100, 'own'],
    ],
    modes: 'skin walk skin',
  },
  {
    why: 'a higher one is skinned, its short walk too',
    legs: [
      ['skin', 10, 150],
      ['walk', 0, 100],
      ['skin', 25, 100],
    ],
    modes: 'skin skin skin',
  },
  {
    why: 'a longer walk parts two ascents',
    legs: [
      ['skin', 10, 150],
      ['walk', 0, 101],
      ['skin', 35, 100],
    ],
    modes: 'walk walk skin',
  },
  { why: 'too long to walk', legs: [['skin', 20, 500]], modes: 'skin' },
  {
    why: 'no skins for the last metres to a bootpack',
    legs: [['ski', -300, 900], ['skin', 10, 60], bootpack],
    modes: 'ski boot boot',
  },
  {
    why: 'skins that are on stay on',
    legs: [['skin', 300, 900, 'own'], ['skin', 10, 60], bootpack],
    modes: 'skin skin boot',
  },
  {
    why: 'nor between two bootpacks, in however many pieces',
    legs: [bootpack, ['skin', 10, 30], ['skin', 10, 40], bootpack],
    modes: 'boot boot boot boot',
  },
  { why: 'nor off at the end', legs: [bootpack, ['skin', 10, 60]], modes: 'boot skin' },
  {
    why: 'a level stretch between descents is skied',
    legs: [
      ['ski', -300, 900],
      ['walk', 2, 200],
      ['skin', 3, 200],
      ['piste', -300, 900, 'own'],
    ],
    modes: 'ski ski ski piste',
  },
  {
    why: 'a rise is not',
    legs: [
      ['ski', -300, 900],
      ['walk', 6, 200],
      ['piste', -300, 900, 'own'],
    ],
    modes: 'ski walk piste',
  },
  {
    why: 'nor a level way out',
    legs: [
      ['ski', -300, 900],
      ['walk', 2, 200],
    ],
    modes: 'ski walk',
  },
  { why: 'nothing', legs: [], modes: '' },
])('modes: $why', ({ legs, modes }) => {
  // Climb and descent are both given as positive metres, so a falling leg has `up` 0 and can't
  // cancel the climb of its neighbours.
  const given = legs.map(
    ([mode, rise, length, own]): ModeLeg => ({
      mode,
      free: !own,
      up: Math.max(0, rise),
      down: Math.max(0, -rise),
      length,
    }),
  );
  expect(decideModes(given).join(' ')).toBe(modes);
});

// On the way up, the first row gives 100 − 0.3 × 50 − 40 × 0.5 + 0.2 × 100 = 85. With a top 40 m
// above the line the same peak is on the way down: 40 − 2 × 50 − 120 × 0.5 + 20 = −100. At 39 m it
// still counts as up, and the bonus for prominence stops at 40. A missing height costs no climb,
// but a radius of 0 makes the detour infinite.
test.each([
  [
    { d: 50, r: 100, hPeak: 2050, hLine: 2000, prom: 100 },
    { score: 85, down: false, on: false },
  ],
  [
    { d: 50, r: 100, hPeak: 2050, hLine: 2000, hTop: 2040, prom: 100 },
    { score: -100, down: true, on: false },
  ],
  [
    { d: 20, r: 100, hPeak: 1990, hLine: 2000, hTop: 2039, prom: 900 },
    { score: 132, down: false, on: true },
  ],
  [
    { d: 30, r: 0 },
    { score: -Infinity, down: false, on: false },
  ],
  [
    { d: 0, r: 100, hPeak: Number.NaN, hLine: 2000 },
    { score: 100, down: false, on: true },
  ],
  [{}, { score: -Infinity, down: false, on: false }],
])('the peak %o scores %o', (query, points) => {
  expect(peakPoints(query)).toEqual(points);
});

/** Heights every 50 m of height, through these turns. */
const profile = (...turns: number[]) =>
  turns.flatMap((to, i) => {
    // The first turn has none before it and yields just its own height. A turn at height 0 is a
    // real height, so only a missing one may be replaced.
    const from = turns[i - 1] ?? to;
    const steps = Math.max(1, Math.abs(to - from) / 50);
    // Counting from `k + 1` leaves out the starting height, which the previous part has already
    // ended with, so no turn appears twice.
    return Array.from({ length: steps }, (_, k) => from + ((k + 1) * (to - from)) / steps);
  });

// `net` is the end minus the start, and `maxRev` the largest move against the main direction: 400
// down to 150 is 250. Between two heights, a rise of 6 m is a climb and one of 5 m is level. In
// the last row the start height of 100 changes `net` to 300, while `rng` stays at the 400 of the
// samples; the NaN at either end is passed over.
test.each([
  {
    why: 'a climb over a foothill',
    h: profile(0, 400, 150, 600),
    plan: { intent: 1, tryContinuous: true, deliberate: true, rng: 600, net: 600, maxRev: 250 },
    dirs: [1, -1, 1],
  },
  {
    why: 'a descent with a small rise',
    h: profile(900, 400, 600, 0),
    plan: { intent: -1, tryContinuous: true, deliberate: false, maxRev: 200 },
    dirs: [-1, 1, -1],
  },
  {
    why: 'a climb that runs on down the other side',
    h: profile(0, 500, 300),
    plan: { intent: 0, tryContinuous: false, deliberate: true, rng: 500, net: 300 },
    dirs: [1, -1],
  },
  {
    why: 'out and back',
    h: profile(0, 400, 0),
    plan: { intent: 0, tryContinuous: false, deliberate: true, net: 0, maxRev: 0 },
    dirs: [1, -1],
  },
  { why: 'two heights', h: [0, 6], plan: { intent: 1, tryContinuous: true }, dirs: [0] },
  { why: 'two level ones', h: [0, 5], plan: { intent: 0, tryContinuous: true }, dirs: [0] },
  {
    why: 'the heights of its ends alone',
    h: [],
    ends: { hStart: 2000, hEnd: 1990 },
    plan: { intent: -1, tryContinuous: true, deliberate: false, rng: 10, net: -10 },
    dirs: [0],
  },
  {
    why: 'a climb that the route begins above',
    h: [Number.NaN, ...profile(0, 400), Number.NaN],
    ends: { hStart: 100 },
    plan: { intent: 1, rng: 400, net: 300 },
    dirs: [1],
  },
])('a stretch of $why', ({ h, ends, plan, dirs }) => {
  const found = strokeStretchPlan(h, ends);
  expect(found).toMatchObject(plan);
  expect(found.stops.map(({ dir }) => dir)).toEqual(dirs);
  // The last stop is the last sample even where its height is NaN, and index 0 when there are no
  // heights.
  expect(found.stops.at(-1)!.i).toBe(Math.max(0, h.length - 1));
});

// A walk fits into a way up but not into a way down, and a route without pieces goes neither way.
test.each<{ modes: Mode[]; up: boolean; down: boolean }>([
  { modes: ['skin', 'walk', 'boot'], up: true, down: false },
  { modes: ['ski', 'walk'], up: false, down: false },
  { modes: ['ski', 'ski'], up: false, down: true },
  { modes: [], up: false, down: false },
])('a route of $modes goes one way', ({ modes, up, down }) => {
  const pieces = modes.map((mode) => ({ mode }));
  // The directions are asked in the order up, down, none; for direction 0 the answer is false in
  // each row.
  expect(([1, -1, 0] as const).map((dir) => isSameModeRoute(pieces, dir))).toEqual([
    up,
    down,
    false,
  ]);
});
