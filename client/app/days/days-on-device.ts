// The last day of which the device has snow: without a network, the forecast reaches further than that.
import type { DayRow } from '../../forecast/records.ts';
import { FIELD_STORE } from '../../sw/store-names.ts';
import { dayOf } from '../../sw/stored-kinds.ts';

/** Nothing in a browser that keeps none. */
async function filesInBrowser(): Promise<readonly string[]> {
  try {
    const store = await globalThis.caches.open(FIELD_STORE);
    return (await store.keys()).map(({ url }) => url);
  } catch {
    return [];
  }
}

/**
 * Up to today. Any place counts, or the day would change with the view. `copies` are a phone's, and `inHand` is what the
 * page has read: a full device may have kept none of it.
 */
export async function lastDayOnDevice(
  rows: readonly DayRow[],
  copies: Iterable<string> | null,
  inHand: Iterable<string>,
): Promise<string | undefined> {
  const files = [...(copies ?? (await filesInBrowser())), ...inHand];
  // A list of cells comes before any of their snow.
  const days = new Set(files.filter((url) => !url.endsWith('.json')).map(dayOf));
  return rows.findLast(({ date, any, rel }) => any && rel <= 0 && days.has(date))?.date;
}
