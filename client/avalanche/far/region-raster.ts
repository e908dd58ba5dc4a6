// Which warning region lies where, as a raster: over both ranges at once, for ground that is seen from far away, or
// over any other box.
import type { RegionRecord } from '../../bulletins/danger/region-index.ts';

type Box = readonly [west: number, south: number, east: number, north: number];

/** Degrees: the Pyrenees and the Alps. */
export const OV_BOX: Box = [-2.2, 41.9, 17.4, 49.1];
/** Degrees a texel, about 240 by 350 m. */
const OV_STEP = 0.003125;

export interface OverviewRaster {
  /** Place in the list of regions plus 1, 0 for none; by rows from the north-west. */
  readonly idx: Uint16Array;
  readonly w: number;
  readonly h: number;
  readonly box: Box;
  readonly step: number;
}

/** A texel belongs to the region that holds its middle; where outlines overlap, to the first. */
export function rasterRegions(
  regs: readonly RegionRecord[],
  box: Box = OV_BOX,
  step = OV_STEP,
): OverviewRaster {
  const [west, south, east, north] = box;
  const w = Math.ceil((east - west) / step - 1e-9);
  const h = Math.ceil((north - south) / step - 1e-9);
  const idx = new Uint16Array(w * h);
  const columnOf = (lon: number) => Math.ceil((lon - west) / step - 0.5);
  const rowOf = (lat: number) => Math.ceil((north - lat) / step - 0.5);
  regs.forEach(({ bbox, rings }, k) => {
    const last = Math.min(h, rowOf(bbox[1]));
    for (let row = Math.max(0, rowOf(bbox[3])); row < last; row++) {
      const crossings = crossingsAt(rings, north - (row + 0.5) * step);
      for (let i = 0; i + 1 < crossings.length; i += 2) {
        const to = Math.min(w, columnOf(crossings[i + 1]));
        for (let column = Math.max(0, columnOf(crossings[i])); column < to; column++) {
          idx[row * w + column] ||= k + 1;
        }
      }
    }
  });
  return { idx, w, h, box, step };
}

/** Longitudes at which a parallel enters and leaves a region, in order. */
function crossingsAt(rings: readonly Float64Array[], lat: number): number[] {
  const crossings: number[] = [];
  for (const ring of rings) {
    let [fromLon, fromLat] = ring.slice(-2);
    for (let i = 0; i < ring.length; i += 2) {
      const [toLon, toLat] = [ring[i], ring[i + 1]];
      if (toLat > lat !== fromLat > lat) {
        crossings.push(((fromLon - toLon) * (lat - toLat)) / (fromLat - toLat) + toLon);
      }
      fromLon = toLon;
      fromLat = toLat;
    }
  }
  return crossings.sort((a, b) => a - b);
}
