// How risky the ground around a route is: each slope by the bulletin of the region that it lies in, as on the map.
import { aofOf, dceOf } from '../../bulletins/inputs/bulletin-inputs.ts';
import { FLAG } from '../../bulletins/inputs-row.ts';
import type { WorldRect } from '../../geo/rectangles.ts';
import { lnRR } from '../../shading/avy-classes.ts';
import type { RouteFeatures, RouteGrid } from './features.ts';

/** The warning regions around a route, and what they are rated with. */
export interface RatedRegions {
  /** Which of them lies where, by rows from the north-west: its number from 1, 0 for none. */
  readonly idx: Uint16Array;
  readonly w: number;
  readonly h: number;
  readonly count: number;
  /** Rows of four numbers, as many for each region: `dl`, `ce`, `aspMask`, `flags`. A level of 0 ends them. */
  readonly rows: Float32Array;
}

/** With the ground that they are known for. */
export type PlacedRegions = RatedRegions & { readonly rect: WorldRect };

export class GroundRisk {
  readonly #grid: RouteGrid;
  readonly #features: RouteFeatures;
  /** By cell. */
  readonly #regions: Uint16Array;
  /** By region. */
  readonly #rows: readonly Float32Array[];
  readonly #isAllRated: boolean;
  readonly #seenFrom = new Map<number, Float32Array>();

  constructor(grid: RouteGrid, features: RouteFeatures, regions: PlacedRegions) {
    const { count, rows } = regions;
    const width = rows.length / count;
    this.#grid = grid;
    this.#features = features;
    this.#regions = regionsByCell(grid, regions);
    this.#rows = [
      new Float32Array(),
      ...Array.from({ length: count }, (_, i) => rows.subarray(width * i, width * (i + 1))),
    ];
    this.#isAllRated = regions.idx.every((region) => this.isRated(region));
  }

  regionAt(k: number): number {
    return this.#regions[k];
  }

  isRated(region: number): boolean {
    return this.#rows[region][0] > 0;
  }

  isEstimated(region: number): boolean {
    return (this.#rows[region][3] & FLAG.ESTIMATED) > 0;
  }

  /** Logarithm of each cell's relative risk. `region` speaks for slopes that nobody rates. */
  seenFrom(region: number): Float32Array {
    const speaker = this.#isAllRated ? 0 : region;
    let risks = this.#seenFrom.get(speaker);
    if (!risks) {
      const rows = this.#rows.map((own, i) => (this.isRated(i) ? own : this.#rows[speaker]));
      risks = this.#features.msa.map((_, k) => this.#lnAt(k, rows[this.#regions[k]]));
      this.#seenFrom.set(speaker, risks);
    }
    return risks;
  }

  /** By the worst row: so has the map. */
  #lnAt(k: number, rows: Float32Array): number {
    const msa = this.#features.msa[k];
    if (Number.isNaN(msa)) return Number.NaN;
    let worst = Number.NEGATIVE_INFINITY;
    for (let at = 0; rows[at] > 0; at += 4) {
      const zone = { ce: rows[at + 1], flags: rows[at + 3] };
      const aof = aofOf(this.#features.mask[k], rows[at + 2]);
      worst = Math.max(worst, lnRR(msa, rows[at], dceOf(zone, this.#grid.H[k]), aof));
    }
    return worst;
  }
}

function regionsByCell(
  { w, h, dx, dz, x0, z0 }: RouteGrid,
  { idx, w: columns, h: rows, rect: [west, north, width, depth] }: PlacedRegions,
): Uint16Array {
  const nearest = (share: number, count: number) =>
    Math.min(count - 1, Math.max(0, Math.floor(share * count)));
  const columnOf = Array.from({ length: w }, (_, x) =>
    nearest((x0 + x * dx - west) / width, columns),
  );
  const regions = new Uint16Array(w * h);
  for (let y = 0; y < h; y++) {
    const row = columns * nearest((z0 + y * dz - north) / depth, rows);
    for (let x = 0; x < w; x++) regions[y * w + x] = idx[row + columnOf[x]];
  }
  return regions;
}
