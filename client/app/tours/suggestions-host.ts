// What the shell does for the suggested tours.
import { whenOnline } from '../../core/net/netcache.ts';
import { readServices } from '../../core/services.ts';
import { tourgraphRegion } from '../../extras/graph/graph-files.ts';
import { checkOf } from '../../finder/core/day-check.ts';
import {
  createSuggestedTours,
  type SuggestedToursPanel,
} from '../../finder/suggestions/suggested-tours.ts';
import { regionOfLon } from '../../geo/regions.ts';
import { loadWiki } from '../../places/card/wiki-load.ts';
import { chosenDay } from '../days/new-forecast.ts';
import type { ShellContext } from '../shell-context.ts';
import { asShared } from './search-rows.ts';
import type { TourDoor } from './tour-door.ts';

/** While the map moves. */
const TICK_MS = 1000;
/** Metres from a valley that only the groups know. */
const VALLEY_M = 12_000;

/**
 * Empty where the longitude's region has no tour graph.
 */
const folderAt = (lon: number) => tourgraphRegion(regionOfLon(lon)) ?? '';

export function createSuggestionsHost(ctx: ShellContext, tours: TourDoor): SuggestedToursPanel {
  const { $, S, map, neighbours, news, runtime } = ctx;
  const { tourPlaces } = neighbours;

  const panel: SuggestedToursPanel = createSuggestedTours({
    panel: $('suggestPanel'),
    clock: runtime,
    // Null when the chosen day has no row, as before a forecast is there.
    date: () => S.rows[chosenDay(ctx)]?.date ?? null,
    geo() {
      const { x, z } = map.controls.target;
      return S.frame?.toGeo(x, z) ?? null;
    },

    async source([lon], date) {
      const folder = folderAt(lon);
      const data = await tourPlaces.data();
      // The await above comes first, so the panel constant is assigned by now even if this source
      // is asked while the panel is being made.
      data.followDay(panel.renew);
      const [rows, day, index] = await Promise.all([
        data.loadGraphRows(folder),
        data.loadDay(folder, date),
        data.loadDayIndex(date),
      ]);
      // Read after the wait, so places that arrived meanwhile count; with none yet the list is
      // empty.
      const valleys = (S.places ?? []).filter(({ kind }) => kind === 'valley');
      return {
        rows,
        day,
        valleys,
        isPartial: data.hasFailed(folder),
        isDayPartial: data.hasDayFailed(folder, date),
        isChecked: checkOf(index) !== null,
      };
    },

    // Goes through the door, which loads the code for shared tours at the first call. Tours
    // without a noted start come out with a null place.
    publishedTours: async () => asShared(await (await tours.published()).sharedTours()),
    ...(readServices().encyclopedia && { loadWiki }),

    more: () => void neighbours.openTourFinder({ text: '', scope: 'screen', sort: 'best' }),
    onClose: () => neighbours.mapOv.set('suggest', false),
    async openPublishedTour(slug) {
      await (await tours.published()).openPublishedTour(slug);
    },

    // Here tours are the group's own and hide the door of that name. The folder follows the
    // group's best tour, not the place, and only a valley group hands its tours to the page.
    openPlace(group, place, tours) {
      const { lon } = group.best;
      if (place.synthetic) map.flyTo(place.lon, place.lat, { dist: VALLEY_M });
      const valley = group.kind === 'valley' ? { valley: place, tours } : {};
      void tourPlaces.openPlacePage(place.id, { region: folderAt(lon), ...valley });
    },
    openTour: (tour) => void tourPlaces.openGraphTour(tour, folderAt(tour.lon)),
  });

  // At most one tick is waiting: frames at 0, 16 and 900 ms give a single tick at about 1000 ms,
  // and the next frame after it starts another wait.
  let isDue = false;
  map.view.onFrame(() => {
    if (isDue) return;
    isDue = true;
    runtime.after(TICK_MS, () => {
      isDue = false;
      panel.tick();
    });
  });
  news.day.on('suggestions', panel.tick);
  whenOnline(panel.retry);
  return panel;
}
