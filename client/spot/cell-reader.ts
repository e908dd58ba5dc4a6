// Reads the snow of one cell on one day, whatever the map shows: quietly, and through the caches that the
// map itself draws from.
import type { DayRow, FieldEntry, ProductEntry } from '../core/forecast-data.ts';
import type { SpotHost } from './host.ts';
import { FINE } from './spot-reading.ts';

/** A failed read is not tried again for so long, and shown as still reading. */
export const ANSWER_RETRY_MS = 15_000;
/** Timers may fire a little before the clock says so. */
export const AFTER_RETRY_MS = ANSWER_RETRY_MS + 50;

const SILENT = { silent: true };

export type CellReader = ReturnType<typeof createCellReader>;

export interface SnowReads extends Pick<SpotHost, 'loadField'> {
  readonly env: Pick<SpotHost['env'], 'loadIndex'>;
}

export function createCellReader({ env, loadField }: SnowReads) {
  /** The preferred product when it has the cell, else the other. */
  async function find(entries: readonly (ProductEntry | undefined)[], cell: string) {
    for (const entry of entries) {
      const index = await env.loadIndex(entry, SILENT);
      if (index?.cellSet?.has(cell)) return index;
    }
    return null;
  }

  /** Null where no product of the day has the cell. Rejects when a read fails. */
  return async (
    { fine, coarse }: Pick<DayRow, 'fine' | 'coarse'>,
    cell: string,
    preferred = FINE,
  ): Promise<FieldEntry | null> => {
    const index = await find(preferred === FINE ? [fine, coarse] : [coarse, fine], cell);
    return index && loadField(index, cell, SILENT);
  };
}
