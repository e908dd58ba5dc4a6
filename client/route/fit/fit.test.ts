/*
 * Checks the camera poses and the plane's box on made-up fields of points whose slope and size are
 * known. `field` makes the points, `frameTour` or `fitPlane` works on them, and `seen` projects
 * them again with its own formulas, so that an error in the camera's vectors cannot hide itself.
 */
import { expect, test } from 'vitest';
import { frameTour, type TourPose, type TourViewport } from './frame-tour.ts';
import { fitPlane, type Point3 } from './plane.ts';

/**
 * The free part is 880 by 600 pixels around (840, 300), away from the map's middle at (640, 400),
 * so a fit has to shift the tour as well as scale it.
 */
const view: TourViewport = { W: 1280, H: 800, rect: { l: 400, t: 0, r: 1280, b: 600 } };

/** Points over a square of this side, at the height that `y` gives them. */
function field(side: number, y: (x: number, z: number) => number): Point3[] {
  // Eleven steps from edge to edge: a side of 4000 gives -2000 to 2000, 400 apart, and 121 points
  // in all.
  const steps = Array.from({ length: 11 }, (_, i) => (i / 10 - 0.5) * side);
  return steps.flatMap((x) => steps.map((z) => ({ x, y: y(x, z), z })));
}

/** Where a pose shows the points, by plain trigonometry. */
function seen(pts: readonly Point3[], { az, tilt, dist, x, y, z }: TourPose) {
  const [a, t] = [(az * Math.PI) / 180, (tilt * Math.PI) / 180];
  // Half of the 50 degrees that `fitAt` assumes when the view names no angle.
  const focal = view.H / 2 / Math.tan((25 * Math.PI) / 180);
  const spots = pts.map((p) => {
    // North is negative z, hence the minus.
    const ahead = (p.x - x) * Math.sin(a) - (p.z - z) * Math.cos(a);
    const right = (p.x - x) * Math.cos(a) + (p.z - z) * Math.sin(a);
    const depth = dist + ahead * Math.sin(t) - (p.y - y) * Math.cos(t);
    const up = ahead * Math.cos(t) + (p.y - y) * Math.sin(t);
    return { x: 640 + (focal * right) / depth, y: 400 - (focal * up) / depth, depth };
  });
  // A point behind the camera would be mirrored by the division and spoil the bounds.
  expect(Math.min(...spots.map((spot) => spot.depth))).toBeGreaterThan(0);
  const xs = spots.map((spot) => spot.x);
  const ys = spots.map((spot) => spot.y);
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)] as const;
}

test('a slope is looked at from below', () => {
  const pts = field(4000, (x) => 2000 - x * Math.tan((20 * Math.PI) / 180));
  const { how, az, tilt, plane } = frameTour(pts, view);
  expect(how).toBe('plane');
  expect([plane.down, az, tilt]).toEqual([expect.closeTo(90, 6), expect.closeTo(270, 6), 40]);
  // Not 20, because the ridge term adds 4% to the spread: tan 20° / 1.04 = 0.35, which is 19.3°.
  expect(plane.slope).toBeCloseTo(19.3, 1);
  expect(plane.r2).toBeCloseTo(0.9985, 3);
  expect(
    frameTour(
      field(1000, (_, z) => z * 2.75),
      view,
    ).tilt,
  ).toBe(60);
});

test('a long climb is looked at from its side where the room is wide and low', () => {
  const low: TourViewport = { W: 1000, H: 700, rect: { l: 0, t: 100, r: 920, b: 290 } };
  const climb = field(16_000, (x) => 2000 - x / 5).filter(({ z }) => Math.abs(z) < 1000);
  const ahead = frameTour(climb, { ...low, rect: { l: 300, t: 0, r: 500, b: 700 } });
  const aside = frameTour(climb, low);
  expect(ahead.az).toBeCloseTo(270, 6);
  // The sine passes 0.7 from about 45 degrees of turn, to either side.
  expect(Math.abs(Math.sin(((aside.az - 270) * Math.PI) / 180))).toBeGreaterThan(0.7);
  expect(aside.dist).toBeLessThan(15_000);
});

test.each([
  ['a short slope', field(500, (x, z) => x / 2 + z / 3)],
  ['a level plain', field(6000, () => 1500)],
  ['a straight line of 40 km', field(40_000, () => 2000).filter(({ x, z }) => x === z)],
  ['a winding one of 20 km', field(20_000, (x) => 2000 + 300 * Math.sin(x / 900))],
])('%s fills the free part of the map and stays within', (_, pts) => {
  const pose = frameTour(pts, view);
  const [x0, y0, x1, y1] = seen(pts, pose);
  const { l, t, r, b } = view.rect;
  expect(Math.min(x0 - l, y0 - t, r - x1, b - y1)).toBeGreaterThan(0);
  // The tighter direction sets the distance, so the larger share is the one near 0.9.
  expect(Math.max((x1 - x0) / (r - l), (y1 - y0) / (b - t))).toBeCloseTo(0.9, 1);
});

test('the box lies on the plane, with room around the tour', () => {
  const { planeBox } = fitPlane(field(1000, (x) => x / 4));
  const { corners, ring, width, depth, cornerRadius } = planeBox!;
  // 9% of 1000 m is 90 m of margin at each end.
  expect([width, depth, cornerRadius].map(Math.round)).toEqual([1180, 1180, 90]);
  // Four corners of seven points, and the near middle twice.
  expect(ring).toHaveLength(30);
  expect(ring[0]).toEqual(ring.at(-1));
  // Looking east, up the slope: the near corners lie in the west, and lower.
  expect(corners.map(({ x, z }) => [Math.sign(x), Math.sign(z)])).toEqual([
    [-1, -1],
    [-1, 1],
    [1, 1],
    [1, -1],
  ]);
  expect(corners[2]!.y).toBeGreaterThan(corners[0]!.y + 200);
  expect(fitPlane([]).planeBox).toBeNull();
});
