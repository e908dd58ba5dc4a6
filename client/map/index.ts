// The map: everything that is drawn in the one scene, the camera, and the loop that runs them. The page
// makes it once and keeps it.
import { createCameraPose } from './camera/camera-pose.ts';
import { compassRotation } from './camera/compass.ts';
import { createFlights } from './camera/flights.ts';
import { createFloor } from './camera/floor.ts';
import { createHomeCamera } from './camera/home-camera.ts';
import { createJump } from './camera/jump.ts';
import { createLookPoint } from './camera/look-point.ts';
import { createPanOrbit } from './camera/pan-orbit.ts';
import { createPoseTaking } from './camera/take-pose.ts';
import type { MapEnv } from './env.ts';
import { createAtmosphere } from './far/atmosphere.ts';
import { createCollapse } from './far/collapse.ts';
import { createFarFrame } from './far/far-frame.ts';
import { createGlobeFrame } from './far/globe-frame.ts';
import { createOverviewCamera } from './far/overview-camera.ts';
import { createOverviewDetail } from './far/overview-detail.ts';
import { createReliefFade } from './far/relief-fade.ts';
import { installGestures } from './gestures/gestures.ts';
import { createHand } from './gestures/hand.ts';
import { createCameraPasses } from './loop/camera-passes.ts';
import { watchContext } from './loop/context-loss.ts';
import { watchWindow } from './loop/drawing-buffer.ts';
import { createLoop } from './loop/loop.ts';
import type { MapContext } from './map-context.ts';
import type { MapBuilders, MapHandle, MapPointer } from './map-handle.ts';
import { createPriority } from './plan/download-order.ts';
import { createFieldPlan } from './plan/field-plan.ts';
import { createLinesInPlace } from './scene/lines-in-place.ts';
import { createLook } from './scene/look.ts';
import { createRangeBuild } from './scene/range-build.ts';
import { createGlass, createSceneExtras } from './scene/scene-extras.ts';
import { createSceneObjects } from './scene/scene-objects.ts';
import { createShot } from './shot/shot-wiring.ts';
import { createPicks } from './view/picks.ts';
import { createView } from './view/scene-adapter.ts';

type PointerShare = Pick<
  MapPointer,
  'onMapEvent' | 'setMapCursor' | 'isMapTarget' | 'capturePointer'
>;

const pointerShare = ({ canvas }: MapContext): PointerShare => ({
  onMapEvent: (type, heard, options) => canvas.addEventListener(type, heard, options),
  isMapTarget: (element) => element === canvas,
  setMapCursor(cursor) {
    canvas.style.cursor = cursor;
  },
  capturePointer(id) {
    try {
      canvas.setPointerCapture(id);
    } catch {
      // A made-up event's pointer cannot be held.
    }
  },
});

type BuilderShare = Omit<MapBuilders, 'registerOverlay' | 'makeDraped'> &
  Pick<MapHandle, 'compassAngle' | 'updateCompass' | 'pixelRatio'>;

function builderShare({
  env,
  scene,
  camera,
  controls,
  canvas,
  renderer,
}: MapContext): BuilderShare {
  const { make } = env;
  return {
    drawing: (options) => ({ scene, camera, controls, canvas, ...options }),
    makeLabels: (container, heightAt, groundRevision) =>
      make.labels(container, camera, heightAt, groundRevision),
    makePointLayer: () => make.pointLayer(scene),
    compassAngle: () => compassRotation({ camera: camera.position, target: controls.target }),
    updateCompass: (compass, now) => compass.update(camera, controls.target, now),
    pixelRatio: () => renderer.getPixelRatio(),
  };
}

/** Members that compute their values go on doing so. */
function add<Made extends object, Share extends Partial<MapContext>>(
  made: Made,
  share: Share,
): asserts made is Made & Share {
  Object.defineProperties(made, Object.getOwnPropertyDescriptors(share));
}

/** The first frame is drawn after the caller's own start-up code. Throws where the browser draws no 3D. */
export function createMap(env: MapEnv): MapHandle {
  // Filled share by share. Each is handed the whole, and asks for a neighbour's members when it runs.
  const made = { env };
  const ctx = made as MapContext;

  add(made, createSceneObjects(env));
  add(made, pointerShare(ctx));
  add(made, builderShare(ctx));
  add(made, createLinesInPlace(ctx));
  add(made, createPoseTaking(ctx));
  add(made, createCameraPose(ctx));
  add(made, createPicks(ctx));
  add(made, createLook(ctx));
  add(made, createSceneExtras(ctx));

  const { start, ...loop } = createLoop(ctx);
  add(made, loop);
  const hand = createHand(ctx);
  add(made, createPanOrbit(ctx, hand));
  add(made, createFlights(ctx));
  add(made, createFloor(ctx));
  add(made, createLookPoint(ctx));
  add(made, createJump());
  add(made, createCollapse(ctx));
  add(made, createReliefFade(ctx));
  add(made, createAtmosphere(ctx));
  add(made, createFarFrame(ctx));
  add(made, createGlobeFrame(ctx));
  add(made, createOverviewCamera(ctx));
  add(made, createOverviewDetail(ctx));
  add(made, createGlass(ctx));
  add(made, createShot(ctx));
  add(made, { gestures: installGestures(hand) });

  add(made, createCameraPasses(ctx));
  add(made, createFieldPlan(ctx));
  add(made, createHomeCamera(ctx));
  add(made, createRangeBuild(ctx));
  add(made, createPriority(ctx));
  add(made, createView(ctx));

  watchWindow(ctx);
  watchContext(ctx);
  start();
  return made satisfies MapContext;
}
