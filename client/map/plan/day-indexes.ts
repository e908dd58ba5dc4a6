// The indexes of the shown day, and of the day that a change is counted from.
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
 * Why cells have no snow that should be there. Without a network that of what one looks at is enough: there may be no
 * more of it on the device.
 */
export function unreadSnow(
  { tiles }: Pick<CellStore, 'tiles'>,
  lookedAt: CellTile | null,
  isOffline: boolean,
): readonly unknown[] {
  if (isOffline && lookedAt?.fieldA) return [];
  return [...tiles.values()].flatMap(({ fieldError }) => fieldError ?? []);
}

/** Which of a day's snow, as its indexes list it for the map's cells, the server is known to lack. */
export function missingSnow(
  { hasField }: Pick<MapEnv, 'hasField'>,
  { tiles }: Pick<CellStore, 'tiles'>,
  products: readonly (ProductIndex | null)[],
): 'none' | 'some' | 'all' {
  let [hasSome, lacksSome] = [false, false];
  for (const cell of tiles.keys()) {
    for (const index of products) {
      if (hasField(index, cell)) hasSome = true;
      else if (index?.cellSet?.has(cell)) lacksSome = true;
    }
  }
  if (!lacksSome) return 'none';
  return hasSome ? 'some' : 'all';
}

/** What cannot be read is null. `isFirst`: the loading screen waits for it. */
export async function readDay(env: MapEnv, store: CellStore, isFirst: boolean): Promise<ReadDay> {
  const { S, QUALITY } = env;
  const row = env.row();
  const base = env.prevRowOf(S.dateIdx, S.since);
  const isChange = S.layer === 'powder';
  store.snowTiles?.showDays(S.dataRoot, row, isChange ? base : null);
  if (!isChange && !isFirst && !QUALITY.slowNet) {
    // For a later change of layer or day.
    for (const entry of [base?.fine, base?.coarse]) {
      env.loadIndex(entry, { silent: true }).catch(() => {});
    }
  }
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
    isChange ? read(base?.fine, baseErrors) : null,
    isChange ? read(base?.coarse, baseErrors) : null,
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
