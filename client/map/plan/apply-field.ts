// Binds the snow that a cell draws: the shown day's, and for a change that of the day it is counted from.

import { isChange } from '../../core/map-layers.ts';
import { fieldReadAlive } from '../../core/net/downloads.ts';
import { isStale } from '../../core/net/scheduler.ts';
import type { FieldEntry, ProductIndex } from '../../forecast/records.ts';
import type { CellTile } from '../../ground/cells/cell-tile.ts';
import { areAlike } from '../../ground/cells/snow-change.ts';
import type { MapEnv } from '../env.ts';

type Product = ProductIndex | null | undefined;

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

  /**
   * What may serve a cell: the wished snow, else that of both days in 120 m squares, else in 30 m squares. Each pair is
   * picked in its turn, when reading the one before has told what the server lacks.
   */
  function* pairsFor(cell: string, ...wished: Product[]): Generator<Product[]> {
    yield wished;
    if (!S.ix) return;
    const { fine, coarse, pfine, pcoarse } = S.ix;
    for (const isNear of [false, true]) {
      const day = env.pickField(fine, coarse, isNear, cell);
      yield [day, env.pickField(pfine, pcoarse, isNear, cell)];
    }
  }

  return async (tile, indexA, indexB, dateGen) => {
    const { cell } = tile;
    const request = {};
    tile.fieldRequest = request;
    if (!indexA) {
      tile.fieldWish = null;
      tile.setFields(null, null);
      return;
    }
    const baseIndex = isChange(S.layer) ? indexB : undefined;
    const keyA = env.fieldKey(indexA, cell);
    const keyB = baseIndex && env.fieldKey(baseIndex, cell);
    tile.fieldWish = [keyA, keyB];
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
    const lost = new Set<Product>();
    let failure: unknown;
    /** Wanted for as long as the cell wishes for `wished`, which it may stand in for. */
    const read = async (index: Product, wished: string | null | undefined) => {
      if (!index || !wished) return null;
      const alive = fieldReadAlive(tile, wished, isHere);
      return env.loadField(index, cell, { alive }).catch((error: unknown) => {
        lost.add(index);
        if ((error as { status?: number }).status !== 404) failure = error;
        return null;
      });
    };
    for (const [a, b] of pairsFor(cell, indexA, baseIndex)) {
      if (!a || (baseIndex && !b) || lost.has(a) || lost.has(b)) break;
      const [day, base] = await Promise.all([read(a, keyA), read(b, keyB)]);
      if (tile.fieldRequest !== request || !isHere() || isStale(failure)) return;
      if (day && isEnough(day, base)) bind(tile, day, base);
      if (tile.hasSnow) break;
    }
    if (!tile.hasSnow) {
      const day = env.fieldCached(indexA, cell);
      if (day) bind(tile, day, null);
      // What the server lacks is not waited for.
      if (!failure) tile.fieldWish = tile.fieldA && [keyA, null];
    }
    tile.fieldError = failure;
  };
}
