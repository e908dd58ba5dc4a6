// The day of the network's tours as the finder asks for it: by their ranges.
import { isRecord } from '../../core/foreign-json.ts';
import { addressOf } from '../../core/published.ts';
import type { GraphDayReader } from '../../finder/panel/finder-parts.ts';
import type { PlaceData } from '../../finder/places/place-data.ts';
import { REGIONS } from '../../geo/regions.ts';

export function createGraphDay(
  data: PlaceData,
  /** Where a range's network lies. */
  folderOf: (region: string) => string,
): GraphDayReader {
  const regions = Object.keys(REGIONS);
  const folders = regions.map(folderOf);

  return {
    load: (date, wanted) =>
      Promise.all([
        data.loadDayIndex(date),
        ...wanted.map((region) => data.loadDay(folderOf(region), date)),
      ]),

    snowDays(date) {
      const ranking = data.files.get(addressOf('ranking', `${date}/all`));
      const fields = isRecord(ranking) ? ranking.fields : null;
      return Array.isArray(fields) && fields.includes('new3_cm') ? 3 : 5;
    },

    has: (date) => folders.some((folder) => data.dayNow(folder, date)),
    hasFailed: (date) => folders.some((folder) => data.hasDayFailed(folder, date)),
    retry: data.retry,

    index: data.dayIndex,

    on(date) {
      const days = new Map(regions.map((region) => [region, data.dayNow(folderOf(region), date)]));
      return ({ tid, region }) => days.get(region)?.get(String(tid));
    },
  };
}
