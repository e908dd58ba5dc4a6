import { MathUtils, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { dolly, shift, tilt, turnAbout, zoomAbout } from '../gestures/camera-moves.ts';
import { fakeCameraMap } from './fake-camera-map.ts';

const { lerp, seededRandom } = MathUtils;

/** Metres: valleys and summits, 20 km from one another. */
const hills = (x: number, z: number) =>
  1800 + 700 * Math.sin(x / 3200) + 700 * Math.sin(z / 2700 + x / 9000);

function mapOverHills() {
  const runtime = fakeRuntime();
  const { ctx, S, step } = fakeCameraMap(runtime, hills);
  const { camera, controls } = ctx;
  ctx.homeCamera(S.region!);
  const frames = async (count: number) => {
    for (let frame = 0; frame < count; frame++) {
      await runtime.advance(16);
      step();
    }
  };
  /** The ground at a point of the screen, and the way there. */
  const seen = (x: number, y: number) => {
    camera.updateMatrixWorld();
    const way = new Vector3(x, y, 0.5).unproject(camera).sub(camera.position).normalize();
    const hit = ctx.groundHit({ origin: camera.position, direction: way });
    return { way, at: hit ? new Vector3(hit.x, hit.h * S.exag, hit.z) : controls.target.clone() };
  };
  const toGround = () => seen(0, 0).at.distanceTo(camera.position);

  /** As the wheel does it: in frames, with the relief that rises or sinks under it. */
  async function zoom(notches: number, x: number, y: number): Promise<void> {
    const { way, at } = seen(x, y);
    for (let part = 0; part < 20; part++) {
      at.y = hills(at.x, at.z) * S.exag;
      zoomAbout(ctx, at, way, notches / 20);
      ctx.settleLook();
      await frames(1);
    }
  }
  return { ctx, S, frames, seen, toGround, zoom };
}

test('wherever hands lead the view, it measures to the ground, and the zoom keys go on', async () => {
  const { ctx, frames, seen, toGround, zoom } = mapOverHills();
  const { camera } = ctx;
  let seed = 1;
  const random = (from: number, to: number) => lerp(from, to, seededRandom(seed++));
  /** The worst of all moves: shares of the distance, and radians. */
  const off = { scale: 0, picture: 0, turn: 0, closest: 0 };
  const note = (what: keyof typeof off, value: number) => {
    off[what] = Math.max(off[what], value);
  };
  for (let move = 0; move < 200; move++) {
    const d = ctx.viewDistance();
    const [x, y] = [random(-0.8, 0.8), random(-0.9, 0.6)];
    if (move % 3 === 0) shift(ctx, new Vector3(random(-1, 1), 0, random(-1, 1)), d);
    else if (move % 3 === 1) {
      turnAbout(ctx, seen(x, y).at, random(-2, 2));
      tilt(ctx, random(-1, 1));
    } else await zoom(random(-60, 60) + 25 * Math.log10(d / 20_000), x, y);
    await frames(200);

    const before = camera.clone();
    ctx.settleLook();
    await frames(60);
    note('picture', camera.position.distanceTo(before.position) / toGround());
    note('turn', camera.quaternion.angleTo(before.quaternion));
    if (ctx.flatCur > 0.9) note('scale', Math.abs(ctx.viewDistance() / toGround() - 1));
    if (move % 40) continue;
    for (let press = 0; press < 60; press++) {
      dolly(ctx, 0.82);
      ctx.settleLook();
      await frames(3);
    }
    note('closest', toGround());
  }
  expect(off.scale).toBeLessThan(0.05);
  expect(off.picture).toBeLessThan(0.01);
  expect(off.turn).toBeLessThan(0.002);
  expect(off.closest).toBeLessThan(100);
});

test('a look point deep under ground that is not loaded waits at the sea, and rises with the ground', () => {
  let groundM = Number.NaN;
  const { ctx, S, step } = fakeCameraMap(fakeRuntime(), () => groundM);
  ctx.homeCamera(S.region!, 11, 47, 9000, 0, 40, 1800);
  const { x, z } = ctx.target();
  ctx.moveTargetTo(x, -2000, z);
  ctx.settleLook();
  expect(ctx.target().y).toBeCloseTo(0);
  groundM = 1500;
  step();
  expect(ctx.target().y).toBeCloseTo(1500);
  expect(ctx.cameraPose().tilt).toBeCloseTo(40);
});
