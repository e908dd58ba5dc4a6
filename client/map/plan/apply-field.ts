// Binds the snow that a cell draws: the shown day's, and for a change that of the day it is counted from.

import { isChange } from '../../core/map-layers.ts';
import { fieldReadAlive } from '../../core/net/downloads.ts';
import { isStale } from '../../core/net/scheduler.ts';
import type { FieldEntry, ProductIndex } from '../../forecast/records.ts';
import type { CellTile } from '../../ground/cells/cell-tile.ts';
import { areAlike } from '../../ground/cells/snow-change.ts';
import type { MapEnv } from '../env.ts';

export function createApplyField(env: MapEnv): MapEnv['applyField'] {
  const { S } = env;
  // Also what has come while the other day of a change is still on its way.
  S.fields.inUse = (_, key) => {
    const cell = key.slice(key.lastIndexOf('/') + 1);
    return S.ts?.tiles.get(cell)?.fieldWish?.includes(key) ?? false;
  };

  function bind(tile: CellTile, day: FieldEntry, base: FieldEntry | null): void {
    const isNewDepth = tile.fieldA !== day;
    const isNew = isNewDepth || tile.fieldB !== base;
    tile.setFields(day, base);
    // Each plan binds thousands of cells anew that hold their snow already.
    if (!isNew) return;
    env.scheduleDumps(tile);
    if (isNewDepth && day.stats) env.scheduleDepthScale();
  }

  return async function applyField(tile, indexA, indexB, dateGen) {
    const { cell } = tile;
    const request = {};
    tile.fieldRequest = request;
    if (!indexA) {
      tile.fieldWish = null;
      tile.setFields(null, null);
      return;
    }
    const baseIndex = isChange(S.layer) ? indexB : undefined;
    tile.fieldWish = [env.fieldKey(indexA, cell), baseIndex && env.fieldKey(baseIndex, cell)];
    /** Whether the layer can be drawn from them. */
    const isEnough = (day: FieldEntry, base: FieldEntry | null | undefined) =>
      base ? areAlike(day, base) : !baseIndex;
    const cached = env.fieldCached(indexA, cell);
    const cachedBase = env.fieldCached(baseIndex, cell);
    if (cached && isEnough(cached, cachedBase)) {
      bind(tile, cached, cachedBase ?? null);
      return;
    }

    const isHere = () => S.dateGen === dateGen && S.ts?.tiles.get(cell) === tile;
    let failure: unknown;
    let isMissing = false;
    const isOvertaken = () => tile.fieldRequest !== request || !isHere() || isStale(failure);
    /** Wanted for as long as the cell wishes for `wished`, which it may stand in for. */
    const read = async (index: ProductIndex | null | undefined, wished = index) => {
      if (!wished || !index?.cellSet?.has(cell)) return null;
      const alive = fieldReadAlive(tile, env.fieldKey(wished, cell), isHere);
      return env.loadField(index, cell, { alive }).catch((error: unknown) => {
        if ((error as { status?: number }).status === 404) isMissing = true;
        else failure = error;
        return null;
      });
    };
    const [day, base] = await Promise.all([read(indexA), read(baseIndex)]);
    if (isOvertaken()) return;
    if (isMissing && S.ix) {
      // What the day has besides, if anything.
      const { fine, coarse, pfine, pcoarse } = S.ix;
      const otherA = env.pickField(fine, coarse, indexA === fine, cell);
      const otherB = env.pickField(pfine, pcoarse, indexB === pfine, cell);
      return applyField(tile, otherA, otherB, dateGen);
    }
    if (day && isEnough(day, base)) {
      bind(tile, day, base);
      return;
    }
    // Without a network, the device may have the 120 m snow of an earlier, farther view.
    const other = indexA === S.ix?.fine && !tile.hasSnow ? S.ix : null;
    const [far, farBase] = await Promise.all([
      read(other?.coarse, indexA),
      read(baseIndex && other?.pcoarse, baseIndex),
    ]);
    if (isOvertaken()) return;
    if (far && isEnough(far, farBase)) bind(tile, far, farBase);
    // With a base of the other kind, the cell counts as waiting only while something better may come.
    else if (day && !tile.hasSnow) bind(tile, day, failure ? null : base);
    tile.fieldError = failure;
  };
}
