// The coarse relief of both whole ranges and the sea around them, in squares of 0.8 degrees.
import { cellId } from '../../client/geo/frame.ts';
import { nodeBounds, OV_REGIONS } from '../../client/geo/overview-geo.ts';
import type { GeoBox } from '../../client/geo/rectangles.ts';
import type { RegionId } from '../../client/geo/regions.ts';
import { exists, sha256, writeBytes, writeJson } from '../files.ts';
import { encodeNq1, gzipStill } from '../formats/nq1.ts';
import type { Ground, Stage } from '../stage.ts';
import { sampleGrid } from './grids.ts';

interface NodeTask {
  region: RegionId;
  key: string;
}

interface NodeFile extends NodeTask {
  bytes: number;
  hash: string;
}

const ROOT = 'terrain/overview';
const INDEX = `${ROOT}/index.json`;
/**
 * Both edges are sampled, which makes 90 intervals, and neighbours repeat the samples on their
 * common edge.
 */
const SAMPLES = 91;
const NODE_TENTHS = 8;
/** Decimetres between the heights that are told apart: finer ones would double the download for nobody. */
const STEP = 32;

const RANGES = Object.entries(OV_REGIONS) as [RegionId, { area: GeoBox }][];

/** Keys of the squares that fill a box, whose sides lie on their borders. */
export function nodesIn([w, s, e, n]: GeoBox): string[] {
  // Whole tenths keep the loops exact, where adding 0.8 again and again would drift and could gain
  // or lose a square at the end.
  const tenths = (deg: number) => Math.round(10 * deg);
  const keys: string[] = [];
  // The start is included and the end is not: a box from 10.4 to 12.0 east and 43.2 to 44.8 north
  // gives columns 104 and 112 in rows 432 and 440, so four keys.
  for (let row = tenths(s); row < tenths(n); row += NODE_TENTHS) {
    for (let column = tenths(w); column < tenths(e); column += NODE_TENTHS) {
      keys.push(cellId(column, row));
    }
  }
  return keys;
}

function encodeNode(ground: Ground, [w, s, e, n]: GeoBox): Buffer {
  const heights = sampleGrid(ground, { w, s, e, n }, SAMPLES);
  const water = new Uint16Array(heights.length);
  for (let at = 0; at < heights.length; at++) {
    // The 1 is taken off before rounding and put back after, so the lowest code stays 1 and does
    // not become 0, which means no data. Code 14400 turns into 14401.
    heights[at] = 1 + STEP * Math.round((heights[at] - 1) / STEP);
    const lon = w + ((e - w) * (at % SAMPLES)) / (SAMPLES - 1);
    // The same places as in `sampleGrid`, worked out from the flat index: 90 is the north-east
    // corner, 91 the west end of the second row.
    const lat = n - ((n - s) * Math.floor(at / SAMPLES)) / (SAMPLES - 1);
    water[at] = Number(ground.isWater(lon, lat));
  }
  // A square without water has a single frame, so readers must look at the number of frames before
  // they take the second.
  const frames = water.some(Boolean) ? [heights, water] : [heights];
  return gzipStill(encodeNq1({ w: SAMPLES, h: SAMPLES, frames, scale: 0.1, offset: 0.1 }));
}

export const overviewRelief: Stage<NodeTask, NodeFile> = {
  name: 'overview relief',
  // With the index in place there are no tasks, and `finish` then gets no files and leaves the
  // index as it is.
  plan: (world) =>
    exists(world, INDEX)
      ? []
      : RANGES.flatMap(([region, { area }]) => nodesIn(area).map((key) => ({ region, key }))),
  run({ region, key }, world, ground) {
    const file = encodeNode(ground, nodeBounds(key) as GeoBox);
    const bytes = writeBytes(world, `${ROOT}/${region}/${key}.nq.gz`, file);
    return { region, key, bytes, hash: sha256(file).slice(0, 8) };
  },
  finish(files, world) {
    if (!files.length) return;
    const regions = RANGES.map(([region, { area }]) => {
      const nodes = files
        .filter((file) => file.region === region)
        .map(({ key, bytes, hash }) => [key, { b: bytes, v: hash }]);
      return [region, { bbox: area, nodes: Object.fromEntries(nodes) }];
    });
    // Written after the squares, since its presence makes the next plan skip them all.
    writeJson(world, INDEX, { regions: Object.fromEntries(regions) });
  },
};
