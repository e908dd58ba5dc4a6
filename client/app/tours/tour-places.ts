// The pages of places and connections in the tours' network: where their code comes in.
import { loadModule } from '../../core/load-module.ts';
import { loadOnce } from '../../core/load-once.ts';
import { missingPart } from '../../core/missing-part.ts';
import { fetchJSON, type ReadMeta } from '../../core/net/fetches.ts';
import { whileSeen } from '../../core/while-seen.ts';
import { tourgraphRegion } from '../../extras/graph/graph-files.ts';
import { hutGraphIds } from '../../extras/graph/hut-places.ts';
import { sharing } from '../../extras/graph/shared-reads.ts';
import { readLink } from '../../finder/places/page-link.ts';
import type { PlacePages } from '../../finder/places/place-pages.ts';
import type { TourOpener, TourPlaces } from '../../finder/places/tour-places.ts';
import { regionOfLon } from '../../geo/regions.ts';
import type { Places } from '../../map/ports/places.ts';
import type { LoadBulletin } from '../avalanche/bulletin-door.ts';
import type { ShellContext } from '../shell-context.ts';

/** Files of the shown day that are due are looked for so often. */
const LOOK_MS = 60_000;
/** Metres from the camera to a tour's start that can't be shown otherwise, and to a linked place. */
const START_M = 6000;
const PLACE_M = 8000;

export function createTourPlaces(ctx: ShellContext, loadBulletin: LoadBulletin): TourPlaces {
  const { env, neighbours, roots, runtime } = ctx;
  const flyThere: Places['flyThere'] = (...place) => neighbours.places.flyThere(...place);
  let openTour: TourOpener = async () => false;
  let made: PlacePages | null = null;

  const data = loadOnce(async () => {
    const { createPlaceData } = await loadModule(() => import('../../finder/places/place-data.ts'));
    const readNew = (url: string, meta?: ReadMeta) =>
      fetchJSON(url, 'ski tours', { cache: 'no-cache', meta });
    const read = sharing((url) => readNew(url));
    const known = createPlaceData({
      read: (path) => read(`${roots.SITE}/${path}`),
      readNew: (path, meta) => readNew(`${roots.SITE}/${path}`, meta),
      nowMs: runtime.nowMs,
      bulletin: loadBulletin,
    });
    const lookForNews = () => known.dayFiles.keepNew(env.row()?.date ?? '');
    whileSeen(LOOK_MS, lookForNews, { clock: runtime });
    // The phone app answers from its copies, and looks on the network after that.
    window.addEventListener('velmora:offline-fresh', (event) =>
      known.dayFiles.outdate((event as CustomEvent<{ readonly url: string }>).detail.url),
    );
    return known;
  });

  const load = loadOnce(async () => {
    const [{ createTourPlaceHost }, read] = await Promise.all([
      loadModule(() => import('./tour-place-host.ts')),
      data(),
    ]);
    made = createTourPlaceHost(ctx, {
      data: read,
      openTour: (tour, folder) => void places.openGraphTour(tour, folder),
    });
    return made;
  });

  async function pages(run: (loaded: PlacePages) => Promise<boolean>): Promise<boolean> {
    let loaded: PlacePages;
    try {
      loaded = await load();
    } catch (error) {
      console.warn('the pages of tour places', error);
      env.toast(missingPart(ctx.S));
      return false;
    }
    return run(loaded);
  }

  const places: TourPlaces = {
    data,
    get place() {
      return made?.place ?? null;
    },
    openPlacePage: (...page) => pages((loaded) => loaded.openPlacePage(...page)),
    openConnectionPage: (...page) => pages((loaded) => loaded.openConnectionPage(...page)),

    async hutTours(hut) {
      const region = tourgraphRegion(regionOfLon(hut.lon));
      const id = region && (await (await data()).findPlace(region, hutGraphIds(hut)));
      if (!id) return null;
      return () => {
        neighbours.mapOv.closeCard();
        void places.openPlacePage(id, { region });
      };
    },

    setTourOpener(open) {
      openTour = open;
    },

    async openGraphTour(tour, folder) {
      const isShown = await openTour(tour, folder).catch((error: unknown) => {
        console.warn('a tour of the network', error);
        return false;
      });
      if (!isShown) void flyThere(tour.lon, tour.lat, { dist: START_M });
      return isShown;
    },

    async openNamed(id, linked) {
      const link = readLink(id);
      if (!link) return;
      await pages(async (loaded) => {
        const isOpen = await loaded.openLink(link);
        if (loaded.at && linked.hasCamera === false) {
          void flyThere(...loaded.at, { dist: PLACE_M });
        }
        return isOpen;
      });
    },
  };
  return places;
}
