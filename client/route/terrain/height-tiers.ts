// Reads the finest published heights of a cell or a quarter onto the one lattice that routes use.
import { yieldTick } from '../../core/yield-tick.ts';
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

/** Samples that are computed before the page may live again: some milliseconds of work. */
const AT_ONCE = 2 ** 18;

/** Decimetres between the samples of a raster; 0 beside a sample without data. */
async function codesOn(side: number, { w, frames }: HeightRaster): Promise<Float32Array> {
  const codes = frames[0]!;
  const scale = (w - 1) / (side - 1);
  const places = Array.from({ length: side }, (_, i) => {
    const at = Math.min(w - 2, Math.floor(i * scale));
    return { at, t: i * scale - at };
  });
  const onto = new Float32Array(side * side);
  const rowsAtOnce = Math.ceil(AT_ONCE / side);
  for (let r = 0; r < side; r++) {
    if (r % rowsAtOnce === 0) await yieldTick();
    const { at: row, t: tz } = places[r]!;
    for (let c = 0; c < side; c++) {
      const { at: column, t: tx } = places[c]!;
      const i = row * w + column;
      const a = codes[i]!;
      const b = codes[i + 1]!;
      const d = codes[i + w]!;
      const e = codes[i + w + 1]!;
      if (a && b && d && e) {
        onto[r * side + c] = (1 - tz) * ((1 - tx) * a + tx * b) + tz * ((1 - tx) * d + tx * e);
      }
    }
  }
  return onto;
}

function metres(codes: ArrayLike<number>): CellTile {
  const heights = new Float32Array(codes.length);
  for (let i = 0; i < codes.length; i++) heights[i] = codes[i] ? codes[i]! * 0.1 : Number.NaN;
  return heights;
}

function whole(codes: Float32Array): QuarterTile {
  const rounded = new Uint16Array(codes.length);
  for (let i = 0; i < codes.length; i++) rounded[i] = codes[i]! + 0.5;
  return rounded;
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
): Promise<Finest | null> {
  let failure: unknown;
  for (const tier of tiers) {
    if (!(await store.knows(tier))) failure = new Error(`no list of the heights yet: ${tier}`);
    if (!store.has(tier, key)) continue;
    try {
      const raster = await store.heightsRaw(tier, key, 'route terrain', { tag: { what: 'route' } });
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
  const { raster, isStandIn } = found;
  const heights = metres(raster.w === N1 ? raster.frames[0]! : await codesOn(N1, raster));
  return { heights, step: CELL_DEG / (raster.w - 1), isStandIn };
}

export async function readQuarter(
  key: string,
  store: HeightTiers,
): Promise<HeldTile<QuarterTile> | null> {
  const detail = store.detailTier(key);
  const found = await finest(detail ? [detail, ...QUARTER_TIERS] : QUARTER_TIERS, key, store);
  if (!found) return null;
  const { raster, isStandIn } = found;
  const heights = raster.w === QN1 ? raster.frames[0]! : whole(await codesOn(QN1, raster));
  return { heights, step: QUARTER_DEG / (raster.w - 1), isStandIn };
}
