/*
 * Runs the follow button's logic on a fake map whose frames and clock the tests drive.
 * `followingMap` presses the button and waits until the map has reached its user; each test then
 * acts as that user, with fingers, flights or presses, and lets more seconds pass. What counts is
 * whether following ended, and where the camera rests once nothing pulls at it any more.
 */
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { fakeMapInHand } from '../camera/fake-camera-map.ts';
import { createFollow } from './follow.ts';
import type { HeadingReading } from './heading.ts';

const HERE = [11, 47] as const;

const hills = (x: number, z: number) => 1800 + 500 * Math.sin(x / 900) * Math.cos(z / 1100);

/** A map that has flown to its user and follows them. `heading` is what their compass tells. */
async function followingMap({ isReduced = false, heading = Number.NaN, dist = 9000 } = {}) {
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('document', new EventTarget());
  vi.stubGlobal('navigator', { platform: '' });
  vi.stubGlobal('Node', EventTarget);
  vi.stubGlobal('HTMLElement', EventTarget);
  const runtime = fakeRuntime();
  const { ctx, S, frame, ...map } = fakeMapInHand(runtime, hills);
  Object.assign(ctx.env, { REDUCED: isReduced });
  map.resize(390, 844);
  ctx.homeCamera(S.region!, 11.2, 47, dist, 40, 60);
  const [x, z] = frame.toWorld(...HERE);
  // Read anew at each call of `meWorld`, so a test can lose the user halfway.
  const user = { isKnown: true };
  // Does nothing until the first press starts the heading watch and hands over its listener.
  let turn = (_: HeadingReading) => {};
  const follow = createFollow({
    camera: ctx.camera,
    target: ctx.controls.target,
    locate() {
      // The flight sets out before the answer, so the count of departures taken on entering
      // `follow` already includes it. Otherwise the first step would take it for a wish to go
      // elsewhere.
      ctx.flyTo(...HERE, { dist });
      return true;
    },
    meWorld: () => (user.isKnown ? { x, z } : null),
    groundY: () => hills(x, z) * S.exag,
    flight: () => ctx.fly,
    departures: ctx.departures,
    watchHeading(heard) {
      turn = heard;
      return () => {};
    },
    surfaces: [Object.assign(ctx.canvas, { contains: (node: unknown) => node === ctx.canvas })],
    now: runtime.ticksMs,
  });
  ctx.env.follow = follow;
  const seconds = (count: number) =>
    map.frames(60 * count, () => {
      // NaN and 0 are falsy and send no reading. Any other heading comes before each step, which
      // keeps it fresh.
      if (heading) turn({ screenHeading: heading, accuracy: 5, status: null } as HeadingReading);
      follow.step(runtime.ticksMs());
    });
  follow.press();
  await seconds(0.5);
  // No step runs in this minute, and the next one counts at most half a second of it.
  await runtime.advance(60_000); // the phone was locked on the way
  await seconds(3);
  expect([follow.state, ctx.cameraPose().lon]).toEqual(['follow', expect.closeTo(11, 5)]);
  return { ...map, ctx, follow, seconds, user };
}

interface Way {
  readonly from: readonly [x: number, y: number];
  readonly to: readonly [x: number, y: number];
}

/** Each finger moves from one pixel to another. */
async function touch(
  { point, seconds }: Awaited<ReturnType<typeof followingMap>>,
  ...ways: readonly Way[]
) {
  const all = (type: string, share: number) => {
    for (const [pointerId, { from, to }] of ways.entries()) {
      const [x, y] = from.map((start, axis) => start + share * (to[axis] - start));
      point(type, x, y, { pointerId, isPrimary: pointerId === 0 });
    }
  };
  all('pointerdown', 0);
  // Steps run between the moves, so the gesture is judged on its way and not just by its end.
  for (let step = 1; step <= 20; step++) {
    all('pointermove', step / 20);
    await seconds(0.02);
  }
  all('pointerup', 1);
}

test.each([
  ['flown to', false],
  ['flown to', true],
  ['shown at once', false],
])('who asks for a place that is %s stays there, with less motion: %s', async (way, isReduced) => {
  const { ctx, follow, seconds } = await followingMap({ isReduced });
  const place = { lon: 11.03, lat: 47.01 };
  if (way === 'flown to') ctx.flyTo(place.lon, place.lat, { dist: 4500 });
  else ctx.setCameraPose({ ...place, dist: 4500 });
  // Long enough to arrive and, were the map still following, to be drawn back to the user.
  await seconds(5);
  const { lon, lat } = ctx.cameraPose();
  expect([lon, lat]).toEqual([expect.closeTo(place.lon, 5), expect.closeTo(place.lat, 5)]);
  expect(follow.state).toBe('off');
});

test('who looks around while the map follows them stays as far away as they were', async () => {
  const map = await followingMap({ dist: 2000 });
  const { ctx, follow, seconds } = map;
  const { tilt } = ctx.cameraPose();
  // Both fingers go up 80 pixels side by side, which tilts the view without a pinch.
  await touch(map, { from: [150, 500], to: [150, 420] }, { from: [250, 500], to: [250, 420] });
  await seconds(4);
  const after = ctx.cameraPose();
  expect(after.tilt).toBeGreaterThan(tilt + 5);
  expect([follow.state, after.lon]).toEqual(['follow', expect.closeTo(11, 5)]);
  // Within 5 percent, 100 m here.
  expect(after.d / 2000).toBeCloseTo(1, 1);
});

test('who zooms out and then drags the map stays where they dragged it', async () => {
  const map = await followingMap({ dist: 3000 });
  // The fingers close from 400 to 200 pixels apart, which about doubles the view distance.
  await touch(map, { from: [195, 222], to: [195, 322] }, { from: [195, 622], to: [195, 522] });
  // Shorter than `ACTIVE_MS`, so the drag begins while the zoom still counts as steering. It must
  // be measured from a new base: from the old one, the doubling would explain 1.5 * ln 2 = 1.04
  // view distances and hide the pan.
  await map.seconds(0.2);
  expect(map.follow.state).toBe('follow');
  await touch(map, { from: [195, 500], to: [195, 750] });
  expect(map.follow.state).toBe('off');
});

test('one press looks for whoever has been lost since', async () => {
  const { follow, user } = await followingMap();
  expect(follow.isTracking()).toBe(true);
  user.isKnown = false;
  expect(follow.isTracking()).toBe(false);
  // The state is still `follow` here; the press first drops it to `off`, so that the same press
  // can start a search.
  follow.press();
  expect(follow.state).toBe('locating');
});

// 422 is half the screen's height, where the look point and so the user is.
test.each([
  ['a slope far off', 200, 'off'],
  ['their own dot', 422, 'follow'],
])('a double tap on %s leads there', async (_, y, state) => {
  const { ctx, follow, seconds } = await followingMap();
  ctx.gestures.doubleTapZoom(195, y);
  await seconds(0.6);
  const { lon, lat } = ctx.cameraPose();
  // If the map still followed after the far tap, these seconds would bring it back.
  await seconds(4);
  const after = ctx.cameraPose();
  expect(follow.state).toBe(state);
  expect([after.lon, after.lat]).toEqual([expect.closeTo(lon, 3), expect.closeTo(lat, 3)]);
});

test.each([false, true])(
  'north stays up on a map that turned, with less motion: %s',
  async (isReduced) => {
    const { ctx, follow, seconds } = await followingMap({ isReduced, heading: 120 });
    ctx.compassAngle = () => -ctx.cameraPose().az;
    follow.press();
    await seconds(3);
    expect([follow.state, Math.round(ctx.cameraPose().az)]).toEqual(['heading', 120]);
    // The compass goes on telling 120, so north lasts only because a turn of more than 10 degrees
    // leaves `heading`.
    ctx.faceNorth();
    await seconds(3);
    expect([follow.state, ctx.cameraPose().az]).toEqual(['follow', expect.closeTo(0, 3)]);
  },
);
