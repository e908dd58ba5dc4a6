// Reads the finest published heights of a cell or a quarter.
import type { TerrainRelease } from '../../ground/cells/terrain-release.ts';
import { N1, QN1 } from './lattice.ts';
import type { HeightCodes } from './sample-grid.ts';
import type { HeldTile } from './tile-store.ts';

export type HeightTiers = Pick<TerrainRelease, 'has' | 'knows' | 'detailTier' | 'heightsRaw'>;

/** Finest first; a quarter's own detail tier comes before them. */
const QUARTER_TIERS = ['d10', 'd15'];
const CELL_TIERS = ['fine', 'mid60', 'coarse'];

/** A tier that is listed but not published counts as absent; rejects when no file could be read, though one may be there. */
async function readFinest(
  tiers: readonly string[],
  key: string,
  store: HeightTiers,
  deg: number,
  side?: number,
): Promise<HeldTile<HeightCodes> | null> {
  const request = { tag: { what: 'route' }, side, isOwn: !side } as const;
  let failure: unknown;
  for (const tier of tiers) {
    if (!(await store.knows(tier))) failure = new Error(`no list of the heights yet: ${tier}`);
    if (!store.has(tier, key)) continue;
    try {
      const raster = await store.heightsRaw(tier, key, 'route terrain', request);
      const { w, filedW = w, frames } = raster;
      // A finer file could not be read, or nobody knows yet whether there is one.
      const isStandIn = failure !== undefined;
      if (w > 1) return { heights: frames[0]!, step: deg / (filedW - 1), isStandIn };
    } catch (error) {
      if ((error as { status?: number }).status !== 404) failure = error;
    }
  }
  if (failure) throw failure;
  return null;
}

/** `isOnLattice`: with as many samples as searches for ways count on, whatever its file has. */
export const readCell = (id: string, store: HeightTiers, isOnLattice: boolean) =>
  readFinest(CELL_TIERS, id, store, 0.1, isOnLattice ? N1 : undefined);

export function readQuarter(key: string, store: HeightTiers, isOnLattice: boolean) {
  const detail = store.detailTier(key);
  const tiers = detail ? [detail, ...QUARTER_TIERS] : QUARTER_TIERS;
  return readFinest(tiers, key, store, 0.05, isOnLattice ? QN1 : undefined);
}
