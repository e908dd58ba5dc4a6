/*
 * Checks the follow rules and the heading geometry as plain functions, without a map or a sensor.
 * Two helpers make the harder inputs: one turns a phone's posture into sensor angles for `facing`,
 * the other places a camera, so that two poses can go through `measureMove` and on to
 * `classifyMove`.
 */
import { Euler, MathUtils, Quaternion, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { angleDiff } from '../camera/angles.ts';
import {
  bearingOf,
  classifyMove,
  compassPoor,
  createHeadingFilter,
  type FollowEvent,
  type FollowState,
  faceBearing,
  measureMove,
  nextState,
  poseOf,
} from './follow-rules.ts';
import { facing } from './heading.ts';

/**
 * The lists of next states below go by this order, so a new event needs one more entry in each
 * row.
 */
const EVENTS: readonly FollowEvent[] = ['press', 'located', 'failed', 'pan', 'rotate'];

test.each<[FollowState, boolean, FollowState[]]>([
  ['off', true, ['locating', 'off', 'off', 'off', 'off']],
  ['locating', true, ['locating', 'follow', 'off', 'locating', 'locating']],
  ['follow', false, ['follow', 'follow', 'follow', 'off', 'follow']],
  ['follow', true, ['heading', 'follow', 'follow', 'off', 'follow']],
  ['heading', false, ['follow', 'heading', 'heading', 'off', 'follow']],
])('from %s, with a compass: %s', (state, heading, next) => {
  expect(EVENTS.map((event) => nextState(state, event, { heading }))).toEqual(next);
});

test.each([
  [10, 350, 20],
  [350, 10, -20],
  [0, 180, 180],
  [180, 0, 180],
])('from %2$d to %1$d the short way is %3$d', (a, b, diff) => {
  expect(angleDiff(a, b)).toBe(diff);
});

test('the compass is smoothed across north', () => {
  const filter = createHeadingFilter();
  expect(filter.push(Number.NaN, 0)).toBeNaN();
  expect(filter.push(350, 1000)).toBe(350);
  // 280 ms is one time constant, which covers 1 - 1/e = 0.632 of the 20 degrees: 350 + 12.64 wraps
  // to 2.64.
  expect(filter.push(10, 1280)).toBeCloseTo(2.64, 2);
  expect(filter.push(Number.NaN, 1300)).toBe(filter.value);
});

// Between 20 and 30 degrees the last answer holds, so 25 is poor only if it was before.
test.each([
  [25, null, false, false],
  [25, null, true, true],
  [35, null, false, true],
  [15, null, true, false],
  [null, 0, false, true],
  [null, null, true, false],
])('%d degrees of error, status %d, poor before %s: %s', (accuracy, status, was, isPoor) => {
  expect(compassPoor(accuracy, status, was)).toBe(isPoor);
});

/** Turned to the bearing, then raised from the table, then leaned in the plane of its screen: degrees. */
function attitude(bearing: number, raised: number, leaned: number) {
  const [right, screenward] = [new Vector3(1, 0, 0), new Vector3(0, 0, 1)];
  const turn = (axis: Vector3, deg: number) =>
    new Quaternion().setFromAxisAngle(axis, MathUtils.degToRad(deg));
  // The bearing is negated because it runs clockwise, and a positive turn about the upward axis
  // does not.
  const held = turn(screenward, -bearing)
    .multiply(turn(right, raised))
    .multiply(turn(screenward, leaned));
  // Device angles turn about z, then x, then y. Raised past upright, a posture comes out with beta
  // below 90 and the other two half a turn on, which `facing` takes because it uses only their
  // sines and cosines.
  const { x, y, z } = new Euler().setFromQuaternion(held, 'ZXY');
  const [beta, gamma, alpha] = [x, y, z].map(MathUtils.radToDeg);
  return { alpha: alpha!, beta: beta!, gamma: gamma! };
}

test.each([
  ['flat', 0, 0, 0, 0],
  ['raised', 70, 0, 0, 0],
  ['upright', 90, 0, 0, 0],
  ['held above the eyes', 110, 0, 0, 0],
  ['raised, leaning a little', 70, 5, 0, 9],
  ['raised, leaning', 70, 10, 0, 9],
  ['almost upright, leaning', 80, -10, 0, 9],
  ['sideways, flat', 0, 90, 90, 0],
  ['sideways, raised', 70, 90, 90, 0],
  ['sideways the other way, raised, leaning', 80, -80, 270, 9],
])('a phone %s tells where its holder looks', (_, raised, leaned, screenDeg, withinDeg) => {
  for (const bearing of [0, 130, 250]) {
    const off = angleDiff(facing(attitude(bearing, raised, leaned), screenDeg), bearing);
    expect(Math.abs(off)).toBeLessThanOrEqual(withinDeg + 1e-6);
  }
});

/** Looks at (x, 0, 0) along a bearing, from `dist` metres. */
function pose(x: number, dist: number, bearing = 0) {
  const target = { x, y: 0, z: 0 };
  const camera = { x, y: dist * 0.6, z: dist * 0.8 };
  faceBearing(camera, target, bearing);
  expect(bearingOf(camera, target)).toBeCloseTo(bearing);
  return poseOf(camera, target);
}

test.each([
  ['a pan', pose(100, 1000), { pan: true, rotate: false }],
  ['a small pan', pose(50, 1000), { pan: false, rotate: false }],
  ['a zoom toward the edge', pose(500, 500), { pan: false, rotate: false }],
  ['a twist of two fingers', pose(200, 1000, 30), { pan: false, rotate: true }],
])('%s is told from other moves', (_, after, kind) => {
  expect(classifyMove(measureMove(pose(0, 1000), after))).toEqual(kind);
});
