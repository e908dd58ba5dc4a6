/*
 * Checks that the pose looks at a point 3000 m from the camera along its azimuth, and that the eye
 * takes the higher of the noted elevation and the ground plus 12 m.
 */
import { expect, test } from 'vitest';
import { webcamPose } from './webcam-view.ts';

/** A degree is 100 km here, and z grows to the south. */
const frame = {
  toWorld: (lon: number, lat: number): [number, number] => [1e5 * lon, -1e5 * lat],
  toGeo: (x: number, z: number): [number, number] => [x / 1e5, -z / 1e5],
};
const cam = { lon: 11, lat: 47, elevation: 2000, azimuth: 90 };

test.each([
  ['looks east from its mast', cam, 1900, { lon: 11.03, lat: 47, eyeM: 2000 }],
  ['stays above ground that is higher', cam, 2100, { lon: 11.03, lat: 47, eyeM: 2112 }],
  [
    'looks north where nobody noted more than its place',
    { ...cam, elevation: Number.NaN, azimuth: Number.NaN },
    Number.NaN,
    { lon: 11, lat: 47.03, eyeM: 1500 },
  ],
])('the map’s camera %s', (_, camera, groundM, { lon, lat, eyeM }) => {
  const pose = webcamPose(camera, frame, { finestHeightAt: () => groundM });
  expect([pose.lon, pose.lat]).toEqual([expect.closeTo(lon), expect.closeTo(lat)]);
  // Height of the eye over the point looked at: the cosine gives back the 360 m drop, so 1640 +
  // 360 = 2000 in the first case.
  const up = Math.cos(((pose.tilt ?? 0) * Math.PI) / 180) * (pose.dist ?? 0);
  expect((pose.h ?? 0) + up).toBeCloseTo(eyeM);
});
