// Runs in the page: a chairlift from west to east over level ground, seen from the south.
import { PerspectiveCamera, Scene, Vector3, WebGLRenderer } from 'three';
import { LiftCables } from '../../client/extras/lifts/lift-cables.ts';
import { Draped } from '../../client/ground/draped/draped.ts';

const WIDTH = 160;
const HEIGHT = 120;
const LENGTH_M = 630;

/**
 * For columns of the screen between two pylons, how many pixels the rope's brightest point lies above where it is
 * said to be drawn, and how many that is above the ground.
 */
export function ropeRows(awayM: number): { offPx: number; aboveGroundPx: number }[] {
  const renderer = new WebGLRenderer({ preserveDrawingBuffer: true });
  renderer.setSize(WIDTH, HEIGHT);
  const scene = new Scene();
  const { shared } = new Draped(scene);
  shared.res.value.set(WIDTH, HEIGHT);
  const lift = new LiftCables(scene, shared);
  const course = { x: [-LENGTH_M / 2, LENGTH_M / 2], z: [0, 0], src: [0, 1] };
  const item = { ...course, id: 'lift1', kind: 'chair_lift', color: 0xffffff, wmul: 3 };
  lift
    .build(
      [item],
      [],
      () => 0,
      () => false,
    )
    .next();

  const camera = new PerspectiveCamera(46, WIDTH / HEIGHT, 10, 20_000);
  camera.position.set(0, 0.2 * awayM, awayM);
  camera.lookAt(0, 0, 0);
  renderer.render(scene, camera);
  const gl = renderer.getContext();
  const pixels = new Uint8Array(4 * WIDTH * HEIGHT);
  gl.readPixels(0, 0, WIDTH, HEIGHT, gl.RGBA, gl.UNSIGNED_BYTE, pixels);

  const screen = (x: number, y: number, z: number) => {
    const at = new Vector3(x, y, z).project(camera);
    return { column: ((at.x + 1) / 2) * WIDTH, row: ((at.y + 1) / 2) * HEIGHT };
  };
  const rope = lift.drawnRope('lift1', camera) ?? new Float64Array();
  const found = [];
  for (let i = 0; i < rope.length; i += 3) {
    const [x, y, z] = rope.slice(i, i + 3);
    if (Math.abs(x) > 80) continue; // pylons stand beyond
    const { column, row } = screen(x, y, z);
    const brightness = Array.from(
      { length: HEIGHT },
      (_, r) => pixels[4 * (r * WIDTH + Math.floor(column))],
    );
    const brightest = brightness.indexOf(Math.max(...brightness));
    found.push({ offPx: brightest + 0.5 - row, aboveGroundPx: row - screen(x, 0, z).row });
  }
  renderer.dispose();
  renderer.forceContextLoss();
  return found;
}
