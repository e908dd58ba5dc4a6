// Runs in the page: one marker 4 km away, on a slope whose foot is nearer.
import {
  Color,
  DoubleSide,
  Mesh,
  MeshBasicMaterial,
  PerspectiveCamera,
  PlaneGeometry,
  Scene,
  WebGLRenderer,
} from 'three';
import type { StationMark } from '../../client/map/ports/stations.ts';
import { PointLayer } from '../../client/stations/point-layer.ts';

const SIDE = 400;
const RED = [1, 0, 0, 1];

/**
 * `ridgeM` is how far away a wall stands, 0 for none. Answers the colours so many pixels
 * below the marker's middle, where the slope stands before it.
 */
export function marker(ridgeM: number, ring: 0 | 1, at: readonly number[]): string[] {
  const renderer = new WebGLRenderer({ preserveDrawingBuffer: true });
  renderer.setSize(SIDE, SIDE);
  const scene = new Scene();
  scene.background = new Color('#00f');
  const wall = (z: number, tilt: number) => {
    const material = new MeshBasicMaterial({ color: '#0f0', side: DoubleSide });
    const mesh = new Mesh(new PlaneGeometry(9000, 9000), material);
    mesh.position.z = -z;
    mesh.rotation.x = tilt;
    scene.add(mesh);
  };
  wall(4000, -0.5);
  if (ridgeM) wall(ridgeM, 0);
  const layer = new PointLayer(scene);
  layer.set([0, 0, -4000], [40], RED, [1], [{} as StationMark], [ring]);
  const camera = new PerspectiveCamera(45, 1, 10, 1e5);
  renderer.render(scene, camera);
  const gl = renderer.getContext();
  const colours = at.map((y) => {
    const pixel = new Uint8Array(4);
    gl.readPixels(SIDE / 2, SIDE / 2 - y, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel);
    const [r, g, b] = pixel;
    if (r > 180 && g > 180 && b > 180) return 'white';
    return r > 180 ? 'red' : g > 180 ? 'ground' : 'dark';
  });
  renderer.dispose();
  return colours;
}
