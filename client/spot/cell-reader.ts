// Reads the snow of one cell on one day, whatever the map shows: quietly, and through the caches that the
// map itself draws from.
import type { DayRow, FieldEntry } from '../forecast/records.ts';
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

export interface CellSnow {
  /** Whether the day has any files: the calendar may list a day whose files are gone. */
  readonly isPublished: boolean;
  /** Null where no product of the day has the cell. */
  readonly field: FieldEntry | null;
}

/** That the server has no such file is an answer, and asking again would bring no other. */
const unlessGone = <Read>(reading: Promise<Read>): Promise<Read | null> =>
  reading.catch((error: { status?: number }) => {
    if (error.status === 404) return null;
    throw error;
  });

export function createCellReader({ env, loadField }: SnowReads) {
  /** The preferred product's when it has the cell, else the other's. Rejects when a read fails. */
  return async (
    { fine, coarse }: Pick<DayRow, 'fine' | 'coarse'>,
    cell: string,
    preferred = FINE,
  ): Promise<CellSnow> => {
    let isPublished = false;
    for (const entry of preferred === FINE ? [fine, coarse] : [coarse, fine]) {
      const index = await unlessGone(env.loadIndex(entry, SILENT));
      if (!index) continue;
      isPublished = true;
      const field = index.cellSet?.has(cell)
        ? await unlessGone(loadField(index, cell, SILENT))
        : null;
      if (field) return { isPublished, field };
    }
    return { isPublished, field: null };
  };
}
