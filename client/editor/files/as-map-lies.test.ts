import { PerspectiveCamera, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { cameraRamps } from '../../geo/view-ramps.ts';
import { keptTilt, MOST_TILT, wantedTilt } from '../../map/far/tilt.ts';
import { frameTour, type TourPose, type TourViewport } from '../../route/fit/frame-tour.ts';
import type { Point3 } from '../../route/fit/plane.ts';
import { asMapLies } from './as-map-lies.ts';

const phone: TourViewport = { W: 390, H: 844, fovDeg: 46, rect: { l: 0, t: 125, r: 390, b: 380 } };
const RAD = Math.PI / 180;

/** As the map draws it, once ground and camera have come to rest there. */
function seen(points: readonly Point3[], { x, y, z, az, tilt, dist }: TourPose) {
  const { flat, tiltFree, near, far } = cameraRamps(dist);
  const kept = tiltFree ? keptTilt(tilt * RAD, flat, MOST_TILT) : 1;
  const phi = near ? wantedTilt(kept, tiltFree ? flat : near, { far }, 0, 0) : tilt * RAD;
  const camera = new PerspectiveCamera(phone.fovDeg, phone.W / phone.H, 1, 1e6);
  const back = dist * Math.sin(phi);
  camera.position.set(x - Math.sin(az * RAD) * back, y + dist * Math.cos(phi), 0);
  camera.position.z = z + Math.cos(az * RAD) * back;
  camera.lookAt(x, y, z);
  camera.updateMatrixWorld();
  const spots = points.map((p) => new Vector3(p.x, p.y * (1 - flat), p.z).project(camera));
  const across = spots.map((spot) => ((spot.x + 1) / 2) * phone.W);
  const down = spots.map((spot) => ((1 - spot.y) / 2) * phone.H);
  return [Math.min(...across), Math.min(...down), Math.max(...across), Math.max(...down)] as const;
}

test.each([4, 8, 10, 11, 12, 13, 14, 18, 30])('a climb of %d km is seen whole', (km) => {
  const along = (i: number) => ({ x: 400 * Math.sin(i / 9), y: 1700 + 20 * i, z: -10 * km * i });
  const points = Array.from({ length: 101 }, (_, i) => along(i));
  const pose = asMapLies(points, frameTour(points, phone), phone);
  const [l, t, r, b] = seen(points, pose);
  const { rect } = phone;
  expect(Math.min(l - rect.l, t - rect.t, rect.r - r, rect.b - b)).toBeGreaterThan(0);
  expect(b - t).toBeGreaterThan(0.6 * (rect.b - rect.t));
});
