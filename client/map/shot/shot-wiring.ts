// The screenshot mode on this map: its hooks into the scene, the renderer and the loop.
import { Matrix4, Vector3 } from 'three';
import { PROVIDERS } from '../../ground/pictures/imagery.ts';
import type { ShotSelection } from '../../merc/budgets.ts';
import type { MapContext } from '../map-context.ts';
import type { ShotProfile } from './shot-budgets.ts';
import { createShotController } from './shot-controller.ts';
import {
  type ShotCamera,
  selectShotNodes,
  shotJobPriority,
  sortShotPictures,
} from './shot-nodes.ts';

/** Browsers tell it coarsely, or not at all. */
const browserMemoryGB = () => (navigator as { deviceMemory?: number }).deviceMemory;

/** The deepest pictures of a node; null while none are drawn. */
const pictureLimit = ({ merc, maxZ }: ShotSelection) =>
  merc.imgOn
    ? (z: number, x: number, y: number) =>
        PROVIDERS[merc._baseProviderFor(z, x, y)]?.maxZoom ?? maxZ
    : null;

/**
 * Builds the controller from closures that read the map's state when called, so a scene that is
 * loaded, replaced or missing needs no new wiring. The controller decides when the mode runs;
 * these hooks tell it what the map is doing and carry out its changes.
 */
export function createShot(ctx: MapContext): Pick<MapContext, 'shotMode' | 'shotLoop'> {
  const { env, renderer, camera, controls } = ctx;
  const { S, QUALITY, uploads } = env;

  // Written anew for every download that is put in order: no objects.
  const matrix = new Matrix4();
  // This and the arrays below are filled again on each call and must not be swapped for new ones,
  // since vectors holds on to them.
  const direction = new Vector3();
  const origin: [number, number, number] = [0, 0, 0];
  const dir: [number, number, number] = [0, 0, 0];
  const vectors: ShotCamera = { projView: matrix.elements, origin, dir };

  // Returns the same object each time, with its contents overwritten. Use the answer before the
  // next call and copy it to keep it.
  function shotCameraVecs(): ShotCamera {
    // For a camera this also renews matrixWorldInverse, which the next line multiplies by; without
    // it a moved camera would be ranked by its old view.
    camera.updateMatrixWorld();
    matrix.multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse);
    camera.position.toArray(origin);
    camera.getWorldDirection(direction).toArray(dir);
    return vectors;
  }

  const profile = (): ShotProfile => ({
    coarse: QUALITY.coarse,
    lowPerf: env.lowPerf(),
    ios: QUALITY.ios,
    memoryGB: env.deviceMemoryGB() ?? browserMemoryGB(),
  });

  const pendingCount = () => (S.merc?.pendingCount() ?? 0) + uploads.q.length;
  // A dirty scene counts as work even with nothing pending, because its next cut may still ask for
  // downloads.
  const isWorking = () => S.lodBusy > 0 || S.merc?.dirty === true || pendingCount() > 0;

  // Holds the live vectors, not copies: the pose is current at each read, and whoever wants to
  // compare with an earlier one has to copy the numbers.
  const pose = { camera: camera.position, target: controls.target };
  const controller = createShotController(env.runtime, {
    getPose: () => pose,
    isMoving: () => ctx.camMoving() || ctx.isDragging() || ctx.isGliding(),
    canActivate: () => !env.splash.active && S.frame !== null && ctx.thermalTier === 0,
    isMercVisible: () => S.merc?.group.visible === true && !ctx.ovShowing(),
    getNormalPixelRatio: () => ctx.effectivePixelRatio(),
    getDeviceProfile: profile,

    getLimits() {
      // Asked anew on each call, since the window's size and pixel ratio can change between two
      // shots.
      const gl = renderer.getContext();
      return {
        ...profile(),
        width: innerWidth,
        height: innerHeight,
        devicePixelRatio: devicePixelRatio || 1,
        normalPixelRatio: ctx.effectivePixelRatio(),
        // Null after a lost context.
        maxRenderbufferSize: gl.getParameter(gl.MAX_RENDERBUFFER_SIZE) ?? undefined,
        maxTextureSize: gl.getParameter(gl.MAX_TEXTURE_SIZE) ?? undefined,
        maxViewportDims: [...(gl.getParameter(gl.MAX_VIEWPORT_DIMS) ?? [])],
        antialias: gl.getContextAttributes()?.antialias === true,
        glassOn: ctx.mapGlass?.on === true,
        snowActive: ctx.snow.active,
      };
    },

    getMercStats: () => S.merc?.stats() ?? null,
    getPendingCount: pendingCount,
    isMercDirty: () => S.merc?.dirty === true,
    // Not simply the opposite of isWorking: without a merc scene the load is done even if uploads
    // are still queued, while hasPendingWork stays true.
    isLoadDone: () => S.merc === null || !isWorking(),
    hasPendingWork: isWorking,
    isRenderSettled: () => S.merc === null || S.merc.anims.size === 0,

    makeMercOpts: (budget) => ({
      ...budget,
      hBudget: 0,
      // Puts the cut from the middle outward in place of the scene's own. Spreading the camera
      // record copies references only, which is enough because the cut is finished before this
      // returns.
      selectNodes: (view, coverage, options) =>
        selectShotNodes(view, coverage, {
          ...shotCameraVecs(),
          maxZ: options.maxZ,
          rootZ: options.rootZ,
          maxNodes: options.maxNodes,
          nodeMaxZ: pictureLimit(options),
        }),
      sortPics: (candidates) => sortShotPictures(candidates, shotCameraVecs()),
    }),

    setMercShot(options) {
      // The mode comes first, then the queue is sorted again, because downloads already waiting
      // were ranked before the change.
      S.merc?.setShotMode(options);
      ctx.resortQueue();
    },

    applyShot(_active, pixelRatio) {
      // A new pixel ratio resizes the canvas, which empties it, so the loop is poked afterwards.
      renderer.setPixelRatio(pixelRatio);
      ctx.poke();
    },

    poke: () => ctx.poke(),
    onStateChange: (indicator) => env.onShotState?.(indicator),
  });

  // These are handed on and called without the controller in front, so they must not depend on
  // `this`.
  const { onCameraMove, onContentChange, onFrameDrawn, tick, cancel } = controller;
  return {
    shotMode: controller,
    shotLoop: {
      onCameraMove,
      onContentChange,
      onFrameDrawn,
      tick,
      cancel,
      // Null leaves the ranking to the caller. The camera is read only while a shot loads, and
      // then for each tag.
      jobPriority: (tag, inView, distM) =>
        controller.isLoading() ? shotJobPriority(tag, inView, distM, shotCameraVecs()) : null,
    },
  };
}
