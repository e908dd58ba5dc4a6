/*
 * Checks `lookBeside` with real three.js cameras, by projecting a place back to pixels and by
 * aiming at the sky.
 */
import { PerspectiveCamera, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { lookBeside } from './look-beside.ts';

const WINDOW = { width: 1280, height: 800 };

test('a place shows in the middle of what the panels leave of the map', () => {
  const camera = new PerspectiveCamera(40, WINDOW.width / WINDOW.height, 1, 100_000);
  const look = new Vector3(5000, 2400, -3000);
  const place = new Vector3(7000, 2400, -1000);
  const from = (at: Vector3) => {
    camera.position.copy(at).add(new Vector3(1200, 4000, 3500));
    camera.lookAt(at);
    // `project` and `unproject` use the camera's world matrices, which would otherwise still be
    // those of the position before.
    camera.updateMatrixWorld();
  };
  from(look);
  const [x, z] = lookBeside(camera, look, { l: 320, t: 90, r: 1280, b: 390 }, WINDOW);
  from(place.clone().add(new Vector3(x, 0, z)));
  const shown = place.clone().project(camera);
  // The room's middle is (320 + 1280) / 2 = 800 across and (90 + 390) / 2 = 240 down. Projected y
  // points up, hence `1 - shown.y` below.
  expect(((shown.x + 1) / 2) * WINDOW.width).toBeCloseTo(800, 3);
  expect(((1 - shown.y) / 2) * WINDOW.height).toBeCloseTo(240, 3);
});

test('where the middle of the room is sky, the camera looks at the place', () => {
  const camera = new PerspectiveCamera(40, WINDOW.width / WINDOW.height, 1, 100_000);
  camera.position.set(0, 2500, 0);
  camera.lookAt(1000, 2450, 0);
  camera.updateMatrixWorld();
  const look = { x: 1000, y: 2450, z: 0 };
  // The room's middle, 150 of 800 pixels down, lies above the horizon. That ray climbs while the
  // look point is 50 m below the camera, so `times` is negative.
  expect(lookBeside(camera, look, { l: 0, t: 0, r: 1280, b: 300 }, WINDOW)).toEqual([0, 0]);
});
