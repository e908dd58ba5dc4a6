import type { CellTile, QuarterTile } from './sample-grid.ts';

/** Decoded heights by quarter key, and by cell id. */
export interface TerrainTileSources {
  readonly q: ReadonlyMap<string, QuarterTile>;
  readonly c: ReadonlyMap<string, CellTile>;
}
