/*
 * Checks the camera moves on a bare rig of two points and four limits, so that no renderer or map
 * is needed. The moves change the rig in place, and the tests read the result off its points or
 * from the answer.
 */
import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { dolly, type Rig, tilt, yaw, zoomAbout } from './camera-moves.ts';

const DOWN = new Vector3(0, -1, 0);

/** A camera straight above its look point. */
function above({ heightM = 1000, minDistance = 30, maxDistance = 320_000 } = {}): Rig {
  const limits = { minPolarAngle: 0.02, maxPolarAngle: 1.5, minDistance, maxDistance };
  return {
    camera: { position: new Vector3(0, heightM, 0) },
    controls: { target: new Vector3(), ...limits },
  };
}

// Out undoes in: 941.76 / 1000 equals 1000 / 1061.84. From 60 m the share would be under 4 m, so
// the least step of 10 m applies. From 20 m the factor is that of 25 m, 35 / 25, which gives 28.
test.each([
  ['one notch in, from afar', 1000, 1, 941.76],
  ['one notch out', 1000, -1, 1061.84],
  ['the least step', 60, 1, 50],
  ['out from close by', 20, -1, 28],
])('%s: from %d m by %d to %d m', (_, heightM, notches, endM) => {
  const rig = above({ heightM });
  const anchor = new Vector3();
  expect(zoomAbout(rig, anchor, DOWN, notches)).toBe(true);
  expect(rig.camera.position.distanceTo(anchor)).toBeCloseTo(endM, 1);
});

test('close to the ground, zooming in flies on instead', () => {
  const rig = above({ heightM: 50 });
  const ahead = new Vector3(0.6, 0, -0.8);
  zoomAbout(rig, new Vector3(), ahead, 1);
  // The whole 10 m step goes along `ahead` and moves both points alike, so the height stays.
  expect(rig.camera.position.toArray()).toEqual([6, 50, -8]);
  expect(rig.controls.target.toArray()).toEqual([6, 0, -8]);
});

test('no zoom leaves the limits of the look point distance', () => {
  const near = above({ heightM: 1000, minDistance: 980 });
  zoomAbout(near, new Vector3(), DOWN, 1);
  // Of some 58 m wanted only 20 are left, and with so great a least distance the rest is not
  // flown.
  expect([near.camera.position.y, near.controls.target.y]).toEqual(
    [980, 0].map((y) => expect.closeTo(y)),
  );
  const far = above({ heightM: 1000, maxDistance: 1000 });
  expect(zoomAbout(far, new Vector3(), DOWN, -1)).toBe(false);
  expect(dolly(far, 1.22)).toBe(false);
  expect([0, -1, Number.NaN, Infinity].some((factor) => dolly(far, factor))).toBe(false);
});

test('a positive turn looks left, and a tilt stops at its limits', () => {
  const rig = above();
  rig.camera.position.set(0, 1000, 1000);
  yaw(rig, Math.PI / 2);
  expect(rig.camera.position.distanceTo(new Vector3(1000, 1000, 0))).toBeLessThan(1e-6);
  expect(tilt(rig, 2)).toBe(true);
  // The tilt begins at 45 degrees, about 0.785 rad, so 2 more are cut off at the limit of 1.5.
  expect(rig.camera.position.y).toBeCloseTo(Math.SQRT2 * 1000 * Math.cos(1.5));
  expect(rig.camera.position.length()).toBeCloseTo(Math.SQRT2 * 1000);
  expect(tilt(rig, 0.1)).toBe(false);
});
