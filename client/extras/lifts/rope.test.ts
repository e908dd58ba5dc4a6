/*
 * Checks how supports are placed, dropped and raised, and which lines come of them. The ground is
 * a plain function of x, since each course runs east along z = 0, so the expected numbers can be
 * worked out by hand.
 */
import { expect, test } from 'vitest';
import { linesOfLift, POINT_SIZE } from './lift-lines.ts';
import { hasNewGround, ropeOf, topOf } from './rope.ts';

/** To the east, in one piece. */
const course = (lengthM: number) => ({ x: [0, lengthM], z: [0, 0] });
const level: (x: number) => number = () => 1000;
const supportsOf = (kind: string, lengthM: number, ground = level) =>
  ropeOf(kind, course(lengthM), ground)?.supports.map(({ x }) => Math.round(x));

// Under 30 m there is no rope. Otherwise the spacing is rounded to whole spans: 1000 / 210 gives
// 5, and 2000 / 800 = 2.5 gives 3.
test.each([
  ['chair_lift', 25, undefined],
  ['chair_lift', 100, [0, 100]],
  ['chair_lift', 1000, [0, 200, 400, 600, 800, 1000]],
  ['cable_car', 2000, [0, 667, 1333, 2000]],
])('a %s of %d m stands on supports at %j', (kind, lengthM, expected) =>
  expect(supportsOf(kind, lengthM)).toEqual(expected),
);

test('the rope spans a hollow, and is raised over a hump', () => {
  const hollow = (depthM: number) => (x: number) => (Math.abs(x - 200) < 20 ? 1000 - depthM : 1000);
  // The stations' tops are at 1006. A 12 m pylon reaches 982 in the first hollow, 24 m under the
  // line, but 967 in the second: 39 m, past the limit of 35.
  expect(supportsOf('chair_lift', 400, hollow(30))).toEqual([0, 200, 400]);
  expect(supportsOf('chair_lift', 400, hollow(45))).toEqual([0, 400]);

  const hump = (x: number) => (Math.abs(x - 100) < 30 ? 1010 : 1000);
  const rope = ropeOf('chair_lift', course(200), hump);
  const lowest = Math.min(...(rope?.supports.map(topOf) ?? []));
  // At mid-span the rope hangs at 1006 - 6 = 1000 but needs 1015, so both ends rise by 15 m.
  expect(lowest - 0.03 * 200).toBeCloseTo(1015, 0);
  const early = ropeOf('chair_lift', course(200), level);
  // The hump lies between the two stations, so only the points of the span can notice it.
  expect([level, hump].map((ground) => early && hasNewGround(early, ground))).toEqual([
    false,
    true,
  ]);
});

test('ground that has not come is taken from beside it, and without any there is no rope', () => {
  const east = (x: number) => (x > 500 ? 1500 : Number.NaN);
  const grounds = ropeOf('gondola', course(1040), east)?.supports.map(({ groundM }) => groundM);
  // Supports stand every 260 m; those at 0 and 260 have no ground and take the first there is.
  expect(grounds).toEqual([1500, 1500, 1500, 1500, 1500]);
  expect(ropeOf('gondola', course(1040), () => Number.NaN)).toBeNull();
});

test('a gondola hangs from two ropes beside each other, which a beam on each pylon carries', () => {
  const rope = ropeOf('gondola', course(520), level);
  const lines = rope ? linesOfLift(rope) : [];
  const zOf = (points: Float32Array) =>
    Array.from({ length: points.length / POINT_SIZE }, (_, i) => points[i * POINT_SIZE + 2]);
  const [first, second, stem, beam] = lines.map(({ points }) => new Set(zOf(points)));
  expect(lines).toHaveLength(4);
  expect([...(first ?? []), ...(second ?? [])].map((z) => z?.toFixed(1))).toEqual(['-2.2', '2.2']);
  expect(stem?.size).toBe(1);
  expect([...(beam ?? [])].map((z) => z?.toFixed(2))).toEqual(['-3.52', '3.52']);
});
