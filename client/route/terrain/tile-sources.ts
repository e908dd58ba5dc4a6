import type { HeightCodes } from './sample-grid.ts';

/** Decoded heights by quarter key, and by cell id. */
export interface TerrainTileSources {
  readonly q: ReadonlyMap<string, HeightCodes>;
  readonly c: ReadonlyMap<string, HeightCodes>;
}
