// What it costs to choose the nodes of a view, as each move of the camera does.
import { Frame } from '../client/geo/frame.ts';
import { REGIONS } from '../client/geo/regions.ts';
import type { MercView } from '../client/merc/cut/cut.ts';
import { selectNodes } from '../client/merc/cut/select-nodes.ts';
import { MercCoverage } from '../client/merc/release/merc-coverage.ts';
import type { Bench, Figure } from './lab/take.ts';

const VIEWS = 100;

async function selectOften(): Promise<Figure[]> {
  const cov = new MercCoverage({ regions: { alps: [5, 43, 17, 49] } });
  const frame = new Frame(REGIONS.alps.frame);
  const { lon, lat } = REGIONS.alps.home;
  // Each step moves the camera 0.001 degrees east, so a run of 100 views spans 0.099 degrees and
  // neighbouring views differ little, as in a slow pan.
  const view = (step: number): MercView => {
    const [x, z] = frame.toWorld(lon + 0.001 * step, lat);
    return {
      cam: [x, 3500, z],
      K: 1200,
      exag: 1,
      maxDist: 150_000,
      toWorld: (a, b) => frame.toWorld(a, b),
      // Half of space stands in for a real frustum: a box counts as visible if it reaches east of
      // the camera.
      inFrustum: ({ max }) => max[0] > x,
      zRange: () => [500, 3500],
    };
  };
  return [420, 1200].map((maxNodes) => {
    // Each choice gets the split set of the one before. The set also passes from the first run
    // into the second, whose first view therefore follows the last view of the warm-up. Each node
    // limit starts without one.
    let prevSplit: ReadonlySet<string> | undefined;
    const run = () => {
      const startMs = performance.now();
      for (let step = 0; step < VIEWS; step++) {
        prevSplit = selectNodes(view(step), cov, { maxNodes, splitPx: 0.5, prevSplit }).split;
      }
      // A mean over the views, so a single slow choice does not show by itself.
      return (performance.now() - startMs) / VIEWS;
    };
    // Its time is dropped: it warms up the code and fills `prevSplit` for the run that counts.
    run();
    return { name: `Choosing ${maxNodes} nodes of a view`, value: `${run().toFixed(2)} ms` };
  });
}

export const benchSelection: Bench = (take) => take(selectOften);
