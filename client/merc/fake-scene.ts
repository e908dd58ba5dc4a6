// The terrain scene over Alps that are level everywhere, for tests and benchmarks.
import { PerspectiveCamera, Scene, type Texture } from 'three';
import { fakeRuntime } from '../core/fake-runtime.ts';
import type { NqDecodeResult } from '../core/raster/nq1.ts';
import { Frame } from '../geo/frame.ts';
import { SAMPLES } from '../geo/mercator.ts';
import { REGIONS } from '../geo/regions.ts';
import { CellStore } from '../ground/cells/cell-store.ts';
import { sharedUniforms } from '../ground/shader/terrain-uniforms.ts';
import type { Upload } from '../ground/upload-queue.ts';
import { MercCoverage } from './release/merc-coverage.ts';
import type { MercSceneOptions } from './scene/state.ts';
import { MercScene } from './scene.ts';

const VIEW_H = 700;
const FOG_M = 150_000;
/** Two frames. */
const UPLOAD_MS = 90;

export function levelTile(heightM: number): NqDecodeResult {
  const count = SAMPLES * SAMPLES;
  return {
    w: SAMPLES,
    h: SAMPLES,
    bits: 16,
    scale: 0.1,
    offset: 0,
    frames: [new Uint16Array(count).fill(heightM * 10 + 1), new Uint16Array(count)],
    stats: null,
    decodeMs: 0,
    bytes: 2 * count,
  };
}

export function levelAlps(options?: Partial<MercSceneOptions>) {
  const runtime = fakeRuntime();
  const frame = new Frame(REGIONS.alps.frame);
  const ground = levelTile(1500);
  const parent = new Scene();
  const merc = new MercScene(parent, frame, sharedUniforms(), {
    readRaster: async () => ground,
    clock: runtime,
    cov: new MercCoverage({
      regions: { alps: [5, 43.5, 16.5, 48.3] },
      coverage: { z: 12, fine_maxz: 14, tiles: [] },
    }),
    ...options,
  });
  const camera = new PerspectiveCamera(46, 1024 / VIEW_H, 20, 400_000);
  const [x, z] = frame.toWorld(11, 47);
  return {
    runtime,
    frame,
    parent,
    merc,
    camera,
    /** Looks north at a point so far ahead, at the height of the sea. */
    lookDown(fromM: number, aheadM: number): void {
      camera.position.set(x, fromM, z);
      camera.lookAt(x, 0, z - aheadM);
    },
    draw(withPictures: boolean): void {
      merc.tick(runtime.ticksMs());
      merc.update(camera, VIEW_H, 1, FOG_M, withPictures);
    },
  };
}

/** Flat ground over cells of snow. */
export function snowyAlps(options?: Partial<MercSceneOptions>) {
  const runtime = fakeRuntime();
  const frame = new Frame(REGIONS.alps.frame);
  const never = () => new Promise<never>(() => {});
  const reads = { raster: never, text: never, json: never, greyPicture: never };
  const cells = new CellStore(
    frame,
    { root: '', index: { coarse: {} } },
    { reads, clock: runtime },
  );
  const held = new Set<Texture>();
  const upload: Upload = (texture, alive) => {
    held.add(texture);
    texture.addEventListener('dispose', () => held.delete(texture));
    return new Promise((done) => runtime.after(UPLOAD_MS, () => done(alive())));
  };
  const merc = new MercScene(new Scene(), frame, cells.shared, {
    readRaster: async () => levelTile(1500),
    clock: runtime,
    cov: new MercCoverage({
      regions: { alps: [5, 43.5, 16.5, 48.3] },
      coverage: { z: 12, fine_maxz: 14, tiles: [] },
    }),
    cellSource: cells,
    upload,
    ...options,
  });
  const camera = new PerspectiveCamera(46, 1024 / VIEW_H, 20, 400_000);
  const place = (lon: number, lat: number, heightM = 12_000, azimuth = 0) => {
    const [x, z] = frame.toWorld(lon, lat);
    camera.position.set(x, heightM, z);
    const turn = (azimuth * Math.PI) / 180;
    camera.lookAt(x + 9000 * Math.sin(turn), 0, z - 9000 * Math.cos(turn));
  };
  const drawFrame = async () => {
    merc.tick(runtime.ticksMs());
    merc.update(camera, VIEW_H, 1, 150_000, false);
    await runtime.advance(50);
  };
  return { merc, cells, place, drawFrame, held, runtime };
}
