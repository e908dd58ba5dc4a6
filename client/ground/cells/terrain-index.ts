// `index.json` of the terrain release: which height grids exist, by cell id. Grids of the detail
// tiers are quarters of a cell, by cell id with "_q0" (north-west), "_q1" (north-east), "_q2" or "_q3".
import type { GeoBox } from '../../geo/rectangles.ts';

export interface GridFile {
  readonly bytes: number;
  /** Only of a file that was baked anew: goes into its address, since files are cached for a year. */
  readonly v?: string;
}

/** One grid for many cells outside the forecast's area, under the id of the south-west one. */
export interface FillBlock extends GridFile {
  readonly bbox: GeoBox;
  readonly cells: readonly string[];
}

export interface DetailFile extends GridFile {
  /** Samples a side. */
  readonly samples?: number;
  /** Metres between samples. */
  readonly res_m?: number;
}

type Tier<File> = Readonly<Record<string, File>>;

export interface TerrainIndex {
  /** 120 m, every cell of the forecast's area. */
  readonly coarse: Tier<GridFile>;
  /** Ground outside it. */
  readonly far?: Tier<GridFile>;
  readonly farfill?: Tier<FillBlock>;
  /** 30 m. */
  readonly fine?: Tier<GridFile>;
  /** 5 m in `detail`; others may follow. */
  readonly [detail: `detail${string}`]: Tier<DetailFile> | undefined;
  /** Samples a side of a tier's quarters. */
  readonly grid?: Tier<{ readonly samples?: number }>;
}
