// The day of the network's tours as the finder asks for it: by their ranges.
import { isRecord } from '../../core/foreign-json.ts';
import { addressOf } from '../../core/published.ts';
import { ABSENT, type DayTable } from '../../finder/core/day-records.ts';
import type { TourDayAnswer } from '../../finder/core/tour-day.ts';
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
  const rankingOf = (date: string) => data.files.get(addressOf('ranking', `${date}/all`));

  return {
    load: (date, wanted) =>
      Promise.all([
        data.loadDayIndex(date),
        ...wanted.map((region) => data.loadDay(folderOf(region), date)),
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

    on(date) {
      // Alone, a network's own day has tours that the ranking takes off the list.
      if (rankingOf(date) === undefined) return () => undefined;
      const days = new Map<string, { table: DayTable | null; missing: TourDayAnswer }>();
      for (const region of regions) {
        const folder = folderOf(region);
        const table = data.dayNow(folder, date);
        // A day without any list lists nobody, so nobody is missing from it.
        const missing = data.isDayWhole(folder, date) ? table && ABSENT : undefined;
        days.set(region, { table, missing });
      }
      return ({ tid, region }) => {
        const day = days.get(region);
        return day?.table?.get(String(tid)) ?? day?.missing;
      };
    },
  };
}
