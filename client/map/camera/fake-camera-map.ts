// A map for tests of its camera: the parts that move it, real controls and a made-up ground, stepped in the
// order of the frame loop. There is no picture.
import { PerspectiveCamera, Raycaster } from 'three';
import { MapControls } from 'three/addons/controls/MapControls.js';
import type { Runtime } from '../../core/runtime.ts';
import { Frame } from '../../geo/frame.ts';
import { REGIONS } from '../../geo/regions.ts';
import type { CellStore } from '../../ground/cells/cell-store.ts';
import type { GroundRay, HeightFunction } from '../../ground/ground-questions.ts';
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
import { createLookPoint } from './look-point.ts';

/** All that the controls ask of an element that nobody touches. */
const untouched = () =>
  Object.assign(new EventTarget(), {
    style: {},
    ownerDocument: new EventTarget(),
    getRootNode: () => new EventTarget(),
  });

/** In steps that grow with the way, as far as ground is looked for. */
function groundOn({ origin, direction }: GroundRay, heightAt: HeightFunction, exag: number) {
  const at = (way: number) => {
    const [x, z] = [origin.x + way * direction.x, origin.z + way * direction.z];
    const h = heightAt(x, z);
    return { x, z, h, above: origin.y + way * direction.y - h * exag };
  };
  let above = 0;
  for (let way = 1; way < 2e6; way *= 1.01) {
    if (at(way).above > 0) {
      above = way;
      continue;
    }
    let under = way;
    for (let half = 0; half < 40; half++) {
      const middle = (above + under) / 2;
      if (at(middle).above > 0) above = middle;
      else under = middle;
    }
    const { x, z, h } = at(under);
    return Number.isNaN(h) ? null : { x, z, h };
  }
  return null;
}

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
  const made = { S, q: new URLSearchParams(), runtime, splash, row: () => null };
  const settings = made as unknown as MapSettings;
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
    groundHit: (ray: GroundRay) => groundOn(ray, heightAt, S.exag),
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
    createLookPoint,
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
