// Binds the snow that a cell draws: the shown day's, and for a change that of the day it is counted from.

import { fieldReadAlive } from '../../core/net/downloads.ts';
import { isStale } from '../../core/net/scheduler.ts';
import type { FieldEntry, ProductIndex } from '../../forecast/records.ts';
import type { CellTile } from '../../ground/cells/cell-tile.ts';
import type { MapDays } from '../../map/env.ts';
import type { ShellContext } from '../shell-context.ts';
import type { Fields } from './fields.ts';

export function createApplyField(
  ctx: Pick<ShellContext, 'S' | 'env' | 'map' | 'neighbours'>,
  { fieldKey, fieldCached, loadField }: Fields,
): Pick<MapDays, 'applyField'> {
  const { S } = ctx;

  function bind(tile: CellTile, day: FieldEntry, base: FieldEntry | null): void {
    const isNewDepth = tile.fieldA !== day;
    const isNew = isNewDepth || tile.fieldB !== base;
    tile.setFields(day, base);
    // Each plan binds thousands of cells anew that hold their snow already.
    if (!isNew) return;
    const { ranking } = ctx.neighbours;
    ranking.freshStats(tile);
    ranking.scheduleDumps();
    if (isNewDepth && day.stats) ctx.env.scheduleDepthScale();
  }

  /** Listed, but not on the server: the next plan takes the day's other product. */
  function useOther(index: ProductIndex, cell: string): void {
    if (index.cellSet?.delete(cell)) ctx.map.armRestPass();
  }

  async function applyField(
    tile: CellTile,
    indexA: ProductIndex | null,
    indexB: ProductIndex | null,
    dateGen: number,
  ): Promise<void> {
    const { cell } = tile;
    const request = {};
    tile.fieldRequest = request;
    if (!indexA) {
      tile.fieldWish = null;
      tile.setFields(null, null);
      return;
    }
    const baseIndex = S.layer === 'powder' ? indexB : undefined;
    tile.fieldWish = [fieldKey(indexA, cell), baseIndex && fieldKey(baseIndex, cell)];
    const cached = fieldCached(indexA, cell);
    const cachedBase = fieldCached(baseIndex, cell);
    if (cached && (cachedBase || !baseIndex)) {
      bind(tile, cached, cachedBase ?? null);
      return;
    }

    const isHere = () => S.dateGen === dateGen && S.ts?.tiles.get(cell) === tile;
    let failure: unknown;
    const read = async (index: ProductIndex | null | undefined) => {
      if (!index) return null;
      const alive = fieldReadAlive(tile, fieldKey(index, cell), isHere);
      return loadField(index, cell, { alive }).catch((error: unknown) => {
        if (!isStale(error)) failure = error;
        if ((error as { status?: number }).status === 404) useOther(index, cell);
        return null;
      });
    };
    const [day, base] = await Promise.all([read(indexA), read(baseIndex)]);
    if (tile.fieldRequest !== request || !isHere()) return;
    // One may have left the cache while the other was on its way: the next plan asks again.
    if (day && !day.dead && !base?.dead) bind(tile, day, base);
    tile.fieldError = failure;
  }

  return { applyField };
}
