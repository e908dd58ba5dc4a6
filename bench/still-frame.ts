// What the terrain scene does in frames in which nothing has moved: it should neither plan nor make objects.
import { fakeRuntime } from '../client/core/fake-runtime.ts';
import { Frame } from '../client/geo/frame.ts';
import { REGIONS } from '../client/geo/regions.ts';
import { CellStore } from '../client/ground/cells/cell-store.ts';
import { levelAlps } from '../client/merc/fake-scene.ts';
import type { Bench, Figure } from './lab/take.ts';

const FRAMES = 100_000;
const RUNS = 9;

async function standStill(): Promise<Figure[]> {
  // The store needs readers but is not meant to use them, so each of them rejects.
  const never = () => Promise.reject(new Error('not needed'));
  const cellSource = new CellStore(
    new Frame(REGIONS.alps.frame),
    { root: '', index: { coarse: {} } },
    {
      reads: { raster: never, text: never, json: never, greyPicture: never },
      clock: fakeRuntime(),
    },
  );
  const { merc, runtime, lookDown, draw } = levelAlps({ cellSource });
  lookDown(4000, 8000);
  // 200 frames of 50 ms let ten seconds of faked time pass, so that loading and planning can come
  // to rest before anything is counted.
  for (let i = 0; i < 200; i++) {
    draw(false);
    await runtime.advance(50);
  }
  // Copies the number of passes so far, so that those of the settling frames can be subtracted
  // later.
  const { passes } = merc.stats().phaseMs;
  const runs = Array.from({ length: RUNS }, () => {
    const startMs = performance.now();
    // A garbage collection within a run lowers the heap and can even make the difference negative,
    // which is one reason to take the median of nine runs.
    const startBytes = process.memoryUsage().heapUsed;
    for (let i = 0; i < FRAMES; i++) draw(false);
    const bytes = process.memoryUsage().heapUsed - startBytes;
    return { us: (1000 * (performance.now() - startMs)) / FRAMES, bytes: bytes / FRAMES };
  });
  const median = (of: 'us' | 'bytes') =>
    runs.map((run) => run[of]).sort((a, b) => a - b)[RUNS >> 1];
  // Counts over all runs together, 900,000 frames, and not for one frame: a single plan anywhere
  // shows up.
  const plans = merc.stats().phaseMs.passes - passes;
  // The nodes are counted before the scene is disposed of.
  const name = `An unchanged frame of ${merc.nodes.size} nodes`;
  merc.dispose();
  return [
    { name, value: `${median('us').toFixed(1)} µs, ${plans} plans` },
    { name: 'Memory that it takes', value: `${median('bytes').toFixed(0)} bytes` },
  ];
}

export const benchStillFrame: Bench = (take) => take(standStill);
