// Puts the search and the places' history into the page.
import { BASE, pathFor, pushPath, setNoindex, urlState } from '../../core/address/urlstate.ts';
import { t } from '../../core/language/i18n.ts';
import { loadModule } from '../../core/load-module.ts';
import { whenOnline } from '../../core/net/netcache.ts';
import { REGIONS, regionOfLon } from '../../geo/regions.ts';
import { createPlaceNav } from '../../places/navigation/place-nav.ts';
import type { PlacesShare } from '../../places/places.ts';
import { afterResize, type KeyboardState } from '../../places/search/screen-keyboard.ts';
import {
  createSearchBox,
  type SearchBox,
  type SearchHooks,
} from '../../places/search/search-box.ts';
import { isTour, isTown, type SearchResult } from '../../places/search/tour-rows.ts';
import { openRange } from '../ranges/open-range.ts';
import { addOverlayEntry, BELOW } from '../sheets/overlay-entry.ts';
import type { ShellContext } from '../shell-context.ts';
import type { TourDoor } from '../tours/tour-door.ts';
import type { SearchTours } from './search-tours.ts';
import '../../places/search/search.css';

/**
 * Keeps the CSS variable `--keyboard` at the height that the on-screen keyboard covers, and closes
 * the search when `afterResize` says so. Both happen at a resize of the visual viewport. A browser
 * without `visualViewport` gets neither, so the variable stays unset there.
 */
function followKeyboard({ $, mqPhone }: ShellContext, search: SearchBox): void {
  const seen = window.visualViewport;
  if (!seen) return;
  // Its own sizes, though the same, would have the page laid out at once.
  let state: KeyboardState = { full: innerHeight, width: innerWidth, isUp: false };
  seen.addEventListener('resize', () => {
    const { width, height, scale } = seen;
    // Who has zoomed the page in sees less of it without a keyboard.
    const keyboardPx = Math.max(0, Math.round(innerHeight - height * scale));
    // With an `innerHeight` of 800, a viewport 450 high at scale 1 gives 350px. Zoomed in twice
    // with no keyboard, it is 400 high, and 400 times 2 leaves 0.
    document.documentElement.style.setProperty('--keyboard', `${keyboardPx}px`);
    const { closes, ...next } = afterResize(state, {
      width,
      height,
      isPhone: mqPhone.matches,
      isOpen: search.isOpen,
      hasFocus: document.activeElement === $('searchInput'),
    });
    // Each resize is judged against the sizes of the one before, so the new state has to be kept
    // even when nothing closes.
    state = next;
    if (closes) search.close();
  });
}

/** Metres from a place that has a page of tours. */
const PLACE_M = 8000;

/** The code for tours comes when the search first lists them. */
export function createPlaceSearch(
  ctx: ShellContext,
  { places, goToPlace, highlightPlace, showNothingFound }: PlacesShare,
  tourDoor: () => TourDoor,
) {
  const { $, env, neighbours, overlays } = ctx;
  // `placeNav` is declared further down. The await puts its use off until `createPlaceSearch` has
  // run to its end, and `shorten` then works with the whole index.
  async function readAll(): Promise<void> {
    await places.loadSearchIndex({ all: true });
    placeNav.shorten();
  }
  // Null until `onNeedTours` has run through once. Until then, `open` does nothing for a tour.
  let tours: SearchTours | null = null;

  /** What the map's own sign tells needs no network. */
  function openCard(hut: SearchResult): void {
    ctx.closeSheet('sheetTgPlace');
    goToPlace(hut);
  }

  // The order of the tests counts: tours and ranges are taken out first, then places with a page
  // of tours. Towns, and places that lack a `gid` or a `graphRegion`, fall through to `goToPlace`.
  function open(row: SearchResult): void {
    if (isTour(row)) void tours?.open(row);
    else if (row.kind === 'range') void openRange(ctx, regionOfLon(row.lon));
    // Who looks for a town asks for its snow and weather. Its tours stand in the list below it.
    else if (row.gid && row.graphRegion && !isTown(row)) {
      void places.flyThere(row.lon, row.lat, { dist: PLACE_M });
      // Asked for while the map is still flying, as the flight isn't awaited. Only a hut passes
      // `instead`, which leads to its card; for other kinds the spread of `false` adds nothing.
      void neighbours.tourPlaces.openPlacePage(row.gid, {
        region: row.graphRegion,
        ...(row.kind === 'hut' && { instead: () => openCard(row) }),
      });
    } else goToPlace(row);
  }

  // This very object goes to the search box, and `onNeedTours` writes into it later. It has to
  // stay one object: a copy would not get the hooks for tours.
  const hooks: SearchHooks = {
    panelFocus: ctx.panelFocus,
    regionNames: { alps: t(REGIONS.alps.name), pyrenees: t(REGIONS.pyrenees.name) },
    onOpen() {
      ctx.makeWay();
      neighbours.spot.closeReadout();
      overlays.opened('search');
      document.body.classList.add('search-open');
    },
    // Takes back the last two steps of `onOpen`. What `makeWay` and `closeReadout` did is left as
    // it is.
    onClose() {
      overlays.closed('search');
      document.body.classList.remove('search-open');
    },
    onPick: open,
    onTourFinder(text, place) {
      const around = place && { name: place.name, lon: place.lon, lat: place.lat };
      void neighbours.openTourFinder({ text, place: around });
    },
    async onNeedTours() {
      if (!tours) {
        const { createSearchTours } = await loadModule(() => import('./search-tours.ts'));
        tours = await createSearchTours(ctx, search, tourDoor());
        // Replaces the `areToursMissing` below and adds the other hooks for tours. `onPick` is not
        // among them, so picked rows still go through `open` above.
        Object.assign(hooks, tours);
      }
      // Runs at each call, not just the first: `load` goes again through the sources that could
      // not be read before.
      await tours.load();
    },
    areToursMissing: () => true,
    onNeedAll: readAll,
    isComplete: places.isIndexComplete,
    missingWords: places.missingWords,
  };
  const search = createSearchBox(
    {
      root: $('search'),
      input: $('searchInput'),
      list: $('searchResults'),
      closeBtn: $('searchClose'),
      tourBtn: $('searchTours'),
    },
    hooks,
  );
  for (const id of ['searchBtn', 'ctlSearch'] as const)
    $(id).addEventListener('click', search.open);
  followKeyboard(ctx, search);

  const placeNav = createPlaceNav({
    clock: ctx.runtime,
    // A function, so that the rows are read when they are needed and not as they are at this
    // moment.
    items: () => search.filed,
    isComplete: places.isIndexComplete,
    find: places.findPlace,
    overlays,
    addOverlayEntry: () => addOverlayEntry(overlays, history),
    isBesideLine: () => BELOW.some((id) => overlays.open.has(id)),
    show: places.showPlace,
    closePlace() {
      ctx.closeSheets(BELOW);
      neighbours.mapOv.closeCard({ fromHistory: true });
      highlightPlace(null);
    },
    // Ends the highlight alone, whereas `closePlace` closes the sheets and the card too.
    endGlow: () => highlightPlace(null),
    banner: showNothingFound,
    tellMissing: () => env.toast(places.missingWords()),
    address: { urlState, pushPath, pathFor, setNoindex },
    location,
    base: BASE,
  });
  // Back online, the place is tried again whether or not the search is open; the search reads what
  // it lacks only while it is open.
  whenOnline(() => {
    void placeNav.retry();
    if (search.isOpen) search.readMissing();
  });
  if (ctx.q.has('debug')) Object.assign(globalThis, { __search: search });
  return { search, placeNav };
}
