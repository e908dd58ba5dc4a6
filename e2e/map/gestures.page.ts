// Runs in the page: gestures over level ground, with a clock that the test moves.
import { PerspectiveCamera, Raycaster, Vector2, Vector3 } from 'three';
import { MapControls } from 'three/addons/controls/MapControls.js';
import { fakeRuntime } from '../../client/core/fake-runtime.ts';
import { createPanOrbit } from '../../client/map/camera/pan-orbit.ts';
import { installGestures } from '../../client/map/gestures/gestures.ts';
import { createHand } from '../../client/map/gestures/hand.ts';
import type { MapContext } from '../../client/map/map-context.ts';
import type { CameraGestures } from '../../client/map/map-handle.ts';

type Point = [x: number, y: number, z: number];

const GROUND_M = 1000;

const runtime = fakeRuntime();
const camera = new PerspectiveCamera(42, innerWidth / innerHeight, 1, 1e6);
const canvas = document.createElement('canvas');
canvas.style.cssText = 'position:fixed;inset:0;width:100%;height:100%;touch-action:none';
document.body.append(canvas);
const controls = new MapControls(camera, canvas);
Object.assign(controls, { enablePan: false, enableRotate: false, enableDamping: true });
Object.assign(controls, { minDistance: 30, maxDistance: 320_000, minPolarAngle: 0.02 });
controls.maxPolarAngle = Math.PI / 2.08;

const S = { exag: 1, gk: 0 };
let events: string[] = [];
const onGround = new Vector3();

const map = {
  camera,
  controls,
  canvas,
  lift: 0,
  lookExag: 1,
  fly: null,
  env: { S, runtime, dtapDown: () => false, dtapAbort() {} },
  groundHit({ origin, direction }: { origin: Vector3; direction: Vector3 }) {
    if (direction.y >= 0) return null;
    const way = (GROUND_M * S.exag - origin.y) / direction.y;
    const { x, z } = onGround.copy(origin).addScaledVector(direction, way);
    return { x, z, h: GROUND_M };
  },
  cameraGroundAt: () => GROUND_M,
  poke() {},
  wake() {},
  isMapTarget: (target: EventTarget | null) => target === canvas,
  capturePointer() {},
  updateLOD: async () => void events.push('pass'),
  userJump: () => void events.push('jump'),
  keepTilt() {},
  settleLook() {},
  shotMode: { enabled: false },
  takePose: () => controls.update(),
  settleRelief: (d: number) => void events.push(`relief for ${Math.round(d)}`),
};
const hand = createHand(map as unknown as MapContext);
const pointers = createPanOrbit(map as unknown as MapContext, hand);
Object.assign(map, pointers);
const gestures = installGestures(hand);
Object.assign(map, { gestures });

/** What the frame loop does. */
const step = () => {
  pointers.stepHand(runtime.ticksMs());
  requestAnimationFrame(step);
};
step();

export function look(position: Point, target: Point): void {
  camera.position.set(...position);
  controls.target.set(...target);
  camera.lookAt(controls.target);
  controls.update();
  events = [];
}

export function fly(): void {
  Object.assign(map, { fly: {} });
}

/** What the flat map's rise does to the view. */
export function raiseRelief(exag: number): void {
  const riseM = GROUND_M * (exag - S.exag);
  camera.position.y += riseM;
  controls.target.y += riseM;
  S.exag = exag;
}

/** The ground that shows there. */
export function groundAt(x: number, y: number): Point | null {
  const ray = new Raycaster();
  camera.updateMatrixWorld();
  ray.setFromCamera(new Vector2((2 * x) / innerWidth - 1, 1 - (2 * y) / innerHeight), camera);
  return map.groundHit(ray.ray) && onGround.toArray();
}

export function state() {
  const { target } = controls;
  const offset = camera.position.clone().sub(target);
  const round = (value: number) => Math.round(value * 1000) / 1000 || 0;
  return {
    dist: round(offset.length()),
    /** Degrees: where the view looks, and from straight down. */
    bearing: round((Math.atan2(-offset.x, offset.z) * 180) / Math.PI),
    tilt: round((Math.acos(offset.y / offset.length()) * 180) / Math.PI),
    target: target.toArray().map(round),
    events,
    frames: runtime.waiting(),
  };
}

export async function pass(ms: number) {
  await runtime.advance(ms);
  return state();
}

export const wheel = (init: WheelEventInit): boolean =>
  canvas.dispatchEvent(new WheelEvent('wheel', { bubbles: true, cancelable: true, ...init }));

/** Answers the call's own answer. */
export function call<Name extends keyof CameraGestures>(
  name: Name,
  ...values: Parameters<CameraGestures[Name]>
): unknown {
  return (gestures[name] as (...values: unknown[]) => unknown)(...values);
}

/** Of what makes the browser lay the page out, since the last call. */
export function layoutReads(): number {
  const reads = layoutCount;
  layoutCount = 0;
  return reads;
}

let layoutCount = 0;

function count(owner: object, name: string): void {
  const own = Object.getOwnPropertyDescriptor(owner, name) as PropertyDescriptor;
  const heard = function (this: unknown, ...values: unknown[]) {
    layoutCount++;
    return (own.get ?? own.value).apply(this, values);
  };
  Object.defineProperty(owner, name, own.get ? { get: heard } : { value: heard });
}

count(Element.prototype, 'getBoundingClientRect');
for (const name of ['clientWidth', 'clientHeight']) count(Element.prototype, name);
for (const name of ['offsetWidth', 'offsetHeight']) count(HTMLElement.prototype, name);
for (const name of ['innerWidth', 'innerHeight']) count(window, name);
