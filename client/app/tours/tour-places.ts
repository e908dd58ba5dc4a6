// The pages of places and connections in the tours' network: where their code comes in, and how the address and the
// browser's history lead to them.
import { commitUrl, stateUrl, urlState } from '../../core/address/urlstate.ts';
import { loadModule } from '../../core/load-module.ts';
import { loadOnce } from '../../core/load-once.ts';
import { missingPart } from '../../core/missing-part.ts';
import { fetchJSON } from '../../core/net/fetches.ts';
import { tourgraphRegion } from '../../extras/graph/graph-files.ts';
import { hutGraphIds } from '../../extras/graph/hut-places.ts';
import { sharing } from '../../extras/graph/shared-reads.ts';
import { type PageLink, readLink, writeLink } from '../../finder/places/page-link.ts';
import type { PlacePages } from '../../finder/places/place-pages.ts';
import type { TourOpener, TourPlaces } from '../../finder/places/tour-places.ts';
import { regionOfLon } from '../../geo/regions.ts';
import type { LoadBulletin } from '../avalanche/bulletin-door.ts';
import { addOverlayEntry } from '../sheets/overlay-entry.ts';
import type { ShellContext } from '../shell-context.ts';

/** The address's key for the page that is open. */
const KEY = 'page';
/** Metres from the camera to a tour's start that can't be shown otherwise, and to a linked place. */
const START_M = 6000;
const PLACE_M = 8000;

const linkNow = (): PageLink | null => readLink(new URLSearchParams(location.search).get(KEY));

function writeNow(link: PageLink | null): void {
  const address = stateUrl();
  if (link) address.searchParams.set(KEY, writeLink(link));
  else address.searchParams.delete(KEY);
  commitUrl(address);
}

/** `ready`: the first picture stands. */
export function createTourPlaces(
  ctx: ShellContext,
  ready: Promise<unknown>,
  loadBulletin: LoadBulletin,
): TourPlaces {
  const { env, map, neighbours, overlays, roots, runtime } = ctx;
  let openTour: TourOpener = async () => false;
  /** Null while no page shows. */
  let shown: PageLink | null = null;

  const data = loadOnce(async () => {
    const { createPlaceData } = await loadModule(() => import('../../finder/places/place-data.ts'));
    const read = sharing((url) => fetchJSON(url, 'ski tours', { cache: 'no-cache' }));
    return createPlaceData({
      read: (path) => read(`${roots.SITE}/${path}`),
      nowMs: runtime.nowMs,
      bulletin: loadBulletin,
    });
  });

  const load = loadOnce(async () => {
    const [{ createTourPlaceHost }, read] = await Promise.all([
      loadModule(() => import('./tour-place-host.ts')),
      data(),
    ]);
    return createTourPlaceHost(ctx, {
      data: read,
      openTour: (tour, folder) => void places.openGraphTour(tour, folder),
      opening(link) {
        shown = link;
        nameInAddress();
      },
      closed,
    });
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

  /** A page that was opened from another one has an entry on top of that one's, so that a step back leads there. */
  function nameInAddress(): void {
    if (!shown || !overlays.entry || overlays.backPending) return;
    const named = linkNow();
    if (named && writeLink(named) === writeLink(shown)) return;
    if (named) addOverlayEntry(overlays, history);
    writeNow(shown);
  }

  /** What took the panel's place has an entry of its own too. */
  function closed(): void {
    shown = null;
    queueMicrotask(() => {
      if (overlays.open.size === 0 || !overlays.entry || shown || !linkNow()) return;
      addOverlayEntry(overlays, history);
      writeNow(null);
    });
  }

  /** The panel puts the link into an entry of its own. */
  async function openLinked(link: PageLink): Promise<void> {
    const hasView = urlState.hasCamera();
    await ready;
    if (linkNow()) writeNow(null);
    await pages(async (loaded) => {
      const isOpen = await loaded.openLink(link);
      if (loaded.at && !hasView) map.flyTo(...loaded.at, { dist: PLACE_M });
      return isOpen;
    });
  }

  const places: TourPlaces = {
    data,
    openPlacePage: (...page) => pages((loaded) => loaded.openPlacePage(...page)),
    openConnectionPage: (...page) => pages((loaded) => loaded.openConnectionPage(...page)),

    async openHutTours(hut) {
      const region = tourgraphRegion(regionOfLon(hut.lon));
      const ids = hutGraphIds(hut);
      if (!region || !ids.length) return false;
      neighbours.mapOv.closeCard();
      return pages(async (loaded) => {
        const read = await data();
        const entries = await Promise.all(ids.map((id) => read.loadPlace(region, id)));
        const known = ids.find((_, i) => entries[i]) ?? (ids[0] as string);
        return loaded.openPlacePage(known, { region });
      });
    },

    setTourOpener(open) {
      openTour = open;
    },

    async openGraphTour(tour, folder) {
      const isShown = await openTour(tour, folder).catch((error: unknown) => {
        console.warn('a tour of the network', error);
        return false;
      });
      if (!isShown) map.flyTo(tour.lon, tour.lat, { dist: START_M });
      return isShown;
    },

    nameInAddress,

    onPop() {
      const link = linkNow();
      if (!link) return false;
      overlays.entry = true;
      void pages((loaded) => loaded.openLink(link));
      return true;
    },
  };

  const linked = linkNow();
  if (linked) void openLinked(linked);
  return places;
}
