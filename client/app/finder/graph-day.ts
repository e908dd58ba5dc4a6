// The day of the network's tours as the finder asks for it: by their ranges.
import { isRecord } from '../../core/foreign-json.ts';
import { addressOf } from '../../core/published.ts';
import { ABSENT } from '../../finder/core/day-records.ts';
import type { GraphDayReader } from '../../finder/panel/finder-parts.ts';
import type { PlaceData } from '../../finder/places/place-data.ts';
import { REGIONS } from '../../geo/regions.ts';

export function createGraphDay(
  data: PlaceData,
  /** Where a range's network lies. */
  folderOf: (region: string) => string,
): GraphDayReader {
  const folders = Object.keys(REGIONS).map(folderOf);
  const rankingOf = (date: string) => data.files.get(addressOf('ranking', `${date}/all`));

  return {
    load: (date, regions) =>
      Promise.all([
        data.loadDayIndex(date),
        ...regions.map((region) => data.loadDay(folderOf(region), date)),
      ]),

    snowDays(date) {
      const ranking = rankingOf(date);
      const fields = isRecord(ranking) ? ranking.fields : null;
      return Array.isArray(fields) && fields.includes('new3_cm') ? 3 : 5;
    },

    has: (date) => folders.some((folder) => data.dayNow(folder, date)),
    hasFailed: (date) => folders.some((folder) => data.hasDayFailed(folder, date)),
    retry: data.retry,

    index: data.dayIndex,

    get(date, { tid, region }) {
      // Alone, a network's own day has tours that the ranking takes off the list.
      if (rankingOf(date) === undefined) return undefined;
      const folder = folderOf(region);
      const table = data.dayNow(folder, date);
      const record = table?.get(String(tid));
      if (record || !data.isDayWhole(folder, date)) return record;
      // A day without any list lists nobody, so nobody is missing from it.
      return table && ABSENT;
    },
  };
}
