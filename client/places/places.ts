// Named places: their files, their names on the map, and showing one.

import { viewQuery } from '../core/address/urlstate.ts';
import { t } from '../core/language/i18n.ts';
import { fetchJSON } from '../core/net/fetches.ts';
import { failWords, whenOnline } from '../core/net/netcache.ts';
import { untilAnswered } from '../core/net/until-answered.ts';
import { REGIONS, type RegionId } from '../geo/regions.ts';
import type { PlaceRow, Places } from '../map/ports/places.ts';
import { readHuts } from './files/hut-places.ts';
import { createRangeFiles, type ReadFile } from './files/range-files.ts';
import { createSearchIndex, lastResort } from './files/search-index.ts';
import { isOnAxis } from './labels/label.ts';
import { createMapNames } from './map-names.ts';
import { isPlaceLabel } from './names/place-names.ts';
import { hutPoints, resolvePlace } from './navigation/slugs.ts';
import type { PlaceParts, PlacesHost } from './places-host.ts';
import { isTown } from './search/tour-rows.ts';
import { createFlyThere } from './show/fly-there.ts';
import { createNotFound, type ShowNothingFound } from './show/not-found.ts';
import { createShowPlace } from './show/show-place.ts';
import type { TiledPlaces } from './tiles/region-places.ts';

/**
 * A finger is less exact than a mouse, so a touch may miss a name by more.
 */
const TOUCH_PAD_PX = 9;
const MOUSE_PAD_PX = 5;
const CARD_KINDS = ['peak', 'town', 'village'];

export interface PlacesShare {
  readonly places: Places;
  readonly regionPlaces: TiledPlaces;
  /** Opens a place that somebody picked. */
  goToPlace(place: PlaceRow): void;
  /** Lights the open place's name; null: none is open. */
  highlightPlace(place: PlaceRow | null): void;
  showNothingFound: ShowNothingFound;
  /** The ski pass has changed. */
  applyPassToLabels(): void;
}

/** Builds of the page below the site's root read the squares that the site itself has. */
const tileRoot = () => (/^\/(beta\d*|tours)\//.test(location.pathname) ? '..' : '.');

/**
 * Builds the parts around one set of range files, which the search index and the names on the map
 * share. `failure` and `areHutsMissing` live here too, as loading sets them and later answers
 * depend on them.
 */
export function createPlaces(ctx: PlacesHost, parts: PlaceParts): PlacesShare {
  const { S, env, neighbours, runtime } = ctx;
  /** Of the last file that did not come. */
  let failure: unknown;
  // Notes the error and throws it on, so that callers still see the failure while `missingWords`
  // and `useRegionPlaces` can tell its reason later. The names on the map read with plain
  // `fetchJSON` and leave `failure` as it is.
  const read: ReadFile = async (url, label) => {
    try {
      return await fetchJSON(url, label);
    } catch (error) {
      failure = error;
      throw error;
    }
  };
  const files = createRangeFiles(read);
  const index = createSearchIndex({
    files,
    read,
    root: ctx.roots.SITE,
    // Both are functions so that each use sees the search and the range of that moment, not those
    // at creation.
    search: () => neighbours.search,
    region: () => S.region?.id,
  });
  const root = tileRoot();
  const names = createMapNames(ctx, { read: fetchJSON, files, tileRoot: root });
  const { addRegionLabels, regionPlaces } = names;
  const flyThere = createFlyThere(ctx);
  const showPlace = createShowPlace(ctx, names, parts, flyThere);
  let areHutsMissing = false;
  ctx.news.range.on('labels', () => {
    // Behind the loading screen nobody reads them, and their file comes right after it.
    if (!S.isCovered) addRegionLabels();
  });

  /** Of the range on the screen; before the first, the one that the address names. */
  function currentRegionId(): RegionId {
    const named = viewQuery().get('region') ?? '';
    // `hasOwn` keeps inherited names out: "constructor" in the address gives alps, not a property
    // of every object.
    return S.region?.id ?? (Object.hasOwn(REGIONS, named) ? (named as RegionId) : 'alps');
  }

  /** The names of the range on the screen are those of its file, as soon as that is there. */
  function followFiles(): void {
    const rows = S.region && files.loaded(S.region.id);
    // Compared by identity: rows that already are the base on the screen need no new labels, so
    // this may be called after any load.
    if (rows && rows !== S.placesBase) addRegionLabels();
  }

  const readBase = (id: RegionId) => files.fetchRegionBase(id).then(followFiles);

  /** For as long as the range is on the screen. */
  async function useRegionPlaces(id: RegionId): Promise<void> {
    const read = async () => {
      await readBase(id);
      // `readBase` can settle although parts of the range are still missing. Throwing makes
      // `untilAnswered` count that as a failed try.
      if (!files.isWhole(id)) throw failure;
    };
    const failed = (error: unknown) => console.warn(`the ${id} place file did not load`, error);
    // Turns false once another range is on the screen, so that this one is no longer asked for.
    const isWanted = () => currentRegionId() === id;
    // Callers may leave this promise unawaited, so a rejection has to end here.
    await untilAnswered(read, { clock: runtime, isWanted, failed }).catch(() => {});
  }

  function goToPlace(place: PlaceRow): void {
    neighbours.placeNav.push(place);
    void showPlace(place);
  }

  whenOnline(() => regionPlaces.retry());

  // Missing huts count as well: while this is false, `resolvePlace` takes no name that merely
  // resembles the slug, since the right place may be among the missing.
  const isIndexComplete = () => index.isComplete() && !areHutsMissing;
  const resolve: Places['resolvePlace'] = (rows, slug) =>
    resolvePlace(rows, slug, { isComplete: isIndexComplete() });

  const places: Places = {
    labelPlaceAt(x, y, touch) {
      const label = env.labels.hitTest(x, y, touch ? TOUCH_PAD_PX : MOUSE_PAD_PX);
      if (!label || !isPlaceLabel(label)) return null;
      const { place, pass = null } = label;
      const isKnown = place.wd || isTown(place);
      // A ski area needs a pass verdict, anything else both `wd` or town rank and a listed kind. A
      // hut with `wd` therefore gets no card.
      const hasCard = place.kind === 'ski' ? pass : isKnown && CARD_KINDS.includes(place.kind);
      return {
        place,
        isLettered: isOnAxis(label),
        openCard: hasCard ? () => parts.openCard(place, pass) : null,
      };
    },

    async loadSearchIndex({ all, region = currentRegionId() } = {}) {
      const rows = await index.loadSearchIndex({ all, region });
      // The index may just have brought the file of the range on the screen, whose names then
      // belong on the map.
      followFiles();
      return rows;
    },

    isIndexComplete,

    missingWords: () =>
      t('Some places could not be loaded ({reason}).', { reason: t(failWords(failure)) }),

    resolvePlace: resolve,

    // Looks in the index first. Only a hut's slug with a fine suffix gives points to read huts
    // around; for any other slug the first answer stands, suggestions included.
    async findPlace(slug, region) {
      const rows = await places.loadSearchIndex({ all: true, region });
      const listed = resolve(rows, slug);
      const points = listed.place ? [] : hutPoints(slug);
      if (!points.length) return listed;
      try {
        const huts = await readHuts(read, root, points);
        // Has to come before the next line, as `resolve` reads it through `isIndexComplete`.
        areHutsMissing = false;
        return resolve([...rows, ...huts], slug);
      } catch (error) {
        console.warn('the huts did not load for the address', error);
        // Stays set until a later read of huts succeeds, and makes `resolve` stricter for every
        // slug until then. This call still answers with what the index gave.
        areHutsMissing = true;
        return listed;
      }
    },

    async loadPlaces() {
      const id = currentRegionId();
      // A failure is only logged, so that the steps below still run and the search gets its last
      // resort.
      await readBase(id).catch((error: unknown) =>
        console.warn('place index unavailable, using the built-in list', error),
      );
      if (S.region && !files.loaded(S.region.id)) addRegionLabels();
      // Asked again, since the range may have changed during the wait.
      const region = currentRegionId();
      // Only an empty search is filled, so that a fuller index that came meanwhile is not
      // replaced.
      if (!neighbours.search.items.length) {
        neighbours.search.setRegionIndex(region, lastResort(files.loaded(region), region));
      }
      // Not awaited: the further tries may take long, and the start must not hang on them.
      if (!files.isWhole(region)) void useRegionPlaces(region);
      regionPlaces.start();
      void names.loadCurated();
    },

    useRegionPlaces,
    flyThere,
    showPlace,

    setLabelGroupOff: names.setLabelGroupOff,
  };

  return {
    places,
    regionPlaces,
    goToPlace,
    highlightPlace: names.highlightPlace,
    showNothingFound: createNotFound(ctx.$('urlBanner'), runtime, goToPlace),
    applyPassToLabels: names.applyPassToLabels,
  };
}
