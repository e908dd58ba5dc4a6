// Runs in the page: the terrain scene alone, as the map draws it, looking at one place from all around.
import { PerspectiveCamera, Scene, WebGLRenderer } from 'three';
import { nq } from '../client/core/raster/nq.ts';
import { browserRuntime } from '../client/core/runtime.ts';
import { readServices } from '../client/core/services.ts';
import { Frame } from '../client/geo/frame.ts';
import { REGIONS } from '../client/geo/regions.ts';
import { CellStore } from '../client/ground/cells/cell-store.ts';
import { publishedGround } from '../client/ground/cells/published-ground.ts';
import { builtIn, Imagery, PROVIDERS } from '../client/ground/pictures/imagery.ts';
import { createUploads } from '../client/ground/uploads.ts';
import { MercScene } from '../client/merc/scene.ts';

const [LON, LAT] = [11.15, 47];
const DISTANCE_M = 14_000;
const TILT_DEG = 65;
const FOG_M = 150_000;
const QUIET_PASSES = 3;
const PASS_MS = 30;

const radians = (deg: number) => (deg * Math.PI) / 180;

Object.assign(PROVIDERS, builtIn(readServices()));
const renderer = new WebGLRenderer({ antialias: false });
renderer.setSize(innerWidth, innerHeight);
document.body.append(renderer.domElement);
const scene = new Scene();
const frame = new Frame(REGIONS.alps.frame);
const uploads = createUploads(browserRuntime);
const terrain = { root: '/terrain', index: { coarse: {} } };
const cells = new CellStore(frame, terrain, { reads: publishedGround, clock: browserRuntime });
const merc = new MercScene(scene, frame, cells.shared, {
  cellSource: cells,
  readRaster: (url, request) => nq.load(url, request),
  clock: browserRuntime,
  root: '/terrain/merc',
  renderer,
  imagery: new Imagery(uploads),
  upload: (texture, alive, { onFail, prio } = {}) => uploads.add(texture, onFail, alive, prio),
  prepare: (task, alive, prio = 0) => uploads.prepare(task, alive, prio),
});
const [x, z] = frame.toWorld(LON, LAT);
const camera = new PerspectiveCamera(46, innerWidth / innerHeight, 20, 400_000);

function update(bearingDeg: number, nowMs: number): void {
  const [tilt, bearing] = [radians(TILT_DEG), radians(bearingDeg)];
  const groundM = merc.heightAt(x, z) || 0;
  const backM = DISTANCE_M * Math.sin(tilt);
  camera.position.set(
    x - backM * Math.sin(bearing),
    groundM + DISTANCE_M * Math.cos(tilt),
    z + backM * Math.cos(bearing),
  );
  camera.lookAt(x, groundM, z);
  uploads.pump(renderer);
  merc.tick(nowMs);
  merc.update(camera, innerHeight, 1, FOG_M, true);
}

/** Goes on until nothing more comes. It draws nothing, which would take most of the time. */
async function settle(bearingDeg: number): Promise<void> {
  for (let quiet = 0; quiet < QUIET_PASSES; ) {
    update(bearingDeg, performance.now());
    quiet = merc.pendingCount() || merc.dirty || !merc.nodes.size ? 0 : quiet + 1;
    await new Promise((next) => setTimeout(next, PASS_MS));
  }
}

function turnTo(bearingDeg: number, nowMs: number): void {
  update(bearingDeg, nowMs);
  renderer.render(scene, camera);
}

Object.assign(window, { settle, turnTo });
