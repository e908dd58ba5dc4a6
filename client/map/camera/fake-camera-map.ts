// A map for tests of its camera: the parts that move it, real controls and a made-up ground, stepped in the
// order of the frame loop. There is no picture.
import { PerspectiveCamera, Raycaster } from 'three';
import { MapControls } from 'three/addons/controls/MapControls.js';
import type { Runtime } from '../../core/runtime.ts';
import { Frame } from '../../geo/frame.ts';
import { REGIONS } from '../../geo/regions.ts';
import type { CellStore } from '../../ground/cells/cell-store.ts';
import type { HeightFunction } from '../../ground/ground-questions.ts';
import type { ImageryRegistry } from '../../ground/pictures/imagery-registry.ts';
import { sharedUniforms } from '../../ground/shader/terrain-uniforms.ts';
import { startState } from '../app-state.ts';
import type { MapSettings } from '../env.ts';
import { createCollapse } from '../far/collapse.ts';
import { mapAlone } from '../map-alone.ts';
import type { MapContext } from '../map-context.ts';
import { createCameraPose } from './camera-pose.ts';
import { createFlights } from './flights.ts';
import { createFloor } from './floor.ts';
import { createHomeCamera } from './home-camera.ts';

/** All that the controls ask of an element that nobody touches. */
const untouched = () =>
  Object.assign(new EventTarget(), {
    style: {},
    ownerDocument: new EventTarget(),
    getRootNode: () => new EventTarget(),
  });

/** `canvas` is a real one where somebody touches it. */
export function fakeCameraMap(
  runtime: Runtime,
  heightAt: HeightFunction,
  canvas = untouched() as unknown as HTMLCanvasElement,
) {
  const frame = new Frame(REGIONS.alps.frame);
  const ts = { heightAt: (x: number, z: number) => heightAt(x, z), shared: sharedUniforms() };
  const S = Object.assign(startState({} as ImageryRegistry, 1), {
    region: REGIONS.alps,
    frame,
    ts: ts as unknown as CellStore,
  });
  const splash = { active: false };
  const settings = { S, q: new URLSearchParams(), runtime, splash } as unknown as MapSettings;
  const camera = new PerspectiveCamera(46, 16 / 9, 5, 900_000);
  const controls = new MapControls(camera, canvas);
  Object.assign(controls, {
    enableDamping: true,
    minDistance: 30,
    maxDistance: 1_300_000,
    minPolarAngle: 0.02,
    maxPolarAngle: Math.PI / 2.08,
  });
  const ctx = {
    env: mapAlone(settings),
    camera,
    controls,
    canvas,
    raycaster: new Raycaster(),
    poke: () => {},
    userJump: () => {},
    resortQueue: () => {},
    updateLOD: async () => {},
    ovShowing: () => false,
    isOrbiting: () => false,
    isDragging: () => false,
    letGo: () => {},
    shotLoop: { onCameraMove: () => {} },
    gestures: { captureHome: () => {} },
    lodTimer: null,
    lodLast: 0,
  } as unknown as MapContext;
  for (const create of [
    createCameraPose,
    createFloor,
    createFlights,
    createCollapse,
    createHomeCamera,
  ]) {
    Object.assign(ctx, create(ctx));
  }

  /** True while anything still asks for frames. */
  function step(): boolean {
    const now = runtime.ticksMs();
    const isFlying = ctx.stepFlight(now);
    const isMoving = controls.update();
    const isLaying = ctx.collapse(now);
    return ctx.keepAboveGround() || isFlying || isMoving || isLaying;
  }

  return { ctx, S, frame, step };
}
