// Hands, flights, windows and the ground's files may come in any order. SEEDS=500 tries more of them.
import { MathUtils, Vector3 } from 'three';
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { GLOBE_LAT_MAX, GLOBE_MAX_D } from '../../geo/globe-bend.ts';
import { CAM_FLAT_D0, CAM_FLAT_D1 } from '../../geo/view-ramps.ts';
import type { CameraAction } from '../map-handle.ts';
import { fakeMapInHand, groundOn } from './fake-camera-map.ts';
import { CLEAR } from './floor.ts';

const { lerp, seededRandom } = MathUtils;
const SEEDS = Number(process.env.SEEDS ?? 40);
const STEPS = 30;
const MOVE_MS = 8;
const WINDOWS: readonly (readonly [width: number, height: number])[] = [
  [390, 844],
  [844, 390],
  [1280, 800],
];
const KEYS: readonly CameraAction[] = [
  'pan-forward',
  'pan-back',
  'pan-left',
  'pan-right',
  'yaw-left',
  'tilt-up',
  'tilt-down',
  'zoom-in',
  'zoom-out',
  'reset',
];
const MOUSE = { pointerType: 'mouse' };
const RIGHT = { ...MOUSE, button: 2, buttons: 2 };

/**
 * Heights stay between 700 and 2900 metres, so unknown ground, which is NaN, cannot be mistaken
 * for a low valley.
 */
const hills = (x: number, z: number) =>
  1800 + 700 * Math.sin(x / 2300) * Math.cos(z / 1900) + 400 * Math.sin((x + z) / 900);

/**
 * One seeded walk: it sets up a map, does STEPS random actions with checks along the way, then
 * flies to a fixed place. The random numbers come from one state that all of three shares, so
 * walks must run one after another for a seed to repeat.
 */
async function walk(seed: number): Promise<void> {
  vi.stubGlobal('window', new EventTarget());
  seededRandom(seed + 1);
  const random = (from: number, to: number) => lerp(from, to, seededRandom());
  const upTo = (count: number) => Math.floor(random(0, count));
  const oneOf = <T>(all: readonly T[]) => all[upTo(all.length)]!;
  /** Metres to the look point: from a hut's door to a whole range. */
  const anyDist = () => 10 ** random(2.5, 5.5);

  const runtime = fakeRuntime();
  // Half of the walks have heights from the start; in the others the camera moves over unknown
  // ground for a while.
  const heightsComeMs = oneOf([0, 0, 500, 5000]);
  const map = fakeMapInHand(runtime, (x, z) =>
    runtime.ticksMs() >= heightsComeMs && map.offRange(x, z) < 1 ? hills(x, z) : Number.NaN,
  );
  const { ctx, S, frame, box, point } = map;
  const { camera, controls, gestures } = ctx;
  const [west, north, east, south] = box;
  ctx.compassAngle = () => -ctx.cameraPose().az;
  // Every third seed has an overview around the range. The function that comes back tells whether
  // ground is drawn at a point, and checkMiddle does nothing without it.
  const isDrawn = seed % 3 === 0 ? map.addOverview(hills) : null;
  controls.maxDistance = S.globe ? GLOBE_MAX_D : 320_000;
  const { merc } = S;
  // The range's scene is taken away and put back with the heights or 300 ms after them, so that
  // hands also meet a map without it.
  S.merc = null;
  runtime.after(heightsComeMs + oneOf([0, 300]), () => {
    S.merc = merc;
  });
  let size = oneOf(WINDOWS);
  map.resize(...size);
  if (S.region) ctx.homeCamera(S.region);

  const done: string[] = [];
  // Goes into the failure messages: the seed repeats the walk, and the names show what led up to
  // the failure.
  const story = () => `seed ${seed}, step ${done.length}: ${done.join(', ')}`;
  const noMoreThan = (most: number, value: number, what: string) =>
    expect(value, `${what}, ${story()}`).toBeLessThanOrEqual(most);

  // What must hold even in the middle of a movement. `frames` hands it to the map with each run of
  // frames.
  function check(): void {
    const { position, quaternion } = camera;
    const { target } = controls;
    const numbers = [...position, ...quaternion, ...target, S.exag, S.gk, ctx.flatCur, ctx.lift];
    expect(numbers.every(Number.isFinite), story()).toBe(true);
    // Unknown ground counts as height 0, so the camera has to stay CLEAR above that too.
    const groundM = (ctx.cameraGroundAt(position.x, position.z) || 0) * S.exag;
    noMoreThan(0.001, groundM + CLEAR - position.y, 'under the ground');
    noMoreThan(1.001, ctx.viewDistance() / controls.maxDistance, 'too far away');
    const [, lat] = frame.toGeo(target.x, target.z);
    // With a globe only the latitude is bounded. Without one the look point must stay on the
    // range, but not before the scene is there.
    if (S.globe) noMoreThan(GLOBE_LAT_MAX + 1e-6, Math.abs(lat), 'at a pole');
    else if (S.merc) noMoreThan(0.001, map.offRange(target.x, target.z), 'off the range');
  }

  function checkMiddle(): void {
    if (!isDrawn) return;
    const ray = { origin: camera.position, direction: camera.getWorldDirection(new Vector3()) };
    // NaN where nothing is drawn: on a map that is not bent, the ray through the middle has to
    // meet drawn ground.
    const drawnAt = (x: number, z: number) => (isDrawn(x, z) ? hills(x, z) : Number.NaN);
    const { x, z } = controls.target;
    // The map is bent around the point looked at.
    const isSeen = S.bend ? isDrawn(x, z) : groundOn(ray, drawnAt, S.exag) !== null;
    expect(isSeen, `anything under the middle, ${story()}`).toBe(true);
  }

  const frames = (count: number) => map.frames(count, check);

  const isOverRange = () => map.offRange(camera.position.x, camera.position.z) === 0;

  /** All that moves has come to rest. From beside the range nobody sees the ground that stands over the look point. */
  function checkRest(): void {
    const { x, y, z } = controls.target;
    const d = ctx.viewDistance();
    // Both `false` from beside the range and NaN from unknown ground become 0 here.
    const groundM = (isOverRange() && ctx.cameraGroundAt(x, z) * S.exag) || 0;
    const isBetween = d >= CAM_FLAT_D0 && d < CAM_FLAT_D1;
    // The look point may lie somewhat under the ground: at 1000 m distance, up to 300 m. Distances
    // between the two flattening limits are left out.
    if (!isBetween) noMoreThan(0.25 * d + 50, groundM - y, 'looks at the deep');
    checkMiddle();
  }

  const at = () => [random(0, size[0]), random(0, size[1])] as const;

  async function drag(
    pointer: Partial<PointerEvent>,
    to: readonly [x: number, y: number],
    from = at(),
  ) {
    // Taken before the first move, since the scene may arrive during the drag. Limits on how far
    // it may go are checked only if the scene was there and the map was not bent at the start.
    const isKnown = S.merc !== null && !S.bend;
    const d = ctx.viewDistance();
    const look = controls.target.clone();
    const { y } = camera.position;
    const tilt = ctx.polarAngle(d);
    const { exag } = S;
    const moves = 1 + upTo(12);
    point('pointerdown', ...from, pointer);
    for (let move = 1; move <= moves; move++) {
      await runtime.advance(MOVE_MS);
      const share = move / moves;
      point('pointermove', lerp(from[0], to[0], share), lerp(from[1], to[1], share), pointer);
      // A frame follows each odd move only, so later frames find two moves waiting.
      if (move % 2) await frames(1);
    }
    const held = ctx.viewDistance();
    if (isKnown) {
      const most = Math.max(d, held);
      const { x, z } = controls.target;
      // Measured against the larger of the two distances, as a drag may also change how far away
      // the camera is.
      noMoreThan(6, Math.hypot(x - look.x, z - look.z) / most, 'dragged away');
      const tilted = Math.abs(ctx.polarAngle(held) - tilt);
      const isLeftAlone = S.exag === exag && ctx.lift === 0;
      // Turning at distance d by a tilt of t radians changes the height by no more than d times t.
      // A change of exaggeration or a lift moves the camera for other reasons, so such drags are
      // not judged.
      if (pointer === RIGHT && isLeftAlone) {
        noMoreThan(tilted + 0.01, Math.abs(camera.position.y - y) / most, 'thrown up or down');
      }
    }
    point('pointerup', ...to, pointer);
    await frames(3);
    // Letting go may not throw the camera out: three frames later it is at most 2.2 times as far
    // away as when held.
    if (isKnown && isOverRange()) noMoreThan(2.2, ctx.viewDistance() / held, 'let go');
  }

  const actions: Readonly<Record<string, () => unknown>> = {
    swipe: () => drag({}, at()),
    pan: () => drag(MOUSE, at()),
    async turn() {
      const [x, y] = at();
      await drag(RIGHT, [x + random(-100, 100), y + random(-100, 100)], [x, y]);
    },
    async pinch() {
      const fingers = [1, 2].map((pointerId) => ({
        more: { pointerId, isPrimary: pointerId === 1 },
        from: at(),
        to: at(),
      }));
      const moves = 1 + upTo(12);
      for (const { from, more } of fingers) point('pointerdown', ...from, more);
      for (let move = 1; move <= moves; move++) {
        for (const { from, to, more } of fingers) {
          const share = move / moves;
          point('pointermove', lerp(from[0], to[0], share), lerp(from[1], to[1], share), more);
        }
        await frames(1);
      }
      // The fingers leave one after the other with 0 to 2 frames between, so one may be left alone
      // on the map.
      for (const { to, more } of fingers) {
        point('pointerup', ...to, more);
        await frames(upTo(3));
      }
    },
    async wheel() {
      const [[x, y], deltaY] = [at(), random(-150, 150)];
      // Counting down to 0 inclusive gives 1 to 40 notches, some of them without a frame between.
      for (let notch = upTo(40); notch >= 0; notch--) {
        map.wheel(x, y, deltaY);
        await frames(upTo(3));
      }
    },
    async doubleTap() {
      const isKnown = S.merc !== null && !S.bend;
      const d = ctx.viewDistance();
      const look = controls.target.clone();
      gestures.doubleTapZoom(...at());
      // Often too few frames for the zoom to end, or none at all, so the next action may come in
      // the middle of it.
      await frames(upTo(30));
      if (isKnown) noMoreThan(5, controls.target.distanceTo(look) / d, 'tapped away');
    },
    async dragZoom() {
      gestures.dragZoomStart(...at());
      // One factor for the whole drag, so the steps add up in one direction; `dragYaw` draws a new
      // one for each move.
      const by = random(-0.3, 0.3);
      for (let move = upTo(20); move >= 0; move--) {
        gestures.dragZoom(by);
        await frames(1);
      }
    },
    async dragYaw() {
      gestures.dragYawStart();
      for (let move = upTo(20); move >= 0; move--) {
        gestures.dragYaw(random(-0.3, 0.3));
        await frames(1);
      }
    },
    async keys() {
      const key = oneOf(KEYS);
      for (let press = upTo(20); press >= 0; press--) {
        gestures.camKey(key);
        await frames(upTo(3));
      }
    },
    async fly() {
      ctx.flyTo(...frame.toGeo(random(west, east), random(north, south)), { dist: anyDist() });
      // The flight may still be under way when the next action takes the camera.
      await frames(upTo(130));
    },
    faceNorth: () => ctx.faceNorth(),
    /** North up, exactly on an edge. */
    edge() {
      const [x, z] = oneOf([
        [west, random(north, south)],
        [east, random(north, south)],
        [random(west, east), north],
        [random(west, east), south],
      ] as const);
      if (S.region)
        ctx.homeCamera(S.region, ...frame.toGeo(x, z), anyDist(), 0, oneOf([0, 50, 85]));
      // Has to come before the look point is set, as it needs the old x. Moving both by the same
      // amount keeps the view facing north.
      camera.position.x += x - controls.target.x;
      controls.target.set(x, controls.target.y, z);
    },
    rotate() {
      size = oneOf(WINDOWS);
      map.resize(...size);
    },
    // The clock jumps without frames being asked for here, by up to ten minutes, so the next frame
    // may see a very long step.
    pause: () => runtime.advance(oneOf([0, 1, 100, 3000, 600_000])),
    async rest() {
      await frames(60);
      await runtime.advance(3000);
      await frames(60);
      // With late heights the ground may still be unknown at this point, so only walks that had
      // them from the start are judged.
      if (heightsComeMs === 0) checkRest();
    },
  };

  while (done.length < STEPS) {
    const [name, act] = oneOf(Object.entries(actions));
    // Noted before it runs, so that a failure inside the action names it as the last one.
    done.push(name);
    await act();
    await frames(1 + upTo(5));
  }

  // From wherever that has led, a search finds its place.
  await runtime.advance(heightsComeMs + 300);
  // The clock has now passed the latest moment at which heights and scene can arrive, so the
  // flight has its ground.
  ctx.flyTo(11, 47, { dist: 9000 });
  await frames(200);
  const { lon, lat, d } = ctx.cameraPose();
  // Two digits mean within 0.005: of a degree for the place, of a metre for the distance.
  expect([lon, lat, d], story()).toEqual([11, 47, 9000].map((value) => expect.closeTo(value, 2)));
  checkRest();
}

test('no hand loses the map', { timeout: 10_000 * SEEDS }, async () => {
  vi.stubGlobal('navigator', { platform: '' });
  for (let seed = 0; seed < SEEDS; seed++) await walk(seed);
});
