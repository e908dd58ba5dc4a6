// The indexes of the shown day, and of the day that a change is counted from.
import { isChange } from '../../core/map-layers.ts';
import type { DayRow, ProductEntry, ProductIndex } from '../../forecast/records.ts';
import type { CellStore } from '../../ground/cells/cell-store.ts';
import type { CellTile } from '../../ground/cells/cell-tile.ts';
import type { DayIndexes } from '../app-state.ts';
import type { MapEnv } from '../env.ts';

export interface ReadDay {
  readonly row: DayRow | null;
  /** The day that a change is counted from. */
  readonly base: DayRow | null;
  readonly ix: DayIndexes;
  /** Whether any index came that the layer can be drawn from. */
  readonly hasSnow: boolean;
  /** Why indexes are missing. */
  readonly errors: readonly unknown[];
}

const isMissing = (error: unknown) => (error as { status?: number } | null)?.status === 404;

/**
 * Cells whose snow could not be read. Without a network that of what one looks at is enough: there may be no more of it
 * on the device.
 */
export function unreadCells(
  { tiles }: Pick<CellStore, 'tiles'>,
  lookedAt: CellTile | null,
  isOffline: boolean,
): readonly CellTile[] {
  if (isOffline && lookedAt?.fieldA) return [];
  return [...tiles.values()].filter(({ fieldError }) => fieldError);
}

/**
 * Which of a day's snow, as its indexes list it for the map's cells, the server is known to lack. A day that it lacked
 * stays missing until some of it is drawn: new cells may not have been asked for yet.
 */
export function missingSnow(
  { S, hasField }: Pick<MapEnv, 'S' | 'hasField'>,
  { tiles }: Pick<CellStore, 'tiles'>,
  date: string | undefined,
  products: readonly (ProductIndex | null)[],
  drawn: 'fieldA' | 'fieldB',
): 'none' | 'some' | 'all' {
  const wasMissing = S.badDays.has(date ?? '');
  let [isListed, hasSome, lacksSome] = [false, false, false];
  for (const tile of tiles.values()) {
    for (const index of products) {
      if (!index?.cellSet?.has(tile.cell)) continue;
      isListed = true;
      const isThere = hasField(index, tile.cell);
      if (!isThere) lacksSome = true;
      if (tile[drawn] || (isThere && !wasMissing)) hasSome = true;
    }
  }
  if (isListed && !hasSome) return 'all';
  return lacksSome ? 'some' : 'none';
}

/** What cannot be read is null. */
export async function readDay(env: MapEnv, store: CellStore): Promise<ReadDay> {
  const { S } = env;
  const row = env.row();
  const base = env.prevRowOf();
  const hasBase = isChange(S.layer);
  store.snowTiles?.showDays(S.dataRoot, row, hasBase ? base : null);
  const read = async (entry: ProductEntry | undefined, errors: unknown[]) => {
    const index = await env.loadIndex(entry).catch((error: unknown) => {
      errors.push(error);
      return null;
    });
    if (index?.unread) errors.push(index.unread);
    return index;
  };
  const errors: unknown[] = [];
  const baseErrors: unknown[] = [];
  const [fine, coarse, pfine, pcoarse] = await Promise.all([
    read(row?.fine, errors),
    read(row?.coarse, errors),
    hasBase ? read(base?.fine, baseErrors) : null,
    hasBase ? read(base?.coarse, baseErrors) : null,
  ]);
  // What the server lacks of an earlier day says nothing of this one.
  const passing = baseErrors.filter((error) => !isMissing(error));
  const isWhole = (...of: (ProductIndex | null)[]) => of.some((index) => index && !index.unread);
  return {
    row,
    base,
    ix: { fine, coarse, pfine, pcoarse },
    hasSnow: isWhole(fine, coarse) && (passing.length === 0 || isWhole(pfine, pcoarse)),
    errors: [...errors, ...passing],
  };
}
