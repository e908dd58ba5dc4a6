// Which days a start without a network can show: the forecast reaches further than the snow that was read.
import type { DayRow } from '../../forecast/records.ts';
import { FIELD_STORE } from '../../sw/store-names.ts';
import { dayOf } from '../../sw/stored-kinds.ts';

export interface PageNow {
  /** The day that the list in force calls today. */
  readonly listDay: string;
  /** Under the view. */
  readonly cell: string;
}

/** Later days than the list's own were read ahead around some place, and count for that place alone. */
export function daysWithSnow(
  urls: Iterable<string>,
  { listDay, cell }: PageNow,
): ReadonlySet<string> {
  const days = new Set<string>();
  for (const url of urls) {
    const day = dayOf(url);
    if (day && (day <= listDay || url.includes(cell))) days.add(day);
  }
  return days;
}

/** Nothing in a browser that keeps none. */
async function filesInBrowser(): Promise<readonly string[]> {
  try {
    const store = await globalThis.caches.open(FIELD_STORE);
    return (await store.keys()).map(({ url }) => url);
  } catch {
    return [];
  }
}

/** The calendar with nothing on all other days; as it is on a device without any snow. `copies` are a phone's. */
export async function rowsOnDevice(
  rows: readonly DayRow[],
  copies: Iterable<string> | null,
  page: PageNow,
): Promise<readonly DayRow[]> {
  const dates = daysWithSnow(copies ?? (await filesInBrowser()), page);
  return dates.size ? rows.map((row) => ({ ...row, any: row.any && dates.has(row.date) })) : rows;
}
