// Runs in the page: a white line on black ground with a ridge from west to east, seen from the south.
import {
  Mesh,
  MeshBasicMaterial,
  PerspectiveCamera,
  PlaneGeometry,
  Scene,
  WebGLRenderer,
} from 'three';
import { Frame } from '../../client/geo/frame.ts';
import { Draped } from '../../client/ground/draped/draped.ts';
import type { DrapedPoly } from '../../client/ground/draped-line.ts';

const WIDTH = 64;
const HEIGHT = 128;
const frame = new Frame({ lon0: 0, lat0: 0, latRef: 0 });

export interface View {
  pixelRatio?: number;
  /** Metres of the ridge as drawn, and as it was when the line was laid down. */
  ridgeM: number;
  firstRidgeM?: number;
  /** Whether the line is told of the new ground. */
  redrape?: boolean;
  /** From point to point, in metres east and south of the ridge's middle. */
  line?: [x: number, z: number][];
  style?: Partial<DrapedPoly>;
  eye: [y: number, z: number];
}

/** CSS pixels of each row of the screen, from the bottom, that the line covers. */
export function rows(view: View): number[] {
  const {
    pixelRatio = 1,
    ridgeM,
    firstRidgeM = ridgeM,
    redrape = true,
    line = [],
    style,
    eye,
  } = view;
  const heightAt = (ridge: number) => (_: number, z: number) => ridge * Math.exp(-((z / 100) ** 2));
  const renderer = new WebGLRenderer({ preserveDrawingBuffer: true });
  renderer.setPixelRatio(pixelRatio);
  renderer.setSize(WIDTH, HEIGHT);

  const scene = new Scene();
  const ground = new PlaneGeometry(2000, 2000, 1, 200).rotateX(-Math.PI / 2);
  const points = ground.getAttribute('position');
  for (let i = 0; i < points.count; i++) points.setY(i, heightAt(ridgeM)(0, points.getZ(i)));
  scene.add(new Mesh(ground, new MeshBasicMaterial({ color: 0 })));

  const layer = new Draped(scene, { color: 0xffffff, outlineAlpha: 0 });
  const places = line.map(([x, z]) => frame.toGeo(x, z));
  layer.setData([{ ...style, lon: places.map(([lon]) => lon), lat: places.map(([, lat]) => lat) }]);
  layer.place(frame, heightAt(firstRidgeM));
  if (redrape) layer.redrape(heightAt(ridgeM));
  layer.frame(WIDTH, HEIGHT, pixelRatio, 1);

  const camera = new PerspectiveCamera(46, WIDTH / HEIGHT, 10, 10_000);
  camera.position.set(0, ...eye);
  camera.up.set(0, 0, -1);
  camera.lookAt(0, 0, 0);
  renderer.render(scene, camera);

  const gl = renderer.getContext();
  const [columns, lines] = [WIDTH * pixelRatio, HEIGHT * pixelRatio];
  const pixels = new Uint8Array(4 * columns * lines);
  gl.readPixels(0, 0, columns, lines, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
  layer.dispose();
  renderer.dispose();
  renderer.forceContextLoss();
  return Array.from({ length: lines }, (_, row) => {
    let covered = 0;
    for (let i = 0; i < columns; i++) covered += (pixels[4 * (row * columns + i)] as number) / 255;
    return covered / pixelRatio;
  });
}
