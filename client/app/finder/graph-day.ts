// The day of the network's tours as the finder asks for it: by their ranges.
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

    hasFailed: (date) => folders.some((folder) => data.hasDayFailed(folder, date)),
    retry: data.retry,

    index: data.dayIndex,

    on(date) {
      const days = new Map(regions.map((region) => [region, data.dayNow(folderOf(region), date)]));
      return ({ tid, region }) => days.get(region)?.get(String(tid));
    },
  };
}
