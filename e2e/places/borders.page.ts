// Runs in the page: the borders' canvas under a camera that looks straight down from 300 km.
import { PerspectiveCamera } from 'three';
import type { Frame } from '../../client/geo/frame.ts';
import { createMap2D } from '../../client/places/borders/map2d.ts';

const SIDE = 300;
/** A line from west to east through the middle. */
const FILE = {
  lines: [
    [
      [-1, 0],
      [1, 0],
    ],
  ],
};
// A degree is 100 km.
const frame = { toWorld: (lon: number, lat: number) => [lon * 1e5, -lat * 1e5] } as Frame;

/** In which rows of pixels something is drawn, step by step. */
export async function borders() {
  const canvas = document.createElement('canvas');
  const camera = new PerspectiveCamera(60, 1, 10, 1e6);
  const look = (southM: number) => {
    camera.position.set(0, 300_000, southM);
    camera.rotation.set(-Math.PI / 2, 0, 0);
    camera.updateMatrixWorld();
  };
  let isUp = false;
  let pokes = 0;
  const asked: string[] = [];
  const map = createMap2D({
    canvas,
    camera,
    frame: () => frame,
    poke: () => void pokes++,
    async read(url) {
      asked.push(url);
      if (!isUp || url.includes('admin1')) throw new Error('503');
      return FILE;
    },
  });
  const rows = () => {
    const { width, height } = canvas;
    if (!width) return 'released';
    const { data } = (canvas.getContext('2d') as CanvasRenderingContext2D).getImageData(
      0,
      0,
      width,
      height,
    );
    const drawn = Array.from({ length: height }, (_, y) => y).filter((y) =>
      data.subarray(y * width * 4, (y + 1) * width * 4).some((part) => part > 60),
    );
    return drawn.length ? Math.round((drawn[0] + drawn[drawn.length - 1]) / 2) : 'empty';
  };
  const draw = async (isFlat = true) => {
    map.draw(SIDE, SIDE, isFlat, 300_000);
    await new Promise((done) => setTimeout(done));
    return rows();
  };

  look(0);
  const down = await draw();
  await draw(false);
  isUp = true;
  await draw();
  const up = await draw();
  const pen = canvas.getContext('2d') as CanvasRenderingContext2D;
  pen.setTransform(1, 0, 0, 1, 0, 0);
  pen.clearRect(0, 0, SIDE, SIDE);
  const atRest = await draw();
  look(50_000);
  return {
    down,
    up,
    pokes,
    asked: asked.length,
    atRest,
    moved: await draw(),
    off: await draw(false),
  };
}
