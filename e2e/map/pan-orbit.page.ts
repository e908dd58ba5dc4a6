// Runs in the page: a camera over a slope that rises to the east, moved by a real mouse and fingers. Time
// passes when the test says so.
import { fakeRuntime } from '../../client/core/fake-runtime.ts';
import type { GroundRay } from '../../client/ground/ground-questions.ts';
import { fakeCameraMap } from '../../client/map/camera/fake-camera-map.ts';
import { createPanOrbit } from '../../client/map/camera/pan-orbit.ts';
import { installGestures } from '../../client/map/gestures/gestures.ts';
import { createHand } from '../../client/map/gestures/hand.ts';
import { createPicks } from '../../client/map/view/picks.ts';

/** Metres above the sea at x = 0, and a metre east. */
const [BASE_M, RISE] = [-24_000, 0.05];
/**
 * Metres before exaggeration: 50 more for each kilometre east, with sea level at x = 480 000.
 */
const heightAt = (x: number) => BASE_M + RISE * x;

const canvas = document.createElement('canvas');
canvas.style.cssText = 'position:fixed;inset:0;width:100%;height:100%;touch-action:none';
document.body.append(canvas);
const runtime = fakeRuntime();
const { ctx, S, step } = fakeCameraMap(runtime, heightAt, canvas);
let passes = 0;

/**
 * Solves the ray against the drawn slope directly. The h that it returns leaves the exaggeration
 * out, while the point itself lies on the exaggerated ground.
 */
function groundHit({ origin, direction }: GroundRay) {
  // How fast the ray nears the slope, where less than zero is nearer. With exag 1 and direction
  // (0.6, -0.8, 0) it is -0.8 - 0.03 = -0.83, so from 830 m above the slope the way is 1000 m.
  const fall = direction.y - S.exag * RISE * direction.x;
  const way = (S.exag * heightAt(origin.x) - origin.y) / fall;
  // A ray along the slope or away from it never lands, and dividing by a fall of zero gives no
  // usable way. A negative way means that the ray starts below the slope.
  if (fall >= 0 || way < 0) return null;
  const x = origin.x + way * direction.x;
  return { x, z: origin.z + way * direction.z, h: heightAt(x) };
}

ctx.camera.aspect = innerWidth / innerHeight;
ctx.camera.updateProjectionMatrix();
Object.assign(ctx, createPicks(ctx), {
  groundHit,
  wake: () => {},
  isMapTarget: (element: EventTarget | null) => element === canvas,
  capturePointer: (id: number) => canvas.setPointerCapture(id),
  // Counts the calls, so that a test can tell how often the view was loaded since look().
  updateLOD: async () => void passes++,
});
const hand = createHand(ctx);
Object.assign(ctx, createPanOrbit(ctx, hand));
const { camKey } = installGestures(hand);

export { camKey };

export function look(dist: number, tilt: number, az = 0): void {
  if (!S.region) throw new Error('no range');
  ctx.homeCamera(S.region, 11, 47, dist, az, tilt, heightAt(S.frame?.toWorld(11, 47)[0] ?? 0));
  // Cleared after homeCamera, so that a pass from placing the camera does not count.
  passes = 0;
}

export async function frames(count: number) {
  for (let frame = 0; frame < count; frame++) {
    // The clock moves before the step, which then sees the new time. Sixty frames are 960 ms.
    await runtime.advance(16);
    step();
  }
}

export function groundAt(x: number, y: number) {
  // No renderer runs here to refresh the camera's matrix, and a pick with the old one would miss
  // the last move.
  ctx.camera.updateMatrixWorld();
  const hit = ctx.hitAt(x, y);
  return hit && [hit.x, hit.z].map(Math.round);
}

export const flyEast = () => ctx.flyTo(11.5, 47);

export function state() {
  const { d, az, tilt } = ctx.cameraPose();
  const { x, y, z } = ctx.target();
  // Adding "|| 0" to az turns a rounded -0 into 0, which toEqual tells apart.
  return {
    dist: Math.round(d),
    az: Math.round(az * 10) / 10 || 0,
    tilt: Math.round(tilt * 10) / 10,
    target: [x, y, z].map(Math.round),
    isFlying: ctx.fly !== null,
    isDragging: ctx.isDragging(),
    isGliding: ctx.isGliding(),
    touches: ctx.touchCount(),
    passes,
  };
}
