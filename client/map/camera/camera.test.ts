/*
 * Runs the map's camera over made-up ground on a fake clock, and checks where it stands after
 * flights, zooms, links and restored views. mapAt builds such a map, sets the first view and lets
 * it settle; from then on run moves the clock in frames of 16 ms and calls step after each. The
 * ground is a function, and tests that need late or missing heights change a variable it reads,
 * with NaN for unknown. A zoom is played by moving the camera along its line to the look point.
 * The last checks of flight shapes and of waiting fetches need no map.
 */
import { Vector3 } from 'three';
import { expect, test } from 'vitest';
import { type FakeRuntime, fakeRuntime } from '../../core/fake-runtime.ts';
import { Frame } from '../../geo/frame.ts';
import { REGIONS } from '../../geo/regions.ts';
import type { HeightFunction } from '../../ground/ground-questions.ts';
import type { Globe, Overview } from '../ports/overview.ts';
import type { MapTerrainScene } from '../scene/terrain-scene.ts';
import { fakeCameraMap } from './fake-camera-map.ts';
import { flightShape, viewsAhead } from './flight-path.ts';
import { jumpDroppable } from './jump.ts';

const FROM = { lon: 10.4, lat: 46.9 };
const TO = { lon: 11.3, lat: 47.2 };
/** A valley in the west, a plateau in the east. */
const slope = (x: number) => 900 + 1500 * Math.min(1, Math.max(0, (x - 495_000) / 35_000));
/**
 * cameraPose gives its tilt in degrees, while flyTo takes phi in radians; the tests compare in
 * radians where they asked for phi.
 */
const rad = (deg: number) => (deg * Math.PI) / 180;

interface View {
  lon: number;
  lat: number;
  dist: number;
  tilt: number;
  az?: number;
}

/**
 * Without exagMax, S.ov stays as the fake map made it. The second that runs at the end lets the
 * view settle, so a test starts from rest and not from the moment of homeCamera.
 */
async function mapAt(view: View, heightAt: HeightFunction, exagMax?: number) {
  const runtime = fakeRuntime();
  const map = fakeCameraMap(runtime, heightAt);
  if (exagMax) map.S.ov = { exagMax } as Overview;
  const { lon, lat, dist, az = 0, tilt } = view;
  map.ctx.homeCamera(
    map.S.region!,
    lon,
    lat,
    dist,
    az,
    tilt,
    heightAt(...map.frame.toWorld(lon, lat)),
  );
  const run = (ms: number, seen?: () => void) => runFrames(runtime, map.step, ms, seen);
  await run(1000);
  return { ...map, runtime, run };
}

type TestMap = Awaited<ReturnType<typeof mapAt>>;

async function runFrames(
  { advance }: FakeRuntime,
  step: () => boolean,
  ms: number,
  seen = () => {},
): Promise<void> {
  // Whole frames only, rounded up: 1000 ms are 63 frames, 16 ms are one. The callback comes after
  // step, so it sees the view as that frame leaves it.
  for (let spent = 0; spent < ms; spent += 16) {
    await advance(16);
    step();
    seen();
  }
}

// The starts differ in how flat the map lies, from full relief at 12 km to none at 90 km, and the
// landing must be the same from each.
test.each([
  ['a landscape', { ...FROM, dist: 12_000, tilt: 60 }],
  ['the flat map', { ...FROM, dist: 90_000, tilt: 6 }],
  ['half way down', { ...FROM, dist: 23_500, tilt: 30 }],
  ['the overview', { ...FROM, dist: 420_000, tilt: 14 }],
])('a flight from %s ends at its place, and the view stays as it landed', async (_, from) => {
  const { ctx, S, frame, run } = await mapAt(from, slope, 3);
  ctx.flyTo(TO.lon, TO.lat, { dist: 9000, phi: 1, az: 40 });
  // 113 frames, just past the 1800 ms that flightShape gives its longest flights.
  await run(1808);
  expect(ctx.fly).toBeNull();
  const [x] = frame.toWorld(TO.lon, TO.lat);
  let worst = 0;
  await run(3000, () => {
    const { lon, lat, d, az, tilt } = ctx.cameraPose();
    const offGroundM = ctx.target().y - slope(x) * S.exag;
    // Scaled so that one limit of 0.01 fits all: a centimetre of distance and height, a
    // ten-millionth of a degree of place, which is about a centimetre too, and a hundredth of a
    // degree of bearing. The tilt, times 1000, may be off by 0.00001 radians.
    const offBy = [d - 9000, 1e5 * (lon - TO.lon), 1e5 * (lat - TO.lat), az - 40, offGroundM];
    worst = Math.max(worst, ...offBy.map(Math.abs), 1000 * Math.abs(rad(tilt) - 1));
  });
  expect(worst).toBeLessThan(0.01);
  expect(S.exag).toBe(1);
});

test.each([
  ['on finer ground is as near as was asked', 11.3, 5000],
  ['beyond it keeps so far away that the coarse relief can be read', 12.7, 60_000],
])('a flight to a place %s', async (_, lon, dist) => {
  const { ctx, S, run } = await mapAt({ ...FROM, dist: 12_000, tilt: 60 }, slope);
  // The finer ground reaches from 10 to 12 degrees east: 11.3 lies on it, 12.7 does not, so the
  // same wish for 5000 m ends there at 60,000 m.
  S.merc = { cov: { rects: [{ w: 10, s: 46, e: 12, n: 48 }] } } as unknown as MapTerrainScene;
  S.globe = {} as Globe;
  ctx.flyTo(lon, 47.1, { dist: 5000 });
  await run(2500);
  expect([ctx.cameraPose().lon, ctx.cameraPose().d]).toEqual([
    expect.closeTo(lon, 4),
    expect.closeTo(dist, 0),
  ]);
});

test.each([
  ['a landscape', 12_000],
  ['the flat map', 90_000],
])('where motion is unwanted, a flight from %s is there with the next frame', async (_, dist) => {
  const { ctx, S, run } = await mapAt({ ...FROM, dist, tilt: 6 }, slope);
  Object.assign(ctx.env, { REDUCED: true });
  ctx.flyTo(TO.lon, TO.lat, { dist: 9000, phi: 1, az: 40 });
  // One frame has to do it all: end the flight, stand at the place and bring the relief from flat
  // to full.
  await run(16);
  expect([ctx.fly, S.exag]).toEqual([null, 1]);
  const landed = ctx.cameraPose();
  expect([landed.lon, landed.d, rad(landed.tilt)]).toEqual([
    expect.closeTo(TO.lon, 6),
    expect.closeTo(9000, 3),
    expect.closeTo(1, 6),
  ]);
  const { y } = ctx.camera.position;
  await run(2000);
  // Compared exactly, not nearly: any easing that still ran would change a last digit within these
  // two seconds.
  expect([ctx.cameraPose(), ctx.camera.position.y]).toEqual([landed, y]);
});

test('where motion is unwanted, nothing goes on moving after a zoom out of the flat map', async () => {
  const { ctx, S, run } = await mapAt({ ...FROM, dist: 30_000, tilt: 6 }, slope);
  Object.assign(ctx.env, { REDUCED: true });
  // The line from the look point to the camera gets a new length and keeps its direction, so only
  // the distance changes.
  ctx.camera.position.sub(ctx.controls.target).setLength(15_000).add(ctx.controls.target);
  // Two frames must be enough for the relief to jump from 0 to 1; eased, it would still be on its
  // way.
  await run(32);
  const shown = ctx.cameraPose();
  expect(S.exag).toBe(1);
  await run(1000);
  expect(ctx.cameraPose()).toEqual(shown);
});

test.each([
  ['on the way', 700],
  ['after the landing', 2500],
])('a flight to unknown ground settles onto it when that comes %s', async (_, atMs) => {
  let groundM = Number.NaN;
  // The ground function is needed before mapAt has made a frame, so the place is worked out with a
  // frame of its own.
  const [x] = new Frame(REGIONS.alps.frame).toWorld(TO.lon, TO.lat);
  // Unknown within 10 km of the goal's x, as long as groundM is NaN; 1500 m elsewhere, so the
  // start has ground to stand on.
  const ground = (at: number) => (Math.abs(at - x) < 10_000 ? groundM : 1500);
  const { ctx, runtime, run } = await mapAt({ ...FROM, dist: 9000, tilt: 55 }, ground);
  ctx.flyTo(TO.lon, TO.lat, { dist: 5000, phi: 1 });
  // 700 ms falls into the flight, 2500 ms after its end, as no flight here lasts longer than 1800
  // ms.
  runtime.after(atMs, () => {
    groundM = 600;
  });
  await run(5000);
  // A thousandth of the distance is under a pixel.
  expect(Math.abs(ctx.target().y - groundM)).toBeLessThan(5);
  const { d, tilt, lon } = ctx.cameraPose();
  expect([d, rad(tilt), lon]).toEqual([5000, 1, TO.lon].map((value) => expect.closeTo(value, 4)));

  // Who comes closer has the camera: later ground leaves it alone.
  ctx.camera.position.lerp(ctx.controls.target, 0.1);
  await run(100);
  const { y } = ctx.target();
  groundM = 800;
  await run(500);
  // Exactly the same height, though the ground below has risen from 600 m to 800 m.
  expect(ctx.target().y).toBe(y);
});

test('the map lies down and rises by small steps, and comes back to the tilt it had', async () => {
  const { ctx, S, run, step } = await mapAt({ ...FROM, dist: 12_000, tilt: 60 }, slope);
  const zoomTo = (d: number) => {
    const { position } = ctx.camera;
    position.sub(ctx.controls.target).setLength(d).add(ctx.controls.target);
  };
  let before = { tilt: rad(60), y: ctx.target().y };
  const largest = { tilt: 0, riseM: 0 };
  // Called after each frame, it compares with the frame before and keeps the largest change, so a
  // single jump shows even if the end is right.
  const watch = () => {
    const now = { tilt: rad(ctx.cameraPose().tilt), y: ctx.target().y };
    largest.tilt = Math.max(largest.tilt, Math.abs(now.tilt - before.tilt));
    largest.riseM = Math.max(largest.riseM, Math.abs(now.y - before.y));
    before = now;
  };
  zoomTo(30_000);
  await run(3000, watch);
  // The relief is flat, so the look point has come down from 900 m to 0.
  expect([S.exag, ctx.target().y]).toEqual([0, expect.closeTo(0, 6)]);
  expect(rad(ctx.cameraPose().tilt)).toBeCloseTo(0.1, 5);
  // step tells whether there is more to move; a view that has settled must not ask for further
  // frames.
  expect(step()).toBe(false);
  zoomTo(12_000);
  await run(3000, watch);
  expect([S.exag, ctx.target().y]).toEqual([1, expect.closeTo(900, 6)]);
  // While the map lay flat the camera showed 0.1 radians, so the 60 degrees must have been
  // remembered apart from the pose.
  expect(ctx.cameraPose().tilt).toBeCloseTo(60, 3);
  expect(step()).toBe(false);
  // A frame takes a share of 1 - e^(-16/260) of the way.
  expect(largest.tilt).toBeLessThan(0.06 * (rad(60) - 0.1));
  // The share is 0.0597, so the first and largest step is 53.7 m of the 900, just under the limit
  // of 54.
  expect(largest.riseM).toBeLessThan(0.06 * 900);

  zoomTo(23_000);
  await run(3000);
  // At 23 km the map lies half way down, and the tilt follows: the middle between 60 degrees and
  // 0.1 radians, about 33 degrees.
  expect([S.exag, ctx.flatCur]).toEqual([expect.closeTo(0.5, 9), expect.closeTo(0.5, 9)]);
  expect(rad(ctx.cameraPose().tilt)).toBeCloseTo((rad(60) + 0.1) / 2, 4);
});

test('a flight to the flat map lands tilted and lies down from there', async () => {
  const { ctx, run } = await mapAt({ ...FROM, dist: 12_000, tilt: 60 }, slope);
  ctx.flyTo(TO.lon, TO.lat, { dist: 100_000, phi: 1 });
  await run(1808);
  const tilts = [rad(ctx.cameraPose().tilt)];
  // The flight lands at 1 radian. One eased frame towards 0.1 takes 0.054 off and leaves 0.946, so
  // the limit allows for that and no more.
  expect(tilts[0]).toBeGreaterThan(0.94);
  await run(3000, () => tilts.push(rad(ctx.cameraPose().tilt)));
  // Without its first entry the list is shifted by one, so tilts[i] is the frame before.
  const steps = tilts.slice(1).map((tilt, i) => Math.abs(tilt - tilts[i]!));
  expect(Math.max(...steps)).toBeLessThan(0.06);
  expect(tilts.at(-1)).toBeCloseTo(0.1, 5);
});

test('a flight over the flat map looks down all the way, and lasts no longer than the way there', async () => {
  const { ctx, run } = await mapAt({ ...FROM, dist: 60_000, tilt: 5.7 }, slope);
  const tilts: number[] = [];
  ctx.flyTo(TO.lon, TO.lat, { dist: 40_000 });
  await run(3000, () => tilts.push(rad(ctx.cameraPose().tilt)));
  // The start is at 5.7 degrees, 0.0995 radians; a flight that tilted up on its way would pass
  // 0.11 at once.
  expect(Math.max(...tilts)).toBeLessThan(0.11);
  // The same goal again: the camera is already there, so the flight must be over within two
  // frames.
  ctx.flyTo(TO.lon, TO.lat, { dist: 40_000 });
  await run(32);
  expect(ctx.fly).toBeNull();
});

// At 23 km a zoom would show only part of the tilt, but a link says what is to be seen: 35 stays
// 35. At 60 km the flat map wins, and 44 becomes 0.1 radians, 5.73 degrees.
test.each([
  ['half way down keeps its tilt', 23_000, 35, 35],
  ['that is almost flat keeps its tilt', 24_500, 12, 12],
  ['flat looks down', 60_000, 44, 5.73],
])('a link to a map %s', async (_, dist, tilt, shown) => {
  const { ctx } = await mapAt({ ...FROM, dist, tilt }, slope);
  expect(ctx.cameraPose().tilt).toBeCloseTo(shown, 1);
});

test('who opens the flat map and comes closer sees a landscape from the side', async () => {
  const { ctx, run } = await mapAt({ ...FROM, dist: 60_000, tilt: 5.7 }, slope);
  ctx.camera.position.sub(ctx.controls.target).setLength(10_000).add(ctx.controls.target);
  await run(3000);
  // The view opened flat, so there is no earlier tilt to come back to, and the landscape gets 1.1
  // radians, about 63 degrees.
  expect(rad(ctx.cameraPose().tilt)).toBeCloseTo(1.1, 3);
});

test('the look point comes back to the ground that was not loaded for a while', async () => {
  let isLoaded = true;
  const ground = () => (isLoaded ? 1800 : Number.NaN);
  const { ctx, run } = await mapAt({ ...FROM, dist: 12_000, tilt: 60 }, ground);
  const zoomTo = async (d: number, loaded: boolean) => {
    isLoaded = loaded;
    ctx.camera.position.sub(ctx.controls.target).setLength(d).add(ctx.controls.target);
    await run(3000);
    // Math.abs is there for -0, which rounding a tiny negative height gives and which toBe tells
    // apart from 0.
    return Math.abs(Math.round(ctx.target().y));
  };
  // Without ground the look point keeps the height it has, whatever the relief does: 1800 here,
  // and 0 three lines on. It moves once the ground is known again.
  expect(await zoomTo(40_000, false)).toBe(1800);
  expect(await zoomTo(12_000, true)).toBe(1800);
  expect(await zoomTo(40_000, true)).toBe(0);
  expect(await zoomTo(12_000, false)).toBe(0);
  expect(await zoomTo(12_000, true)).toBe(1800);
});

// Both ways set a known height: one is given y, the other finds it at TO, whose pose leaves
// distance, bearing and tilt to the present view.
test.each([
  ['the look point', ({ ctx }: TestMap, x: number, z: number) => ctx.moveTargetTo(x, 1800, z)],
  ['the camera', ({ ctx }: TestMap) => ctx.setCameraPose(TO)],
])('%s that is set onto loaded ground stays there, wherever it came from', async (_, move) => {
  let isLoaded = true;
  const ground = () => (isLoaded ? 1800 : Number.NaN);
  const map = await mapAt({ ...FROM, dist: 40_000, tilt: 6 }, ground);
  isLoaded = false;
  // The hard start: the look point comes from the flat map at height 0, and the relief rises while
  // no ground is known, so the two no longer belong together.
  map.ctx.setCameraPose({ ...FROM, dist: 12_000 });
  await map.run(3000);
  isLoaded = true;
  move(map, ...map.frame.toWorld(TO.lon, TO.lat));
  await map.run(1000);
  // If the old mismatch were still made up for after the move, the look point would leave the 1800
  // m within this second.
  expect(map.ctx.target().y).toBeCloseTo(1800, 6);
});

test('a view set at once keeps its tilt, and finds the ground when that comes', async () => {
  let groundM = 900;
  const { ctx, run } = await mapAt({ ...FROM, dist: 90_000, tilt: 6 }, () => groundM);
  groundM = Number.NaN;
  // Nothing is known of the ground at TO, so the look point keeps its present height until 1800 m
  // comes in.
  ctx.setCameraPose({ ...TO, dist: 9000, tilt: 50 });
  await run(2000);
  groundM = 1800;
  await run(1000);
  expect(ctx.cameraPose().tilt).toBeCloseTo(50, 4);
  // The distance is still 9000 m, so the camera has risen together with its look point.
  expect(ctx.cameraPose().d).toBeCloseTo(9000, 2);
  expect(ctx.target().y).toBeCloseTo(1800, 6);
});

test.each([1200, 8000])('a link to a valley, %i m away, looks at its ground', (dist) => {
  // Not mapAt: no frame runs here, so what changes the view after homeCamera is rebaseDeepLink
  // alone.
  const { ctx, S, frame } = fakeCameraMap(fakeRuntime(), () => Number.NaN);
  ctx.homeCamera(S.region!, TO.lon, TO.lat, dist, 0, 60);
  let [groundM, resM] = [Number.NaN, 120];
  const ground = { heightAt: () => groundM, finestResAt: () => resM, availableResAt: () => 10 };
  S.merc = ground as unknown as MapTerrainScene;
  // The ground comes in three states: none, a coarse 340 m at a spacing of 120, then 325 m at 10,
  // the finest there is. The last must replace the 340 that was already taken.
  for (const [heightM, spacingM] of [
    [Number.NaN, 120],
    [340, 120],
    [325, 10],
  ]) {
    [groundM, resM] = [heightM, spacingM];
    ctx.rebaseDeepLink();
  }
  const [x, z] = frame.toWorld(TO.lon, TO.lat);
  expect(ctx.controls.target.toArray().map(Math.round)).toEqual([x, 325, z].map(Math.round));
  expect(ctx.cameraPose()).toMatchObject({ d: expect.closeTo(dist), tilt: expect.closeTo(60) });
});

test('from the overview down to the flat map the camera looks ever more straight down', async () => {
  const { ctx, run } = await mapAt({ ...FROM, dist: 400_000, tilt: 14 }, slope, 3);
  const tilts: number[] = [];
  for (const dist of [400_000, 350_000, 310_000, 270_000, 230_000]) {
    ctx.camera.position.sub(ctx.controls.target).setLength(dist).add(ctx.controls.target);
    await run(2000);
    tilts.push(ctx.cameraPose().tilt);
  }
  // toSorted gives a copy, so the order as measured is compared with the falling one.
  expect(tilts).toEqual(tilts.toSorted((a, b) => b - a));
});

test('without a bearing a landscape is seen from its best side, a map from the south', async () => {
  const { ctx, S } = await mapAt({ ...FROM, dist: 12_000, tilt: 60 }, slope);
  const bearings = [15_000, 2_000_000].map((dist) => {
    ctx.homeCamera(S.region!, 11, 47, dist);
    // The bearing comes as -180 to 180; adding 360 makes -90 into 270. Rounding comes before the
    // remainder, so 359.7 ends as 0 and not as 360.
    return Math.round(ctx.cameraPose().az + 360) % 360;
  });
  expect(bearings).toEqual([REGIONS.alps.home.az, 0]);
});

test('a view that was kept comes back with its relief, whatever was shown in between', async () => {
  const { ctx, S, run } = await mapAt({ ...FROM, dist: 12_000, tilt: 60 }, slope);
  ctx.camera.position.sub(ctx.controls.target).setLength(23_000).add(ctx.controls.target);
  await run(3000);
  // Kept half way down, at 23 km, where the tilt on show is not the one the landscape has.
  const kept = ctx.captureView(true);
  const before = ctx.cameraPose();
  ctx.homeCamera(S.region!);
  ctx.restoreView(kept);
  await run(500);
  const after = ctx.cameraPose();
  expect(after.tilt).toBeCloseTo(before.tilt, 4);
  expect(after.d).toBeCloseTo(before.d, 1);
  expect(S.exag).toBeCloseTo(0.5, 9);
  ctx.camera.position.sub(ctx.controls.target).setLength(12_000).add(ctx.controls.target);
  await run(3000);
  // Coming closer brings back 60 degrees, so the kept view also held the tilt that was not on
  // show.
  expect(ctx.cameraPose().tilt).toBeCloseTo(60, 2);
});

test('a tilt that was asked for right before a view was kept comes back too', async () => {
  const { ctx, S, run } = await mapAt({ ...FROM, dist: 70_000, tilt: 60 }, slope);
  ctx.setCameraPose({ ...TO, dist: 9000, tilt: 50 });
  // No frame runs between the two calls, so the tilt must be noted by setCameraPose itself and not
  // by a later step.
  const kept = ctx.captureView(true);
  ctx.homeCamera(S.region!);
  ctx.restoreView(kept);
  await run(3000);
  expect(ctx.cameraPose().tilt).toBeCloseTo(50, 2);
});

test('the camera is pushed over a ridge, and sinks back behind it', async () => {
  let ridgeM = 0;
  const { ctx, step } = await mapAt({ ...FROM, dist: 5000, tilt: 60 }, () => ridgeM);
  const y = ctx.camera.position.y;
  ridgeM = y + 75;
  step();
  // The ridge is 75 m above the camera, which ends 25 m above the ridge: 100 m up in a single
  // step.
  expect(ctx.camera.position.y).toBeCloseTo(y + 100, 6);
  const toLookPoint = ctx.controls.target.clone().sub(ctx.camera.position);
  // Pushed up, the camera must be turned again, or it would look past its look point.
  expect(ctx.camera.getWorldDirection(new Vector3()).angleTo(toLookPoint)).toBeLessThan(1e-6);
  ridgeM = 0;
  const heights = [1, 2].map(() => {
    step();
    return ctx.camera.position.y - y;
  });
  // Each step leaves 95 % of the lift: 100, 95, 90.25. The clock stands still here, so the share
  // goes by steps and not by time.
  expect(heights).toEqual([expect.closeTo(95, 6), expect.closeTo(90.25, 6)]);
});

test('a flight through a mountain goes over it and owes nothing afterwards', async () => {
  const ridge = (x: number) => (Math.abs(x - 500_000) < 10_000 ? 8000 : 500);
  const { ctx, run } = await mapAt({ ...FROM, dist: 4000, tilt: 60 }, ridge);
  const [x, z] = [ctx.target().x + 40_000, ctx.target().z];
  // With a hop of 0 the path has no arc of its own, so what carries the camera over the 8000 m is
  // the push from the ground.
  ctx.startFly(new Vector3(x, 2500, z + 3000), new Vector3(x, 500, z), { hop: 0 });
  await run(1900, () => {
    const { position } = ctx.camera;
    // The clearance is 25 m; one metre is left for rounding.
    expect(position.y).toBeGreaterThan(ridge(position.x) + 24);
  });
  await run(1000);
  // The lift from the ridge has gone, and the camera stands at the height that was asked for.
  expect(ctx.camera.position.y).toBeCloseTo(2500, 3);
});

test('a long flight takes longer and rises higher, and loads for its end first', () => {
  // Duration and hop both have a ceiling: 15 km and 200 km take the same 1800 ms, and the longest
  // flight rises 28,000 m.
  expect([500, 15_000, 200_000].map((m) => flightShape(m, 1500))).toEqual([
    { dur: 1500, hop: 125 },
    { dur: 1800, hop: expect.closeTo(4237.5, 6) },
    { dur: 1800, hop: 28_000 },
  ]);
  const at = (x: number) => new Vector3(x, 0, 0);
  const fly = { t0: 0, dur: 1000, hop: 0, p0: at(0), q0: at(0), p1: at(100), t1: at(100) };
  // A quarter into the flight the end comes first and a view half way second; late in the flight
  // the end alone is left.
  expect(viewsAhead(fly, 250).map(({ t }) => t.x)).toEqual([100, 50]);
  expect(viewsAhead(fly, 800).map(({ t }) => t.x)).toEqual([100]);
  // A flight that is given as an arc function has no end points to look ahead to.
  expect(viewsAhead({ t0: 0, dur: 1000, arc: () => {} }, 250)).toEqual([]);
});

test('the compass turns the view the shorter way, at once where motion is unwanted', async () => {
  const { ctx, run } = await mapAt({ ...FROM, dist: 8000, tilt: 60, az: 150 }, slope);
  ctx.compassAngle = () => -ctx.cameraPose().az;
  ctx.faceNorth();
  const bearings: number[] = [];
  await run(560, () => bearings.push(ctx.cameraPose().az));
  // From 150 the bearing only falls. The longer way would climb to 180 and come round from the
  // other side.
  expect(bearings).toEqual(bearings.toSorted((a, b) => b - a));
  expect(bearings.at(-1)).toBeCloseTo(0, 6);
  // The view faces north already, so no flight may start.
  ctx.faceNorth();
  expect(ctx.fly).toBeNull();
  // Distance and tilt are left out and stay as they are, which is why the tilt is still 60 at the
  // end.
  ctx.setCameraPose({ ...FROM, az: -100 });
  Object.assign(ctx.env, { REDUCED: true });
  ctx.faceNorth();
  await run(16);
  expect(ctx.cameraPose().az).toBeCloseTo(0, 6);
  expect(ctx.cameraPose().tilt).toBeCloseTo(60, 4);
});

// One tag alone is dropped. Others of the same kind stay, with a `what` or with an index as their
// url, and so does a fetch without a tag.
test.each([
  [{ kind: 'nq', url: 'a/E0111_N0469.nq' }, true],
  [{ kind: 'merc-h', keep: true }, false],
  [{ kind: 'vec' }, false],
  [{ kind: 'nq', what: 'route' }, false],
  [{ kind: 'img', url: 'a/overview/b.webp' }, false],
  [{ kind: 'nq', url: 'a/index.json' }, false],
  [undefined, false],
] as const)('of what waits for the old view, %o is dropped: %s', (tag, isDropped) => {
  expect(jumpDroppable(tag)).toBe(isDropped);
});
