// Runs in the page: a small map over the sample world that holds still and is sharpened.
import '../../client/styles/look.css';
import { PerspectiveCamera, Scene, Vector3, WebGLRenderer } from 'three';
import { nq } from '../../client/core/raster/nq.ts';
import { browserRuntime } from '../../client/core/runtime.ts';
import { Frame } from '../../client/geo/frame.ts';
import { REGIONS } from '../../client/geo/regions.ts';
import { CellStore } from '../../client/ground/cells/cell-store.ts';
import { publishedGround } from '../../client/ground/cells/published-ground.ts';
import { createFpsMeter } from '../../client/map/governors/fps-meter.ts';
import type { MapContext } from '../../client/map/map-context.ts';
import { createPriority } from '../../client/map/plan/download-order.ts';
import { createShot } from '../../client/map/shot/shot-wiring.ts';
import { createView } from '../../client/map/view/scene-adapter.ts';
import { MercScene } from '../../client/merc/scene.ts';

const EXAG = 1;
const FOG_M = 16_000;

/**
 * Joins the terrain, the shot mode, the view and the download order through one context. Its plain
 * functions report a camera that is neither moving, dragged nor gliding, so the map counts as
 * being at rest as soon as its data is there.
 */
function start() {
  const renderer = new WebGLRenderer({ antialias: false, preserveDrawingBuffer: true });
  renderer.setSize(innerWidth, innerHeight);
  document.body.replaceChildren(renderer.domElement);
  const scene = new Scene();
  const frame = new Frame(REGIONS.alps.frame);
  const cells = new CellStore(
    frame,
    { root: '/terrain', index: { coarse: {} } },
    { reads: publishedGround, clock: browserRuntime },
  );
  const merc = new MercScene(scene, frame, cells.shared, {
    cellSource: cells,
    readRaster: (url, request) => nq.load(url, request),
    clock: browserRuntime,
    root: '/terrain/merc',
    renderer,
    // ctx is declared further down and is looked up only when this runs. A call from inside the
    // MercScene constructor would throw.
    onResort: () => ctx.resortQueue(),
  });
  const camera = new PerspectiveCamera(46, innerWidth / innerHeight, 20, 400_000);
  const [x, z] = frame.toWorld(11.05, 46.93);
  const target = new Vector3(x, 2500, z);
  camera.position.set(x, 9000, z + 9000);
  camera.lookAt(target);
  const said: string[] = [];
  // True at first, so that one frame is drawn before anything asks for it.
  let isDue = true;
  // The cast through unknown switches the compiler's check off. A member that the map's parts come
  // to need has to be added here by hand, or it is undefined at run time.
  const ctx = {
    env: {
      S: { merc, ts: cells, frame, exag: EXAG, lodBusy: 0, ov: null, ix: null },
      QUALITY: { coarse: false, ios: false },
      runtime: browserRuntime,
      uploads: { q: [] },
      splash: { active: false },
      season: { mode: 'topo' },
      mapOv: { cutting: () => false },
      prefetch: { gen: 0 },
      lowPerf: () => false,
      deviceMemoryGB: () => undefined,
      // A null indicator is kept as "none", so the list also shows when the shot mode falls
      // silent.
      onShotState: (indicator: { status: string } | null) => said.push(indicator?.status ?? 'none'),
    },
    renderer,
    camera,
    canvas: renderer.domElement,
    controls: { target, addEventListener: () => {} },
    thermalTier: 0,
    fly: null,
    lodTimer: null,
    mapGlass: null,
    snow: { active: false },
    camMoving: () => false,
    isDragging: () => false,
    isGliding: () => false,
    ovShowing: () => false,
    farDetailFor: () => false,
    effectivePixelRatio: () => 1,
    viewDistance: () => camera.position.distanceTo(target),
    poke: () => {
      isDue = true;
    },
  } as unknown as MapContext;
  // Both calls finish before either result is on ctx, so neither can use the other's members while
  // it is being created. createPriority comes afterwards and finds both.
  Object.assign(ctx, createShot(ctx), createView(ctx));
  Object.assign(ctx, createPriority(ctx));
  const meter = createFpsMeter({
    renderer,
    clock: browserRuntime,
    extra: () => 'the sample world',
  });

  // Asks for the next frame first, so that an error while drawing does not end the loop. The shot
  // loop ticks in each frame, drawn or not, and hears of a drawn one only after the render.
  function step(now: number): void {
    requestAnimationFrame(step);
    ctx.shotLoop.tick(now);
    // merc.tick stands first because it must run in every frame; behind isDue it would be skipped
    // whenever a draw is due already.
    if (!merc.tick(now) && !merc.dirty && !isDue) return;
    // Cleared before the drawing, so that a poke during it leads to another frame and is not lost.
    isDue = false;
    meter.begin();
    merc.update(camera, innerHeight, EXAG, FOG_M, false);
    renderer.render(scene, camera);
    ctx.shotLoop.onFrameDrawn(now);
    meter.end(now);
  }
  requestAnimationFrame(step);
  return { ctx, merc, camera, renderer, said };
}

let map: ReturnType<typeof start> | undefined;

/**
 * Empties the list of what was said, so each call reports only what came since the one before.
 */
function state() {
  if (!map) throw new Error('not started');
  const { merc, renderer, said, ctx } = map;
  const { x, z } = ctx.controls.target;
  return {
    said: said.splice(0).join(' '),
    nodes: merc.nodes.size,
    /** Between the heights drawn in the middle of the screen. */
    spacingM: Math.round(ctx.view.finestResAt(x, z) ?? 0),
    widthPx: renderer.domElement.width,
  };
}

/** The normal map, once nothing more comes for it. */
export async function rest() {
  // Later calls keep the same map, so a rest after a move shows what the sharpened view left
  // behind.
  map ??= start();
  const { settled, pass } = await map.ctx.view.settled({ quietMs: 2000 });
  return { settled, pass, ...state() };
}

/**
 * Needs rest() to have started the map. The wait has no limit of its own: if the shot never gets
 * ready, only the test's time limit ends it.
 */
export async function sharpen() {
  if (!map) throw new Error('not started');
  const { shotMode } = map.ctx;
  shotMode.setEnabled(true);
  while (shotMode.indicator()?.status !== 'ready') {
    await new Promise((done) => setTimeout(done, 50));
  }
  return state();
}

/**
 * Nothing here watches the camera, so the shot loop is told of the move by hand.
 */
export function move() {
  if (!map) throw new Error('not started');
  map.camera.position.y += 1;
  map.ctx.shotLoop.onCameraMove();
  // Read before the shot mode is switched off, so the width shows what the move alone did.
  const { widthPx } = state();
  map.ctx.shotMode.setEnabled(false);
  return widthPx;
}

export const readout = () => document.getElementById('fpsMeter')?.textContent ?? '';
