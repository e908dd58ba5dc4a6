// The indexes of the shown day, and of the day that a change is counted from.
import type { DayRow, ProductEntry } from '../../core/forecast-data.ts';
import type { CellStore } from '../../ground/cell-store.ts';
import { SnowTiles } from '../../merc/snow/snow-tiles.ts';
import type { DayIndexes } from '../app-state.ts';
import type { MapEnv } from '../env.ts';

export interface ReadDay {
  readonly row: DayRow | null;
  readonly ix: DayIndexes;
  /** Why indexes of the shown day are missing. */
  readonly errors: readonly unknown[];
}

function showReadyMade(
  store: CellStore,
  dataRoot: string | null,
  row: DayRow | null,
  base: DayRow | null,
): void {
  if (!(store.snowTiles instanceof SnowTiles)) return;
  // Snow that stations have corrected has no ready-made pictures.
  const published = (day: DayRow | null) =>
    day?.fine && !day.fine.root
      ? SnowTiles.dayOf(dataRoot ?? undefined, day.date, day.fine.run)
      : null;
  store.snowTiles.setDays(published(row), published(base));
}

/** What cannot be read is null. `isFirst`: the loading screen waits for it. */
export async function readDay(env: MapEnv, store: CellStore, isFirst: boolean): Promise<ReadDay> {
  const { S, QUALITY } = env;
  const row = env.row();
  const base = env.prevRowOf(S.dateIdx, S.since);
  const isChange = S.layer === 'powder';
  showReadyMade(store, S.dataRoot, row, isChange ? base : null);
  if (!isChange && !isFirst && !QUALITY.slowNet) {
    // For a later change of layer or day.
    for (const entry of [base?.fine, base?.coarse]) {
      env.loadIndex(entry, { silent: true }).catch(() => {});
    }
  }
  const errors: unknown[] = [];
  const read = (entry: ProductEntry | undefined, failed?: (error: unknown) => void) =>
    env.loadIndex(entry).catch((error: unknown) => {
      failed?.(error);
      return null;
    });
  const note = (error: unknown) => errors.push(error);
  const [fine, coarse, pfine, pcoarse] = await Promise.all([
    read(row?.fine, note),
    read(row?.coarse, note),
    isChange ? read(base?.fine) : null,
    isChange ? read(base?.coarse) : null,
  ]);
  return { row, ix: { fine, coarse, pfine, pcoarse }, errors };
}
