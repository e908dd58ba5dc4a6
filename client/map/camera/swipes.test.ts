import { MathUtils } from 'three';
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { createHand } from '../gestures/hand.ts';
import { groundBox } from '../gestures/range-ground.ts';
import type { MapTerrainScene } from '../scene/terrain-scene.ts';
import { fakeCameraMap } from './fake-camera-map.ts';
import { createPanOrbit } from './pan-orbit.ts';

const { lerp, seededRandom } = MathUtils;
const FRAME_MS = 16;
const MOVE_MS = 8;

const hills = (x: number, z: number) =>
  1800 + 700 * Math.sin(x / 2300) * Math.cos(z / 1900) + 400 * Math.sin((x + z) / 900);

/** Metres and degrees from straight down. */
const VIEWS = [
  [15_000, 66],
  [3000, 80],
  [800, 85],
  [60_000, 6],
] as const;

/** A map that a finger can touch, without a browser. */
function mapUnderFinger(width: number, height: number) {
  const window = new EventTarget();
  vi.stubGlobal('window', window);
  const runtime = fakeRuntime();
  const { ctx, S, frame, step } = fakeCameraMap(runtime, hills);
  const cov = { rects: [{ w: 10.3, s: 46.5, e: 11.7, n: 47.5 }] };
  S.merc = { cov } as unknown as MapTerrainScene;
  Object.assign(ctx.canvas, {
    getBoundingClientRect: () => ({ left: 0, top: 0, width, height }),
    setPointerCapture() {},
  });
  Object.assign(ctx, { wake() {}, isMapTarget: () => true, capturePointer() {} });
  ctx.camera.aspect = width / height;
  ctx.camera.updateProjectionMatrix();
  Object.assign(ctx, createPanOrbit(ctx, createHand(ctx)));
  let last = [0, 0];

  return {
    ctx,
    runtime,
    look: ([d, tilt]: (typeof VIEWS)[number]) =>
      S.region && ctx.homeCamera(S.region, 11, 47, d, 250, tilt),

    /** Metres from there to the ground's box: 0 on it. */
    offRange(): number {
      const [west, north, east, south] = groundBox(frame, { has: () => true }, cov) ?? [];
      const { x, z } = ctx.target();
      return Math.max(0, west! - x, x - east!, north! - z, z - south!);
    },

    /** Metres that the map has moved since the last question. */
    moved(): number {
      const { x, z } = ctx.camera.position;
      const way = Math.hypot(x - last[0]!, z - last[1]!);
      last = [x, z];
      return way;
    },

    touch(type: string, x: number, y: number): void {
      const finger = { pointerId: 1, pointerType: 'touch', isPrimary: true, buttons: 1 };
      const event = Object.assign(new Event(type), finger, {
        clientX: x,
        clientY: y,
      });
      Object.defineProperty(event, 'timeStamp', { value: runtime.ticksMs() });
      (type === 'pointerdown' ? ctx.canvas : window).dispatchEvent(event);
    },

    async frames(count: number): Promise<void> {
      for (let frame = 0; frame < count; frame++) {
        await runtime.advance(FRAME_MS);
        ctx.stepHand(runtime.ticksMs());
        step();
      }
    },
  };
}

test.each([
  [390, 844],
  [844, 390],
])('on %d x %d no swipe outruns its finger, and all end on the range', async (width, height) => {
  const map = mapUnderFinger(width, height);
  let seed = 1;
  const random = (from: number, to: number) => lerp(from, to, seededRandom(seed++));
  /** Shares of the finger's speed, view distances, and metres. */
  const worst = { speed: 0, way: 0, rest: 0, offRange: 0, jump: 0 };
  const note = (what: keyof typeof worst, value: number) => {
    worst[what] = Math.max(worst[what], value);
  };
  for (let swipe = 0; swipe < 200; swipe++) {
    if (swipe % 10 === 0) {
      map.look(VIEWS[(swipe / 10) % VIEWS.length]!);
      await map.frames(60);
    }
    const d = map.ctx.viewDistance();
    const [x0, x1] = [random(0, width), random(0, width)];
    const [y0, y1] = [random(0, height), random(0, height)];
    const moves = Math.round(random(6, 40));
    map.moved();
    map.touch('pointerdown', x0, y0);
    map.touch('pointermove', x0, y0);
    note('jump', map.moved() / d);
    let fastest = 0;
    let way = 0;
    for (let move = 1; move <= moves; move++) {
      await map.runtime.advance(MOVE_MS);
      map.touch('pointermove', lerp(x0, x1, move / moves), lerp(y0, y1, move / moves));
      const moved = map.moved();
      fastest = Math.max(fastest, moved / MOVE_MS);
      way += moved;
    }
    map.touch('pointerup', x1, y1);
    for (let frame = 0; frame < 150; frame++) {
      await map.frames(1);
      const moved = map.moved();
      if (fastest) note('speed', moved / FRAME_MS / fastest);
      way += moved;
      if (frame === 149) note('rest', moved);
    }
    note('way', way / d);
    note('offRange', map.offRange());
  }
  expect(worst.speed).toBeLessThan(1.01);
  expect(worst.way).toBeLessThan(7);
  expect(worst.rest).toBeLessThan(0.01);
  expect(worst.offRange).toBeLessThan(1);
  expect(worst.jump).toBeLessThan(0.01);
});
