// The ground's coarsest tiles, a few for a whole range: they stand in for its relief in the first picture. Pure.
import type { HeightSheet, SheetPlan } from '../core/raster/height-sheet.ts';
import { lat2v, lon2u, SAMPLES, SEG, tileOf } from '../geo/mercator.ts';
import type { GroundTiles } from '../merc/release/coverage.ts';

/** The first reaches beyond the range, and the second has its lakes. */
export const COARSE_LEVELS = [5, 6] as const;

/** Degrees of a raster's columns to the east, and of its rows to the south. */
export interface Lattice {
  readonly lons: readonly number[];
  readonly lats: readonly number[];
}

export interface CoarsePlan extends SheetPlan {
  readonly z: number;
  /** Its north-west tile. */
  readonly x: number;
  readonly y: number;
}

/** Those of a level that lie under the lattice. */
export function coarsePlan(
  { heightRoot, cov }: GroundTiles,
  z: number,
  { lons, lats }: Lattice,
): CoarsePlan {
  const [west, north] = tileOf(lons[0]!, lats[0]!, z);
  const [east, south] = tileOf(lons.at(-1)!, lats.at(-1)!, z);
  const files = cov
    .rootsAt(z)
    .filter(([x, y]) => x >= west && x <= east && y >= north && y <= south)
    .map(([x, y]) => ({
      url: `${heightRoot}/${z}/${x}/${y}.nq.gz`,
      column: SEG * (x - west),
      row: SEG * (y - north),
    }));
  return {
    w: SEG * (east - west) + SAMPLES,
    h: SEG * (south - north) + SAMPLES,
    files,
    z,
    x: west,
    y: north,
  };
}

/** Draws heights and water over what `pairs` has, wherever the tiles know them. */
export function drawCoarse(
  pairs: HeightSheet['pairs'],
  { lons, lats }: Lattice,
  { w, h, ...first }: CoarsePlan,
  coarse: HeightSheet['pairs'],
): void {
  const side = 2 ** first.z;
  const columns = lons.map((lon) => SEG * (side * lon2u(lon) - first.x));
  let to = 0;
  for (const lat of lats) {
    const y = SEG * (side * lat2v(lat) - first.y);
    const j = Math.min(h - 2, Math.floor(y));
    for (const x of columns) {
      const i = Math.min(w - 2, Math.floor(x));
      const nw = 2 * (j * w + i);
      const sw = nw + 2 * w;
      const isKnown = coarse[nw] && coarse[nw + 2] && coarse[sw] && coarse[sw + 2];
      const [u, v] = [x - i, y - j];
      for (let channel = 0; isKnown && channel < 2; channel++) {
        const north = (1 - u) * coarse[nw + channel]! + u * coarse[nw + 2 + channel]!;
        const south = (1 - u) * coarse[sw + channel]! + u * coarse[sw + 2 + channel]!;
        pairs[to + channel] = Math.round((1 - v) * north + v * south);
      }
      to += 2;
    }
  }
}

/** The plains north of the range may be left out: the last heights before them go on. */
export function goOnNorth(pairs: HeightSheet['pairs'], width: number): void {
  for (let to = pairs.length - 2 * width - 2; to >= 0; to -= 2) {
    if (pairs[to]) continue;
    pairs.copyWithin(to, to + 2 * width, to + 2 * width + 2);
  }
}
