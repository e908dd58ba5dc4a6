/*
 * Verifies picking by a round trip: a known place is bent, a ray is aimed at the result, and the
 * solver must return the flat place it started from. Rays that meet no ground must give null.
 */
import { expect, test } from 'vitest';
import { Frame } from './frame.ts';
import { curve, curveParams } from './globe-bend.ts';
import { curvedHit } from './globe-pick.ts';

const frame = new Frame({ lon0: 4, lat0: 49, latRef: 46.5 });
const [xT, zT] = frame.toWorld(11, 46.5);
const hills = (x: number, z: number) => 1500 + 800 * Math.sin(x / 40_000) * Math.cos(z / 30_000);

function rayTo(from: [number, number, number], to: { x: number; y: number; z: number }) {
  // `from` is an offset from the look point, whereas `to` is already in frame coordinates.
  const [x, y, z] = [xT + from[0], from[1], zT + from[2]];
  const length = Math.hypot(to.x - x, to.y - y, to.z - z);
  const direction = { x: (to.x - x) / length, y: (to.y - y) / length, z: (to.z - z) / length };
  return { origin: { x, y, z }, direction };
}

// The first two bends start the search on the sphere; 0.2 is below 0.5 and starts on the sea
// plane.
test.each([
  [1, 16_000_000, 2_500_000, -900_000],
  [0.7, 2_500_000, 300_000, 400_000],
  [0.2, 700_000, -150_000, 90_000],
])('bent by %s, the place under the pointer is the one drawn there', (k, up, east, south) => {
  const bend = curveParams(frame, xT, zT, k);
  const [x, z] = [xT + east, zT + south];
  // Heights are doubled before bending, as `curvedHit` does with `exag` 2, yet the returned `h`
  // must be the plain height.
  const drawn = curve(bend, { x, y: hills(x, z) * 2, z });
  const hit = curvedHit(bend, rayTo([0, up, up / 3], drawn), hills, 2);
  expect(Math.hypot((hit?.x ?? 0) - x, (hit?.z ?? 0) - z)).toBeLessThan(up * 1e-5);
  expect(hit?.h).toBeCloseTo(hills(x, z), 0);
});

test('no ground lies beside the Earth, above the camera or on the far side', () => {
  const globe = curveParams(frame, xT, zT, 1);
  const camera = { x: xT, y: 9_000_000, z: zT };
  // The vertical ray passes 300 m outside the sphere's radius.
  const beside = { x: xT + 6_371_300, y: -6_371_000, z: zT };
  const ray = rayTo([6_371_300, 9_000_000, 0], beside);
  expect(curvedHit(globe, ray)).toBeNull();
  const up = { origin: camera, direction: { x: 0, y: 1, z: 0 } };
  expect(curvedHit(globe, up)).toBeNull();
  expect(curvedHit({ ...globe, k: 0.2 }, up)).toBeNull();
});
