// Which days a start without a network can show: the forecast reaches further than the snow that was read.
import type { DayRow } from '../../forecast/records.ts';
import { FIELD_STORE } from '../../sw/store-names.ts';
import { dayOf } from '../../sw/stored-kinds.ts';

/** Days read ahead are there in part only, and those with little snow count as none. */
export function daysWithSnow(urls: Iterable<string>): ReadonlySet<string> {
  const files = new Map<string, number>();
  for (const url of urls) {
    const date = dayOf(url);
    if (date) files.set(date, (files.get(date) ?? 0) + 1);
  }
  const most = Math.max(0, ...files.values());
  return new Set([...files.keys()].filter((date) => 2 * (files.get(date) ?? 0) >= most));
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
): Promise<readonly DayRow[]> {
  const dates = daysWithSnow(copies ?? (await filesInBrowser()));
  return dates.size ? rows.map((row) => ({ ...row, any: row.any && dates.has(row.date) })) : rows;
}
