// What a pass asks for its cells, in their order: heights, snow, and the raster of the cover on the map.
import { Box3, type Frustum, type Vector3 } from 'three';
import type { ProductIndex } from '../../forecast/records.ts';
import type { CellTile } from '../../ground/cells/cell-tile.ts';
import { boxOf, distanceTo } from '../../merc/cut/screen-size.ts';
import type { DayIndexes } from '../app-state.ts';
import type { MapEnv } from '../env.ts';
import type { PlanParameters } from '../map-handle.ts';
import { type FineView, type MeasuredCell, wantsFine } from './plan-cells.ts';

export const COARSE_TEXEL_M = 120;
/** Cells in view that get a raster for the cover. */
const MOST_LANDCOVER = 160;
const MOST_AVALANCHE = 120;

export interface PassCell extends MeasuredCell {
  readonly tile: CellTile;
}

export interface MeasuredView extends FineView {
  /** The camera. */
  readonly cp: Vector3;
  readonly frustum: Frustum;
  /** Pixels a metre takes at one metre; 0 when sizes on the screen don't count. */
  readonly K: number;
  readonly P: PlanParameters;
}

export interface Asked {
  readonly work: readonly Promise<unknown>[];
  /** Of files that are still to come. */
  readonly bytes: number;
}

const box = new Box3();

const isSeen = ({ S }: MapEnv, { rect, heights }: CellTile, frustum: Frustum): boolean =>
  frustum.intersectsBox(boxOf(rect, heights, S.exag, box));

function* askForCovers(
  env: MapEnv,
  cells: readonly PassCell[],
  frustum: Frustum,
): Generator<void, void> {
  const { S } = env;
  const isFree = !env.reportingMap();
  const withLandcover = isFree && S.terrain === 'landcover';
  const withAvalanche = isFree && S.terrain === 'avalanche' && S.avy !== null;
  let left = withLandcover ? MOST_LANDCOVER : withAvalanche ? MOST_AVALANCHE : 0;
  for (const { entry, tile } of cells) {
    const isCovered = !entry.fill && left > 0 && isSeen(env, tile, frustum);
    if (isCovered) left--;
    tile.setLandcover(withLandcover && isCovered);
    // A region raster is kept for when its cell comes back into view.
    const keeps = withAvalanche && !entry.fill && tile.avyReg !== null;
    if (!keeps) void tile.setAvalanche(withAvalanche && isCovered);
    yield;
  }
}

/**
 * A view that turns away from a cell mostly comes back: its 30 m snow stays for as long as it is near enough. The
 * far map only moves on, over hundreds of such cells, which would fill a phone.
 */
function keepsFine(
  env: MapEnv,
  { tile, distM }: PassCell,
  views: readonly MeasuredView[],
  { fine, pfine }: DayIndexes,
): boolean {
  const { cell, fieldA } = tile;
  if (!fieldA || fieldA !== env.fieldCached(fine, cell)) return false;
  // Nothing is read for ground out of sight, as the other day of a change.
  if (pfine && !env.fieldCached(pfine, cell)) return false;
  boxOf(tile.rect, tile.heights, env.S.exag, box);
  return views.some(
    ({ cp, K, P, finePx }, view) =>
      !P.far && distM[view] !== undefined && COARSE_TEXEL_M * K > finePx * distanceTo(box, cp),
  );
}

/** They tell which cells a landscape shows. On the flat map all are level. */
export const needHeights = (views: readonly Pick<MeasuredView, 'P'>[]): boolean =>
  views.some(({ P }) => !P.flat);

/** Covers are for the first view. It may rest after each cell. */
export function* askForCells(
  env: MapEnv,
  cells: readonly PassCell[],
  views: readonly MeasuredView[],
  ix: DayIndexes,
): Generator<void, Asked> {
  const work: Promise<unknown>[] = [];
  let bytes = 0;
  const { firstPass, isCovered } = env.S;
  const [{ frustum }] = views;
  // The map is not drawn from the cells' own heights, so its start needs none, and its first picture only the snow in view.
  for (const { entry, tile } of !firstPass && needHeights(views) ? cells : []) {
    work.push(tile.setTier(entry.fillBlock ? 'farfill' : entry.fill ? 'far' : 'coarse'));
    yield;
  }
  for (const cell of cells) {
    if (isCovered && !isSeen(env, cell.tile, frustum)) continue;
    const { cid, fill } = cell.entry;
    const isNear = wantsFine(cell, views) || keepsFine(env, cell, views, ix);
    const pick = (fine: ProductIndex | null, coarse: ProductIndex | null) => {
      const field = fill ? null : env.pickField(fine, coarse, isNear, cid);
      if (field && !env.fieldCached(field, cid)) bytes += field.bytes[cid] ?? 0;
      return field;
    };
    const fieldA = pick(ix.fine, ix.coarse);
    const fieldB = pick(ix.pfine, ix.pcoarse);
    work.push(env.applyField(cell.tile, fieldA, fieldB, env.S.dateGen));
    yield;
  }
  yield* askForCovers(env, cells, frustum);
  return { work, bytes };
}
