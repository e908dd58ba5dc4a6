// Runs in the page: the terrain scene over the sample world, on a small canvas.
import { PerspectiveCamera, Scene, WebGLRenderer } from 'three';
import { nq } from '../../client/core/raster/nq.ts';
import { browserRuntime } from '../../client/core/runtime.ts';
import { Frame } from '../../client/geo/frame.ts';
import { REGIONS } from '../../client/geo/regions.ts';
import { sharedUniforms } from '../../client/ground/terrain-uniforms.ts';
import { MercScene } from '../../client/merc/scene.ts';

const MAGENTA = 0xff00ff;
const WAIT_MS = 45_000;
const SKIRT_INDICES = 4 * 128 * 6;

let shown: { renderer: WebGLRenderer; scene: Scene; merc: MercScene; frame: Frame } | undefined;

function start(width: number, height: number, fadeMs: number) {
  const renderer = new WebGLRenderer({ antialias: false, preserveDrawingBuffer: true });
  renderer.setSize(width, height);
  renderer.setClearColor(MAGENTA);
  document.body.replaceChildren(renderer.domElement);
  const scene = new Scene();
  const frame = new Frame(REGIONS.alps.frame);
  const merc = new MercScene(scene, frame, sharedUniforms(), {
    readRaster: (url, request) => nq.load(url, request),
    clock: browserRuntime,
    root: '/terrain/merc',
    fadeMs,
    renderer,
  });
  return { renderer, scene, merc, frame };
}

export interface Shot {
  nodes: number;
  /** Pixels that show the sky's magenta. */
  sky: number;
}

/** Draws a view until nothing more comes for it. */
export async function look(
  lon: number,
  lat: number,
  heightM: number,
  azimuthDeg: number,
  downDeg: number,
  [width, height]: [number, number] = [320, 220],
): Promise<Shot> {
  shown ??= start(width, height, 0);
  const { renderer, scene, merc, frame } = shown;
  const camera = new PerspectiveCamera(46, width / height, 20, 400_000);
  const [x, z] = frame.toWorld(lon, lat);
  camera.position.set(x, heightM, z);
  const [az, down] = [(azimuthDeg * Math.PI) / 180, (downDeg * Math.PI) / 180];
  camera.lookAt(x + Math.sin(az), heightM - Math.tan(down), z - Math.cos(az));
  const endMs = performance.now() + WAIT_MS;
  for (let still = 0; still < 3 && performance.now() < endMs; ) {
    merc.tick(performance.now());
    merc.update(camera, height, 1, 150_000, false, 8);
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
  for (let at = 0; at < pixels.length; at += 4) {
    if (pixels[at] > 250 && pixels[at + 1] < 5 && pixels[at + 2] > 250) sky++;
  }
  return { nodes: merc.nodes.size, sky };
}
