// Reads the finest published heights of a cell or a quarter onto the one lattice that routes use.
import { codesOn } from '../../core/raster/resample.ts';
import type { HeightRaster, TerrainRelease } from '../../ground/cells/terrain-release.ts';
import { N1, QN1 } from './lattice.ts';
import type { CellTile, QuarterTile } from './sample-grid.ts';
import type { HeldTile } from './tile-store.ts';

export type HeightTiers = Pick<TerrainRelease, 'has' | 'knows' | 'detailTier' | 'heightsRaw'>;

/** Finest first; a quarter's own detail tier comes before them. */
const QUARTER_TIERS = ['d10', 'd15'];
const CELL_TIERS = ['fine', 'mid60', 'coarse'];

const CELL_DEG = 0.1;
const QUARTER_DEG = 0.05;

function metres(codes: ArrayLike<number>): CellTile {
  const heights = new Float32Array(codes.length);
  for (let i = 0; i < codes.length; i++) heights[i] = codes[i] ? codes[i]! * 0.1 : Number.NaN;
  return heights;
}

interface Finest {
  readonly raster: HeightRaster;
  /** A finer file could not be read, or nobody knows yet whether there is one. */
  readonly isStandIn: boolean;
}

/** A tier that is listed but not published counts as absent; rejects when no file could be read, though one may be there. */
async function finest(
  tiers: readonly string[],
  key: string,
  store: HeightTiers,
  side?: number,
): Promise<Finest | null> {
  const request = { tag: { what: 'route' }, side } as const;
  let failure: unknown;
  for (const tier of tiers) {
    if (!(await store.knows(tier))) failure = new Error(`no list of the heights yet: ${tier}`);
    if (!store.has(tier, key)) continue;
    try {
      const raster = await store.heightsRaw(tier, key, 'route terrain', request);
      if (raster.w > 1) return { raster, isStandIn: failure !== undefined };
    } catch (error) {
      if ((error as { status?: number }).status !== 404) failure = error;
    }
  }
  if (failure) throw failure;
  return null;
}

export async function readCell(id: string, store: HeightTiers): Promise<HeldTile<CellTile> | null> {
  const found = await finest(CELL_TIERS, id, store);
  if (!found) return null;
  const { isStandIn } = found;
  const { w, frames } = found.raster;
  const heights = metres(w === N1 ? frames[0]! : codesOn(N1, frames[0]!, w));
  return { heights, step: CELL_DEG / (w - 1), isStandIn };
}

export async function readQuarter(
  key: string,
  store: HeightTiers,
): Promise<HeldTile<QuarterTile> | null> {
  const detail = store.detailTier(key);
  const tiers = detail ? [detail, ...QUARTER_TIERS] : QUARTER_TIERS;
  const found = await finest(tiers, key, store, QN1);
  if (!found) return null;
  const { isStandIn } = found;
  const { w, filedW = w, frames } = found.raster;
  return { heights: frames[0]!, step: QUARTER_DEG / (filedW - 1), isStandIn };
}
