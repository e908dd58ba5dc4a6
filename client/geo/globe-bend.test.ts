/*
 * Checks the bend from its strength through the bent position to visibility and the wrapping of
 * the look point. One true globe, bent fully around 11° E 46.5° N, serves the position tests, and
 * copies with another `k` stand for partial bends.
 */
import { expect, test } from 'vitest';
import { Frame } from './frame.ts';
import {
  curve,
  curveParams,
  facesCamera,
  globeKDist,
  globeKOff,
  outsideBoxM,
  uncurveSphere,
  wrapTarget,
} from './globe-bend.ts';

const frame = new Frame({ lon0: 4, lat0: 49, latRef: 46.5 });
const [xT, zT] = frame.toWorld(11, 46.5);
const globe = curveParams(frame, xT, zT, 1);

test('the map bends with the view distance, and away from its range', () => {
  // Strength follows the logarithm of distance, so 1,500,000, the geometric mean of both limits,
  // gives 0.5.
  const k = [500_000, 700_000, 1_500_000, 4_500_000].map((distM) =>
    Number(globeKDist(distM).toFixed(6)),
  );
  expect(k).toEqual([0, 0.063169, 0.5, 1]);
  expect([globeKOff(), globeKOff(300_000), globeKOff(9e9)]).toEqual([0, 0.5, 1]);
  const outside = [
    [7, 47],
    [10, 47],
    [7, 44],
    [10, 49],
  ].map(([lon, lat]) => Math.round(outsideBoxM(lon, lat, [5, 45, 9, 48])));
  expect(outside).toEqual([0, 75_920, 110_570, 132_512]);
});

test('a place far off is drawn where it lies on the Earth, and found again there', () => {
  // The place sinks by the Earth's curvature and moves 825 m north, because its parallel curves
  // toward the pole away from the straight east axis.
  const p = curve(globe, { x: xT + 100_000, y: 0, z: zT });
  expect(p.x - xT).toBeCloseTo(99_879, 0);
  expect(p.y).toBeCloseTo(-783, 0);
  expect(zT - p.z).toBeCloseTo(825.1, 0);
  const half = curve({ ...globe, k: 0.5 }, { x: xT + 100_000, y: 0, z: zT });
  expect(half.y).toBeCloseTo(p.y / 2, 6);
  expect(curve(globe, { x: xT, y: 2000, z: zT })).toEqual({ x: xT, y: 2000, z: zT });
  // The inverse ignores `k`, so it only undoes a full bend.
  const back = uncurveSphere(globe, p);
  expect([back.x - xT - 100_000, back.z - zT, back.h].map(Math.round).map(Math.abs)).toEqual([
    0, 0, 0,
  ]);
});

test('the far side of the Earth is hidden', () => {
  const camera = { x: xT, y: 10_000_000, z: zT };
  const far = curve(globe, { x: xT + 12_000_000, y: 0, z: zT });
  // Below 0.3 everything counts as facing the camera, even this point some 157 degrees of
  // longitude away.
  expect([
    facesCamera(globe, far, camera),
    facesCamera({ ...globe, k: 0.29 }, far, camera),
  ]).toEqual([false, true]);
});

test('the look point goes round the Earth, but not over a pole', () => {
  const at = (lon: number, lat: number) => {
    const moved = wrapTarget(frame, ...frame.toWorld(lon, lat));
    return moved && frame.toGeo(...moved).map(Math.round);
  };
  expect([at(181, 46), at(10, 85), at(10, 46)]).toEqual([[-179, 46], [10, 82], null]);
});
