// The warning regions around a line, each with what its bulletin gives the model.
import { treelineOf } from '../../bulletins/danger/region-index.ts';
import { regionRows } from '../../bulletins/inputs/bulletin-inputs.ts';
import type { GeoBox } from '../../geo/rectangles.ts';
import type { IssueInForce } from '../day/shown-bulletin.ts';
import { rasterRegions } from '../far/region-raster.ts';
import { REG_STEP_DEG as STEP } from '../worker/cell-regions.ts';
import type { RatedRegions } from './ground-risk.ts';

/** Farther than slopes above a line are looked for. */
const MARGIN_DEG = 0.01;

export interface RegionsAround extends RatedRegions {
  /** What `idx` covers. */
  readonly box: GeoBox;
}

type Issue = Pick<IssueInForce, 'daily' | 'regions' | 'period'>;

/** Four numbers for each of a region's ratings, the riskiest first. */
export function ratingsAround(
  { daily, regions, period }: Issue,
  lon: ArrayLike<number>,
  lat: ArrayLike<number>,
) {
  const [west, east] = edgesAround(lon);
  const [south, north] = edgesAround(lat);
  const near = regions.regs.filter(
    ({ bbox: [w, s, e, n] }) => w <= east && e >= west && s <= north && n >= south,
  );
  const inputs = near.map((region) =>
    regionRows(daily, region.id, { period, regionTl: treelineOf(region) }).flatMap(
      ({ dl, ce, aspMask, flags }) => [dl, ce, aspMask, flags],
    ),
  );
  const box: GeoBox = [west, south, east, north];
  return { near, inputs, box };
}

export function regionsAround(
  issue: Issue,
  lon: ArrayLike<number>,
  lat: ArrayLike<number>,
): RegionsAround {
  const { near, inputs, box } = ratingsAround(issue, lon, lat);
  const width = Math.max(4, ...inputs.map((numbers) => numbers.length));
  const rows = new Float32Array(width * near.length);
  inputs.forEach((numbers, i) => void rows.set(numbers, width * i));
  const { idx, w, h } = rasterRegions(near, box, STEP);
  return { idx, w, h, box, count: near.length, rows };
}

/** Half a step beside where the map tells regions apart: each texel's middle is one of those places. */
function edgesAround(degrees: ArrayLike<number>): readonly [from: number, to: number] {
  let [least, most] = [degrees[0], degrees[0]];
  for (let i = 1; i < degrees.length; i++) {
    least = Math.min(least, degrees[i]);
    most = Math.max(most, degrees[i]);
  }
  const first = Math.floor((least - MARGIN_DEG) / STEP);
  const last = Math.ceil((most + MARGIN_DEG) / STEP);
  return [(first - 0.5) * STEP, (last + 0.5) * STEP];
}
