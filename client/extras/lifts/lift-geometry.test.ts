/*
 * Checks that `patchLifts` leaves the same numbers in an existing geometry as a fresh build would,
 * and marks only the changed lift for upload. It must refuse when the count of lifts or of points
 * differs.
 */
import type { BufferGeometry, InterleavedBufferAttribute } from 'three';
import { expect, test } from 'vitest';
import { type DrawnLift, liftGeometry, patchLifts } from './lift-geometry.ts';
import { linesOfLift } from './lift-lines.ts';
import { ropeOf } from './rope.ts';

/**
 * A straight gondola on level ground: the length settles how many points it has, the ground only
 * their heights.
 */
function liftAt(z: number, groundM: number, lengthM = 600): DrawnLift {
  const rope = ropeOf('gondola', { x: [0, lengthM], z: [z, z] }, () => groundM);
  return { lines: rope ? linesOfLift(rope) : [], color: 0x112233, wmul: 1 };
}

const built = (lifts: readonly DrawnLift[]) =>
  liftGeometry(lifts, () => false).next().value as BufferGeometry;
const numbersOf = (geometry: BufferGeometry) =>
  (geometry.getAttribute('position') as InterleavedBufferAttribute).data;

test('a lift on new ground is written over itself, and one with other points asks for a new geometry', () => {
  const drawn = [liftAt(0, 1000), liftAt(50, 1000, 900), liftAt(90, 1000)];
  const geometry = built(drawn);
  const raised = drawn.with(1, liftAt(50, 1040, 900));
  expect(patchLifts(geometry, drawn, raised)).toBe(true);
  expect(numbersOf(geometry).array).toEqual(numbersOf(built(raised)).array);
  // The range has to begin where the first lift's numbers end and stop where the second's do.
  const [{ start, count } = { start: 0, count: 0 }] = numbersOf(geometry).updateRanges;
  expect([start, start + count]).toEqual(
    [1, 2].map((lifts) => numbersOf(built(raised.slice(0, lifts))).array.length),
  );

  expect(patchLifts(geometry, raised, raised.with(1, liftAt(50, 1040, 300)))).toBe(false);
  expect(patchLifts(geometry, raised, raised.slice(1))).toBe(false);
});
