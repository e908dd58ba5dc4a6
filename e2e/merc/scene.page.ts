// Runs in the page: the terrain scene over the sample world, on a small canvas.
import { PerspectiveCamera, Scene, Vector3, WebGLRenderer } from 'three';
import type { ProductIndex } from '../../client/core/forecast-data.ts';
import { nq } from '../../client/core/raster/nq.ts';
import type { NqRequest } from '../../client/core/raster/nq-pool.ts';
import { browserRuntime } from '../../client/core/runtime.ts';
import type { Services } from '../../client/core/services.ts';
import { Frame } from '../../client/geo/frame.ts';
import { REGIONS } from '../../client/geo/regions.ts';
import { CellStore } from '../../client/ground/cell-store.ts';
import { builtIn, Imagery, PROVIDERS } from '../../client/ground/imagery.ts';
import { LAYER_SNOW } from '../../client/ground/layer-codes.ts';
import { createUploads } from '../../client/ground/uploads.ts';
import { MercScene } from '../../client/merc/scene.ts';
import { makeLUT } from '../../client/shading/lookup-textures.ts';
import { CMAPS } from '../../client/shading/ramps.ts';

const MAGENTA = 0xff00ff;
const WAIT_MS = 45_000;
const SKIRT_INDICES = 4 * 128 * 6;

/** The blank page names none. */
export function useServices(services: Services): void {
  Object.assign(PROVIDERS, builtIn(services));
}

const imagery = new Imagery(createUploads(browserRuntime));

let shown: ReturnType<typeof start> | undefined;

function start(width: number, height: number, fadeMs: number) {
  const renderer = new WebGLRenderer({ antialias: false, preserveDrawingBuffer: true });
  renderer.setSize(width, height);
  renderer.setClearColor(MAGENTA);
  document.body.replaceChildren(renderer.domElement);
  const scene = new Scene();
  const frame = new Frame(REGIONS.alps.frame);
  const index = { coarse: {} };
  const reads = {
    raster: (url: string, request: NqRequest) => nq.load(url, request),
    json: async (url: string) => (await fetch(url)).json(),
    greyPicture: () => Promise.reject(new Error('not needed')),
  };
  const cells = new CellStore(frame, { root: '/terrain', index }, { reads, clock: browserRuntime });
  const merc = new MercScene(scene, frame, cells.shared, {
    cellSource: cells,
    readRaster: (url, request) => nq.load(url, request),
    clock: browserRuntime,
    root: '/terrain/merc',
    fadeMs,
    renderer,
    imagery,
  });
  const camera = new PerspectiveCamera(46, width / height, 20, 400_000);
  return { renderer, scene, merc, frame, cells, camera };
}

export interface Shot {
  nodes: number;
  /** Pixels that show the sky's magenta, and those of them that touch another: a crack is a row. */
  sky: number;
  skyRows: number;
  /** Mean of the ground's colours, from 0 to 255. */
  ground: [red: number, green: number, blue: number];
}

/** Draws a view until nothing more comes for it. */
export async function look(
  lon: number,
  lat: number,
  heightM: number,
  azimuthDeg: number,
  downDeg: number,
  [width, height]: [number, number] = [320, 220],
  withPictures = false,
): Promise<Shot> {
  shown ??= start(width, height, 0);
  const { renderer, scene, merc, frame } = shown;
  const { camera } = shown;
  const [x, z] = frame.toWorld(lon, lat);
  camera.position.set(x, heightM, z);
  const [az, down] = [(azimuthDeg * Math.PI) / 180, (downDeg * Math.PI) / 180];
  camera.lookAt(x + Math.sin(az), heightM - Math.tan(down), z - Math.cos(az));
  const endMs = performance.now() + WAIT_MS;
  for (let still = 0; still < 3 && performance.now() < endMs; ) {
    merc.tick(performance.now());
    merc.update(camera, height, 1, 150_000, withPictures, 8);
    still = merc.pendingCount() || merc.dirty || !merc.nodes.size ? 0 : still + 1;
    await new Promise((done) => setTimeout(done, 30));
  }
  // Skirts would hide a crack.
  for (const { mesh } of merc.nodes.values()) {
    mesh.geometry.setDrawRange(0, (mesh.geometry.index?.count ?? 0) - SKIRT_INDICES);
  }
  renderer.render(scene, camera);
  const gl = renderer.getContext();
  const pixels = new Uint8Array(4 * width * height);
  gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
  let sky = 0;
  let skyRows = 0;
  const isSky = (at: number) => pixels[at] > 250 && pixels[at + 1] < 5 && pixels[at + 2] > 250;
  const around = [-width - 1, -width, -width + 1, -1, 1, width - 1, width, width + 1];
  const sums = [0, 0, 0];
  for (let at = 0; at < pixels.length; at += 4) {
    if (!isSky(at)) {
      for (const i of sums.keys()) sums[i] += pixels[at + i];
      continue;
    }
    sky++;
    if (around.some((step) => isSky(at + 4 * step))) skyRows++;
  }
  const [red, green, blue] = sums.map((sum) => sum / (width * height - sky));
  return { nodes: merc.nodes.size, sky, skyRows, ground: [red, green, blue] };
}

/** Lays a day's snow over all cells that have some. */
export async function snow(path: string): Promise<number> {
  if (!shown) throw new Error('look first');
  const { cells } = shown;
  const index: ProductIndex = await (await fetch(`/data/${path}/index.json`)).json();
  await Promise.all(
    index.cells.map(async (cell) => {
      const { frames, w, h, stats } = await nq.load(`/data/${path}/cells/${cell}.nq.gz`);
      const u16 = frames[0] as Uint16Array;
      const { product } = index;
      cells.tile(cell).setFields({ u16, w, h, stats, product, dead: false, dispose() {} });
    }),
  );
  const { layerMode, cmap, vrange } = cells.shared;
  layerMode.value = LAYER_SNOW;
  cmap.value = Object.assign(makeLUT(CMAPS.snow), { colorSpace: '' });
  vrange.value.set(0, 3);
  return index.cells.length;
}

export interface Pick {
  /** Metres by which the ground under a pixel lies off the height asked for at its place. */
  offM: number;
  slopeDeg: number;
}

/** Picks the ground through a grid of pixels of the last view. */
export function picks(): Pick[] {
  if (!shown) throw new Error('look first');
  const { merc, camera } = shown;
  const all: Pick[] = [];
  for (let i = -4; i <= 4; i++) {
    for (let j = -4; j <= 4; j++) {
      const direction = new Vector3(i / 5, j / 5, 0.5).unproject(camera).sub(camera.position);
      const hit = merc.intersect({ origin: camera.position, direction });
      if (!hit) continue;
      const slopeDeg = merc.slopeAspectAt(hit.x, hit.z)?.slope_deg ?? -1;
      all.push({ offM: Math.abs(hit.h - merc.heightAt(hit.x, hit.z)), slopeDeg });
    }
  }
  return all;
}

/** Nodes in view that show no picture, a coarser tile's, and their own. */
export function pictures() {
  if (!shown) throw new Error('look first');
  const counts = { none: 0, coarser: 0, own: 0 };
  for (const { mesh, z, picZ } of shown.merc.nodes.values()) {
    if (mesh.visible) counts[picZ < 0 ? 'none' : picZ < z ? 'coarser' : 'own']++;
  }
  return counts;
}
