import { expect, test } from 'vitest';
import { coveredRoute, liftedView } from './uncover-route.ts';

const WINDOW = { width: 390, height: 844 };
/** Above a sheet of 344 pixels. */
const ROOM = { l: 0, t: 100, r: 390, b: 500 };
const line = (from: number, to: number) =>
  [from, (from + to) / 2, to].map((y) => [200, y] as const);

test.each([
  ['in the free part', line(150, 450), null],
  ['under the legend alone', line(20, 450), null],
  ['out of the window', line(900, 1200), null],
  ['low, and short enough', line(600, 800), { middle: [200, 700], farther: 1 }],
  ['as tall as the window', line(40, 744), { middle: [200, 392], farther: 2 }],
  ['half out of the window', line(700, 1200), { middle: [200, 700], farther: 1 }],
])('a route %s', (_, points, covered) => {
  expect(coveredRoute(points, WINDOW, ROOM)).toEqual(covered);
});

test.each([
  ['from the side', 1.1],
  ['from above, where the camera has to move', 0.2],
])('a place seen %s comes up on the screen, as far away as before', (_, tilt) => {
  const focalPx = 900;
  const place = { distM: 5000, fromPx: 200, toPx: -100 };
  const view = liftedView(place, { tilt, focalPx });
  // From the new camera to the place, on level ground.
  const upM = view.distM * Math.cos(view.tilt);
  const aheadM = view.distM * Math.sin(view.tilt) - view.beyondM;
  expect(Math.hypot(upM, aheadM)).toBeCloseTo(place.distM);
  expect(focalPx * Math.tan(view.tilt - Math.atan2(aheadM, upM))).toBeCloseTo(place.toPx);
  expect(view.tilt).toBeLessThanOrEqual(tilt);
});
