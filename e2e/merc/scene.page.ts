// Runs in the page: the terrain scene over the sample world, on a small canvas.
import {
  type BufferGeometry,
  FloatType,
  GLSL3,
  type Mesh,
  PerspectiveCamera,
  Scene,
  ShaderMaterial,
  Vector3,
  WebGLRenderer,
  WebGLRenderTarget,
} from 'three';
import { nq } from '../../client/core/raster/nq.ts';
import type { NqRequest } from '../../client/core/raster/nq-pool.ts';
import { browserRuntime } from '../../client/core/runtime.ts';
import type { Services } from '../../client/core/services.ts';
import type { ProductIndex } from '../../client/forecast/records.ts';
import { Frame } from '../../client/geo/frame.ts';
import { REGIONS } from '../../client/geo/regions.ts';
import { CellStore } from '../../client/ground/cells/cell-store.ts';
import { outliveContexts } from '../../client/ground/lost-context.ts';
import { builtIn, Imagery, PROVIDERS } from '../../client/ground/pictures/imagery.ts';
import { LAYER_SLOPE, LAYER_SNOW } from '../../client/ground/shader/layer-codes.ts';
import { groundVaryings } from '../../client/ground/shader/varyings.ts';
import { createUploads } from '../../client/ground/uploads.ts';
import { MercScene } from '../../client/merc/scene.ts';
import { makeLUT } from '../../client/shading/lookup-textures.ts';
import { CMAPS } from '../../client/shading/ramps.ts';

const MAGENTA = 0xff00ff;
const WAIT_MS = 45_000;
/** Long enough to stay in the middle of it. */
export const FADE_MS = 100_000;

/** The blank page names none. */
export function useServices(services: Services): void {
  Object.assign(PROVIDERS, builtIn(services));
}

const imagery = new Imagery(createUploads(browserRuntime));

let shown: ReturnType<typeof start> | undefined;
/** By which the scene's time runs ahead of the page's. */
let aheadMs = 0;

const now = () => browserRuntime.ticksMs() + aheadMs;

function start(width: number, height: number, fadeMs: number) {
  const renderer = new WebGLRenderer({ antialias: false, preserveDrawingBuffer: true });
  renderer.setSize(width, height);
  renderer.setClearColor(MAGENTA);
  outliveContexts(renderer);
  document.body.replaceChildren(renderer.domElement);
  const scene = new Scene();
  const frame = new Frame(REGIONS.alps.frame);
  const index = { coarse: {} };
  const reads = {
    raster: (url: string, request: NqRequest) => nq.load(url, request),
    text: async (url: string) => (await fetch(url)).text(),
    json: async (url: string) => (await fetch(url)).json(),
    greyPicture: () => Promise.reject(new Error('not needed')),
  };
  const cells = new CellStore(frame, { root: '/terrain', index }, { reads, clock: browserRuntime });
  const merc = new MercScene(scene, frame, cells.shared, {
    cellSource: cells,
    readRaster: (url, request) => nq.load(url, request),
    clock: { ...browserRuntime, ticksMs: now },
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
  /** Pixels that show the sky's magenta. */
  sky: number;
  /** Mean of the ground's colours, from 0 to 255. */
  ground: [red: number, green: number, blue: number];
}

function place(
  lon: number,
  lat: number,
  heightM: number,
  azimuthDeg: number,
  downDeg: number,
): void {
  if (!shown) throw new Error('look first');
  const { camera, frame } = shown;
  const [x, z] = frame.toWorld(lon, lat);
  camera.position.set(x, heightM, z);
  const [az, down] = [(azimuthDeg * Math.PI) / 180, (downDeg * Math.PI) / 180];
  camera.lookAt(x + Math.sin(az), heightM - Math.tan(down), z - Math.cos(az));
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
  fadeMs = 0,
): Promise<Shot> {
  shown ??= start(width, height, fadeMs);
  const { merc, camera } = shown;
  place(lon, lat, heightM, azimuthDeg, downDeg);
  const endMs = performance.now() + WAIT_MS;
  for (let still = 0; still < 3 && performance.now() < endMs; ) {
    if (fadeMs) aheadMs += fadeMs;
    merc.tick(now());
    merc.update(camera, height, 1, 150_000, withPictures);
    still = merc.pendingCount() || merc.dirty || !merc.nodes.size ? 0 : still + 1;
    await new Promise((done) => setTimeout(done, 30));
  }
  return draw();
}

function draw(): Shot {
  if (!shown) throw new Error('look first');
  const { renderer, scene, merc, camera } = shown;
  const { width, height } = renderer.domElement;
  renderer.render(scene, camera);
  const gl = renderer.getContext();
  const pixels = new Uint8Array(4 * width * height);
  gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
  let sky = 0;
  const isSky = (at: number) => pixels[at] > 250 && pixels[at + 1] < 5 && pixels[at + 2] > 250;
  const sums = [0, 0, 0];
  for (let at = 0; at < pixels.length; at += 4) {
    if (!isSky(at)) {
      for (const i of sums.keys()) sums[i] += pixels[at + i];
      continue;
    }
    sky++;
  }
  const [red, green, blue] = sums.map((sum) => sum / (width * height - sky));
  return { nodes: merc.nodes.size, sky, ground: [red, green, blue] };
}

/**
 * Flies on from the last view, turning, without waiting for the ground. Answers the sky that its frames
 * showed in all.
 */
export async function fly(frames: number, metresAFrame: number): Promise<number> {
  if (!shown) throw new Error('look first');
  const { merc, camera, renderer } = shown;
  let sky = 0;
  for (let frame = 0; frame < frames; frame++) {
    const ahead = camera.getWorldDirection(new Vector3()).setY(0).setLength(metresAFrame);
    camera.position.add(ahead);
    camera.position.y = 7500 + 3500 * Math.sin(frame / 9);
    camera.rotateOnWorldAxis(new Vector3(0, 1, 0), 0.04);
    merc.tick(now());
    merc.update(camera, renderer.domElement.height, 1, 150_000, false);
    sky += draw().sky;
    await new Promise((done) => setTimeout(done, 30));
  }
  return sky;
}

/** Lays the mountains down and slides east over them. Answers the sky that its frames showed in all. */
export function slideOverFlatMap(frames: number, metresAFrame: number): number {
  if (!shown) throw new Error('look first');
  const { merc, camera, renderer, cells } = shown;
  cells.shared.exag.value = 0;
  let sky = 0;
  for (let frame = 0; frame < frames; frame++) {
    camera.position.x += metresAFrame;
    merc.update(camera, renderer.domElement.height, 0, 150_000, false);
    sky += draw().sky;
  }
  return sky;
}

/** Takes the graphics context away and gives it back, as browsers do to pages in the background. */
export async function loseContext(): Promise<void> {
  if (!shown) throw new Error('look first');
  const { renderer, merc, cells, camera } = shown;
  const heard = (event: string) =>
    new Promise((done) => renderer.domElement.addEventListener(event, done, { once: true }));
  const lost = heard('webglcontextlost');
  renderer.forceContextLoss();
  // Until the page hears of it, it goes on, and may need a program that is new.
  const { layerMode } = cells.shared;
  const layer = layerMode.value;
  layerMode.value = LAYER_SLOPE;
  merc.update(camera, renderer.domElement.height, 1, 150_000, false);
  draw();
  layerMode.value = layer;
  await lost;
  // Only once the event is over may the context return.
  await new Promise((done) => setTimeout(done, 50));
  const restored = heard('webglcontextrestored');
  renderer.forceContextRestore();
  await restored;
  merc.resetGL();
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
      cells.tile(cell).setFields({ u16, w, h, stats, product });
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

/** Four numbers a pixel, of what the nodes' own vertices hand on: `told` is shader text. */
function readGround(told: string, withAllTriangles: boolean): Float32Array {
  if (!shown) throw new Error('look first');
  const { renderer, scene, merc, camera, cells } = shown;
  const { width, height } = renderer.domElement;
  // Each frame gives a few nodes new triangles.
  for (let frame = 0; frame < 8; frame++) {
    merc.update(camera, height, cells.shared.exag.value, 150_000, false);
    renderer.render(scene, camera);
  }
  if (withAllTriangles) for (const { mesh } of merc.nodes.values()) mesh.mayBeOffM = 0;
  const meshes = merc.group.children as Mesh<BufferGeometry, ShaderMaterial>[];
  const materials = meshes.map(({ material }) => material);
  const fragmentShader = `precision highp float;
${groundVaryings('in')}
out vec4 told;
void main() { told = ${told}; }`;
  for (const mesh of meshes) {
    const { vertexShader, uniforms, defines } = mesh.material;
    const options = { vertexShader, fragmentShader, uniforms, defines, glslVersion: GLSL3 };
    mesh.material = new ShaderMaterial(options);
  }
  const target = new WebGLRenderTarget(width, height, { type: FloatType });
  renderer.setRenderTarget(target);
  renderer.render(scene, camera);
  const drawn = new Float32Array(4 * width * height);
  renderer.readRenderTargetPixels(target, 0, 0, width, height, drawn);
  renderer.setRenderTarget(null);
  target.dispose();
  for (const [i, mesh] of meshes.entries()) {
    mesh.material.dispose();
    mesh.material = materials[i]!;
  }
  return drawn;
}

/**
 * How far the ground drawn in a pixel lies from the ground picked there, in pixels, for every eighth
 * pixel each way.
 */
export function pickErrors(withAllTriangles = false): number[] {
  if (!shown) throw new Error('look first');
  const { renderer, merc, camera } = shown;
  const { width, height } = renderer.domElement;
  const drawn = readGround('vec4(vWorld, 1.0)', withAllTriangles);
  const errors: number[] = [];
  const cam = camera.position;
  const pixelRad = (camera.fov * Math.PI) / 180 / height;
  for (let row = 4; row < height; row += 8) {
    for (let column = 4; column < width; column += 8) {
      const [x, h, z] = drawn.subarray(4 * (row * width + column));
      const across = (2 * (column + 0.5)) / width - 1;
      const direction = new Vector3(across, (2 * (row + 0.5)) / height - 1, 0.5)
        .unproject(camera)
        .sub(cam);
      const hit = merc.intersect({ origin: cam, direction });
      const pixelM = pixelRad * Math.hypot(x - cam.x, h - cam.y, z - cam.z);
      errors.push(hit ? Math.hypot(hit.x - x, hit.h - h, hit.z - z) / pixelM : Infinity);
    }
  }
  return errors;
}

/**
 * Pixels by which the border of a forecast for this cell alone lies off at worst, with mountains `exag` times as high,
 * from where all triangles would have it.
 */
export function borderError(cell: string, exag: number): number {
  if (!shown) throw new Error('look first');
  const { renderer, camera, cells } = shown;
  cells.terrain.index = { coarse: { [cell]: { bytes: 0 } } };
  cells.tick(now());
  cells.shared.exag.value = exag;
  const [few, all] = [false, true].map((each) => readGround('vec4(vWorld, vInside)', each));
  const pixelRad = (camera.fov * Math.PI) / 180 / renderer.domElement.height;
  let worstPx = 0;
  for (let at = 0; at < all.length; at += 4) {
    const [x, h, z, insideM] = all.subarray(at, at + 4);
    const [fewX, , fewZ, fewInsideM] = few.subarray(at, at + 4);
    const offM = Math.abs(fewInsideM - insideM) - Math.hypot(fewX - x, fewZ - z);
    worstPx = Math.max(worstPx, offM / (pixelRad * camera.position.distanceTo({ x, y: h, z })));
  }
  return worstPx;
}

/** Rises from the last view until nodes are half way to the coarser surface that takes over. */
export async function startMerge(heightM: number): Promise<number> {
  if (!shown) throw new Error('look first');
  const { merc, camera, renderer } = shown;
  camera.position.y = heightM;
  const leaving = () => [...merc.nodes.values()].filter((node) => node.leaving).length;
  for (let pass = 0; pass < 200 && !leaving(); pass++) {
    merc.update(camera, renderer.domElement.height, 1, 150_000, false);
    await new Promise((done) => setTimeout(done, 30));
  }
  aheadMs += FADE_MS / 2;
  merc.tick(now());
  return leaving();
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
