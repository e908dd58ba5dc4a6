// What the terrain scene does in frames in which nothing has moved: it should neither plan nor make objects.
import { PerspectiveCamera } from 'three';
import { fakeRuntime } from '../client/core/fake-runtime.ts';
import { Frame } from '../client/geo/frame.ts';
import { SAMPLES } from '../client/geo/mercator.ts';
import { REGIONS } from '../client/geo/regions.ts';
import { CellStore } from '../client/ground/cell-store.ts';
import { sharedUniforms } from '../client/ground/terrain-uniforms.ts';
import { MercCoverage } from '../client/merc/merc-coverage.ts';
import { MercScene } from '../client/merc/scene.ts';

const VIEW_H = 700;
const FRAMES = 100_000;
const RUNS = 9;

export async function benchStillFrame(): Promise<{ name: string; value: string }[]> {
  const clock = fakeRuntime();
  const frame = new Frame(REGIONS.alps.frame);
  const count = SAMPLES * SAMPLES;
  const never = () => Promise.reject(new Error('not needed'));
  const reads = { raster: never, json: never, greyPicture: never };
  const terrain = { root: '', index: { coarse: {} } };
  const merc = new MercScene(null, frame, sharedUniforms(), {
    clock,
    cov: new MercCoverage({ regions: { alps: [5, 43.5, 16.5, 48.3] } }),
    cellSource: new CellStore(frame, terrain, { reads, clock }),
    readRaster: async () => ({
      w: SAMPLES,
      h: SAMPLES,
      bits: 16,
      scale: 0.1,
      offset: 0,
      frames: [new Uint16Array(count).fill(15_001), new Uint16Array(count)],
      stats: null,
      decodeMs: 0,
      bytes: 0,
    }),
  });
  const camera = new PerspectiveCamera(46, 1024 / VIEW_H, 20, 400_000);
  const [x, z] = frame.toWorld(11, 47);
  camera.position.set(x, 4000, z);
  camera.lookAt(x, 3000, z - 2000);
  const draw = () => {
    merc.tick(clock.ticksMs());
    merc.update(camera, VIEW_H, 1, 150_000, false, 1.5);
  };
  for (let i = 0; i < 200; i++) {
    draw();
    await clock.advance(50);
  }
  const { passes } = merc.stats().phaseMs;
  const runs = Array.from({ length: RUNS }, () => {
    const startMs = performance.now();
    const startBytes = process.memoryUsage().heapUsed;
    for (let i = 0; i < FRAMES; i++) draw();
    const bytes = process.memoryUsage().heapUsed - startBytes;
    return { us: (1000 * (performance.now() - startMs)) / FRAMES, bytes: bytes / FRAMES };
  });
  const median = (of: 'us' | 'bytes') =>
    runs.map((run) => run[of]).sort((a, b) => a - b)[RUNS >> 1];
  const plans = merc.stats().phaseMs.passes - passes;
  const name = `An unchanged frame of ${merc.nodes.size} nodes`;
  merc.dispose();
  return [
    { name, value: `${median('us').toFixed(1)} µs, ${plans} plans` },
    { name: 'Memory that it takes', value: `${median('bytes').toFixed(0)} bytes` },
  ];
}
