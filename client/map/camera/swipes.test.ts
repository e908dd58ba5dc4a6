/*
 * Drives a simulated map with pointer, wheel and key input and checks where the camera comes to
 * rest, how it is tilted and how fast it gets there. Each test makes a map of its own over ground
 * given as a height function, sets a view, lets frames pass so that it settles, and only then
 * acts. Readings come from the camera and its look point. Time moves only when a test advances it,
 * so what an input sets going shows up in the frames awaited after it.
 */
import { MathUtils, Vector2 } from 'three';
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { fakeMapInHand } from './fake-camera-map.ts';

const { lerp, seededRandom } = MathUtils;
const FRAME_MS = 16;
const MOVE_MS = 8;

/**
 * Heights stay between 700 and 2900 m, since the two waves add at most 700 and 400 to 1800.
 */
const hills = (x: number, z: number) =>
  1800 + 700 * Math.sin(x / 2300) * Math.cos(z / 1900) + 400 * Math.sin((x + z) / 900);

/** Metres and degrees from straight down. */
const VIEWS = [
  [15_000, 66],
  [3000, 80],
  [800, 85],
  [60_000, 6],
] as const;

/** Such a map under one finger. */
function mapUnderFinger(width: number, height: number, heightAt = hills) {
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('navigator', { platform: '' });
  const runtime = fakeRuntime();
  const map = fakeMapInHand(runtime, heightAt);
  const { ctx, S } = map;
  map.resize(width, height);
  let last = [0, 0];

  return {
    ...map,
    runtime,
    look: ([d, tilt]: (typeof VIEWS)[number]) =>
      S.region && ctx.homeCamera(S.region, 11, 47, d, 250, tilt),

    /** Metres that the map has moved since the last question. */
    moved(): number {
      // Only the way over the ground counts, not a rise or fall. The first answer is measured from
      // the world's origin, so a caller throws one away before it counts.
      const { x, z } = ctx.camera.position;
      const way = Math.hypot(x - last[0]!, z - last[1]!);
      last = [x, z];
      return way;
    },
  };
}

test.each([
  [390, 844],
  [844, 390],
])('on %d x %d no swipe outruns its finger, and all end on the range', async (width, height) => {
  const map = mapUnderFinger(width, height);
  let seed = 1;
  // Every draw has its own seed, so a failing swipe comes back in the next run. One more draw
  // anywhere changes all the swipes after it.
  const random = (from: number, to: number) => lerp(from, to, seededRandom(seed++));
  /** Shares of the finger's speed, view distances, and metres. */
  const worst = { speed: 0, way: 0, rest: 0, offRange: 0, jump: 0 };
  const note = (what: keyof typeof worst, value: number) => {
    worst[what] = Math.max(worst[what], value);
  };
  for (let swipe = 0; swipe < 200; swipe++) {
    // Ten swipes follow on from each other before the view is set anew. Swipe 50 gives index 5 % 4
    // = 1, the view from 3000 m at 80 degrees.
    if (swipe % 10 === 0) {
      map.look(VIEWS[(swipe / 10) % VIEWS.length]!);
      await map.frames(60);
    }
    const d = map.ctx.viewDistance();
    const [x0, x1] = [random(0, width), random(0, width)];
    const [y0, y1] = [random(0, height), random(0, height)];
    const moves = Math.round(random(6, 40));
    map.moved();
    map.point('pointerdown', x0, y0);
    // A move on the spot: taking hold of the ground must not shift it by even a hundredth of the
    // view distance.
    map.point('pointermove', x0, y0);
    note('jump', map.moved() / d);
    let fastest = 0;
    let way = 0;
    // Counting from 1 to `moves` makes the last move land exactly where the finger lifts.
    for (let move = 1; move <= moves; move++) {
      await map.runtime.advance(MOVE_MS);
      map.point('pointermove', lerp(x0, x1, move / moves), lerp(y0, y1, move / moves));
      const moved = map.moved();
      fastest = Math.max(fastest, moved / MOVE_MS);
      way += moved;
    }
    map.point('pointerup', x1, y1);
    for (let frame = 0; frame < 150; frame++) {
      await map.frames(1);
      const moved = map.moved();
      // A swipe that moved nothing has no speed to divide by. If the finger's best move took 160 m
      // in 8 ms, 20 m/ms, a later frame of 16 ms must stay under 323.2 m.
      if (fastest) note('speed', moved / FRAME_MS / fastest);
      way += moved;
      if (frame === 149) note('rest', moved);
    }
    note('way', way / d);
    const { x, z } = map.ctx.target();
    note('offRange', map.offRange(x, z));
  }
  expect(worst.speed).toBeLessThan(1.01);
  expect(worst.way).toBeLessThan(7);
  // Without a lower bound, a map that hardly follows the finger would pass all the other checks.
  expect(worst.way).toBeGreaterThan(0.5);
  expect(worst.rest).toBeLessThan(0.01);
  expect(worst.offRange).toBeLessThan(1);
  expect(worst.jump).toBeLessThan(0.01);
});

test('a view that a slope lifts keeps its tilt, and rises with the zoom', async () => {
  let foot = 0;
  // Flat at 800 m south of `foot`, then up one metre per metre northward to 3500 m. `foot` is read
  // at each call, so it can be set once the map has told its box.
  const map = mapUnderFinger(390, 844, (_x, z) => 800 + Math.min(2700, Math.max(0, foot - z)));
  const { ctx, S, frames } = map;
  foot = map.box[3] - 40_000;
  ctx.homeCamera(S.region!, 11, S.frame!.toGeo(0, foot + 3000)[1], 6000, 0, 75, 800);
  await frames(60);
  const aboveM = () => {
    const { x, y, z } = ctx.camera.position;
    return y - ctx.cameraGroundAt(x, z);
  };
  for (let swipe = 0; swipe < 4; swipe++) {
    map.point('pointerdown', 195, 330);
    // Six moves, from 330 to exactly 800, the first of them on the spot.
    for (let y = 330; y <= 800; y += 94) {
      await frames(1);
      map.point('pointermove', 195, y);
    }
    map.point('pointerup', 195, 800);
    await frames(100);
  }
  // The swipes must have brought the camera down to this clearance, because the zoom below is
  // measured against it.
  expect(aboveM()).toBeCloseTo(25, 3);
  expect(ctx.cameraPose().tilt).toBeCloseTo(75, 3);
  const d = ctx.viewDistance();
  for (let notch = 0; notch < 30; notch++) {
    map.wheel(195, 422, 100);
    await frames(6);
  }
  expect(ctx.cameraPose().tilt).toBeCloseTo(75, 1);
  // Clearance must grow nearly as fast as distance: at 8 times the distance, the camera has to be
  // more than 180 m up.
  expect(aboveM() / 25).toBeGreaterThan(0.9 * (ctx.viewDistance() / d));
  expect(ctx.viewDistance() / d).toBeGreaterThan(6);
});

test('keys that lead up a slope and down behind it keep the tilt', async () => {
  let ridge = 0;
  // The crest is at 3300 m, and both sides fall one metre in two until they reach 800 m, 5000 m
  // away.
  const heightAt = (_x: number, z: number) => 800 + Math.max(0, 2500 - Math.abs(ridge - z) / 2);
  const map = mapUnderFinger(1280, 800, heightAt);
  const { ctx, S, frames } = map;
  ridge = map.box[3] - 40_000;
  ctx.homeCamera(S.region!, 11, S.frame!.toGeo(0, ridge + 5000)[1], 3000, 0, 65, 800);
  await frames(60);
  const tilts: number[] = [];
  for (let press = 0; press < 60; press++) {
    ctx.gestures.camKey('pan-forward');
    await frames(1);
    tilts.push(ctx.cameraPose().tilt);
  }
  expect(ctx.camera.position.z).toBeLessThan(ridge - 3000);
  // The lowest tilt of all sixty presses counts, so a dip on the way fails even if the tilt
  // recovers.
  expect(Math.min(...tilts)).toBeCloseTo(65, 1);
});

test('a view along an edge of the range settles on the ground there', () => {
  const { ctx, S, box } = mapUnderFinger(390, 844);
  const [west, north, east, south] = box;
  const [x0, z0] = [(west + east) / 2, (north + south) / 2];
  for (const [x, z, az] of [
    [west, z0, 0],
    [east, z0, 0],
    [x0, north, 90],
    [x0, south, 90],
  ] as const) {
    ctx.homeCamera(S.region!, 11, 47, 5000, az, 50);
    // The look point starts 500 m above the ground, so that settling has something to correct.
    ctx.moveTargetTo(x, hills(x, z) + 500, z);
    ctx.settleLook();
    // Settling may shift the point sideways, so the height is compared where it ended up.
    const look = ctx.target();
    expect(look.y).toBeCloseTo(hills(look.x, look.z), 1);
  }
});

test('a double tap on the sky leads nowhere, one on ground that has yet to come leads there', () => {
  const { ctx, S } = mapUnderFinger(390, 844, () => Number.NaN);
  ctx.homeCamera(S.region!, 11, 47, 15_000, 250, 75);
  // All three look down: the first at what lies 90 km away.
  const [farAway, near, below] = [200, 300, 600].map((y) => ctx.gestures.doubleTapZoom(195, y));
  expect([farAway, near, below]).toEqual([false, true, true]);
});

test('a turn goes on about the ground that keys have brought under the pointer', async () => {
  const { ctx, S, look, frames, point } = mapUnderFinger(1280, 800);
  look(VIEWS[0]);
  await frames(60);
  const right = { pointerType: 'mouse', button: 2, buttons: 2 };
  const at = [900, 500] as const;
  point('pointerdown', ...at, right);
  for (let press = 0; press < 10; press++) ctx.gestures.camKey('pan-left');
  await frames(60);
  // The ray is built from the camera's world matrix, which three.js does not refresh when position
  // or rotation is set.
  ctx.camera.updateMatrixWorld();
  const { raycaster } = ctx;
  // Pixels become -1 to 1 with y upward: (900, 500) gives (0.40625, -0.25).
  raycaster.setFromCamera(new Vector2((2 * at[0]) / 1280 - 1, 1 - (2 * at[1]) / 800), ctx.camera);
  const held = ctx.groundHit(raycaster.ray);
  const seenAt = () => ctx.projectPoint(held!.x, held!.h * S.exag, held!.z);
  const before = seenAt();
  point('pointermove', at[0] + 60, at[1], right);
  ctx.camera.updateMatrixWorld();
  const after = seenAt();
  expect([after.x, after.y]).toEqual([before.x, before.y].map((value) => expect.closeTo(value, 2)));
});

test('a camera key takes the camera from a flight', async () => {
  const { ctx, look, frames } = mapUnderFinger(1280, 800);
  look(VIEWS[0]);
  ctx.flyTo(11.4, 47.2, { dist: 5000 });
  await frames(20);
  ctx.gestures.camKey('pan-left');
  // Read right after the key, so that only what still moves the view afterwards is measured.
  const { x, z } = ctx.target();
  await frames(60);
  expect(ctx.fly).toBeNull();
  const { x: restX, z: restZ } = ctx.target();
  expect(Math.hypot(restX - x, restZ - z)).toBeLessThan(ctx.viewDistance());
});

test('where a hand has led the view, it measures to the finer ground that comes, and runs away over none', async () => {
  let groundM = 1500;
  const { ctx, S, look, frames } = mapUnderFinger(1280, 800, () => groundM);
  look(VIEWS[0]);
  let surfaceRevision = 0;
  const bring = async (heightM: number) => {
    groundM = heightM;
    // The height changes before the revision does, so whatever reads the ground again on a new
    // revision finds the new height.
    Object.assign(S.merc!, { surfaceRevision: surfaceRevision++ });
    await frames(60);
  };
  await bring(1500);
  ctx.gestures.camKey('pan-left');
  await frames(60);
  const { x, y, z } = ctx.camera.position;
  await bring(1900);
  expect(ctx.target().y).toBeCloseTo(1900, 0);
  // The look point rises 400 m while the eye stays put: the new ground changes the distance, not
  // the place one looks from.
  expect(ctx.camera.position.distanceTo({ x, y, z })).toBeLessThan(1);

  look(VIEWS[1]);
  await bring(1500);
  ctx.gestures.camKey('pan-left');
  await frames(60);
  const d = ctx.viewDistance();
  for (let news = 0; news < 8; news++) await bring(-9000);
  // The bound holds for all eight changes together, so the distance must not grow a little with
  // each.
  expect(ctx.viewDistance()).toBeLessThan(2.1 * d);
});
