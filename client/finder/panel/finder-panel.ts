// "Find ski tours": all tours that are known, narrowed by name, place and filters, ranked by the shown day.

import { joined } from '../../core/joined.ts';
import { t } from '../../core/language/i18n.ts';
import { onChange as onUnits } from '../../core/language/units.ts';
import { createKeptFiles } from '../../core/net/kept-files.ts';
import { whenOnline } from '../../core/net/netcache.ts';
import { normalizeSearchText } from '../../core/search-text.ts';
import { TG_ROOT, tourgraphRegion } from '../../extras/graph/graph-files.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { RegionId } from '../../geo/regions.ts';
import { loadTourPage } from '../../tour/pages/tour-page.ts';
import { checkOf } from '../core/day-check.ts';
import type { Surroundings } from '../core/finder-filter.ts';
import type { FinderTour } from '../core/finder-tour.ts';
import { type IndexedPlace, placeIndex } from '../core/place-index.ts';
import { toursText } from '../core/texts.ts';
import { isUncheckedHigh } from '../core/tour-day.ts';
import { createTourList } from '../list/tour-list.ts';
import { createTravel, isNear } from '../list/travel.ts';
import { createTourPage } from '../page/tour-page.ts';
import { DIAL_IDS, DIALS } from './dials.ts';
import { DEF, readFilters, writeFilters } from './filter-state.ts';
import type { CloseFinder, FinderParts, OpenFinder, TourFinder } from './finder-parts.ts';
import { createFinderWindow } from './finder-window.ts';
import { listenToKeys } from './keys.ts';
import { createPopoverShell } from './popover-shell.ts';
import { POPS, type PopoverId } from './popovers/popovers.ts';
import type { Search } from './question.ts';
import { createRegionalSnow } from './regional-snow.ts';
import { createTourDangers } from './tour-dangers.ts';
import { createTourSearch } from './tour-search.ts';
import { createTourTables } from './tour-tables.ts';

/** A phone's keyboard would hide the tours. */
const FOCUS_MS = 30;
const NO_FIX_OPENING = 'Location unavailable: showing tours on screen.';
const NO_FIX_CHOSEN = 'Your position is not available: showing the tours on screen.';

/** Builds the window and reads the stored filters when it is first opened. */
export function createTourFinder(parts: FinderParts): TourFinder {
  let panel: ReturnType<typeof build> | undefined;
  return {
    get isOpen() {
      return panel?.isOpen ?? false;
    },
    open(how = {}) {
      panel ??= build(parts);
      panel.open(how);
    },
    close: (how) => panel?.close(how),
    stepBack: () => panel?.stepBack() ?? false,
  };
}

function build(parts: FinderParts) {
  const { runtime } = parts;
  const state = readFilters(runtime.local);
  const search: Search = { text: '', place: null };
  const tables = createTourTables(parts);
  const pages = createKeptFiles({
    read: (key) => tourPage(tourOf(key, tours.loaded) as FinderTour),
    nowMs: runtime.nowMs,
  });
  const dangers = createTourDangers(parts, pages, () => {
    if (!isOpen || !tours.loaded) return;
    const shown = tourOf(selected, tours.loaded);
    // Its line may reach a higher danger than its ends: nobody is led to such a tour first. Who reads on stays there.
    const isLed = !isChosen && scrollers.every(({ scrollTop }) => !scrollTop);
    if (isLed && shown && isUncheckedHigh(tours.dayOf(shown), dangers.now(shown).level)) {
      selected = null;
      void refresh(true);
      return;
    }
    for (const tour of dangers.opened) list.repaint(tour);
    page.render(shown);
  });
  const tours = createTourSearch({ ...parts, view: () => seen }, tables, dangers.now);
  const regionalSnow = createRegionalSnow(parts, () => {
    const view = parts.view();
    return tours.found.around ?? (view && [view.lon, view.lat]);
  });
  let isOpen = false;
  let me: LonLat | null = null;
  /** The device was asked where it is, and could not tell. */
  let isUnplaced = false;
  /** Key of the tour whose page is beside the list. */
  let selected: string | null = null;
  /** By the reader: else it is the first of the list. */
  let isChosen = false;
  /** Where the map looked when the reader last asked for tours. */
  let seen: Surroundings | null = null;
  /** The day has had something else to tell since then. */
  let isOutdated = false;
  /** How it was when it closed. */
  let left: { readonly isDetail: boolean; readonly scrolledPx: readonly number[] } | null = null;
  /** Those of the tours in `placesOf`: made once somebody looks for one. */
  let places: readonly IndexedPlace[] | null = null;
  let placesOf: unknown = null;
  let isRefreshDue = false;

  const store = () => writeFilters(runtime.local, state);
  const tourOf = (key: string | null, among: readonly FinderTour[] | null = tours.found.tours) =>
    (key !== null && among?.find((tour) => tour.key === key)) || null;

  async function askPosition(): Promise<LonLat | null> {
    me = (await parts.me()) ?? me;
    return me;
  }

  const travel = createTravel({
    position: () => me,
    askPosition,
    day: parts.date,
    tours: () => tours.found.groups.flatMap(({ rows }) => rows.map(({ tour }) => tour)),
    order: state,
    painted() {
      paint();
      renderStatus();
    },
    refresh: () => void refresh(),
    nowMs: runtime.nowMs,
  });

  const view = createFinderWindow({
    nextFrame: runtime.nextFrame,
    close: () => close(),
    phone: parts.phone,
    date: parts.date,
    openFilter(id, opener) {
      popover.toggle(id, opener);
      keepSteps();
    },
    setScope,
    choose(changes) {
      Object.assign(state, changes);
      store();
      void refresh();
    },
    sortBy(sort) {
      if (!travel.sortBy(sort)) return;
      if (sort === 'near' && !me && state.scope !== 'near') {
        void askPosition().then((at) => {
          if (at && isOpen) void refresh();
        });
      }
      store();
      void refresh();
    },
    travel: (mode) => travel.press(mode),
    type(text) {
      search.text = text.trim();
      setDetail(false);
      void refresh();
    },
    resetFilters,
    retry() {
      parts.graphDay.retry();
      void reload();
    },
  });
  const { root, frame, field } = view;
  const scrollers = [view.list, view.page];
  document.body.append(root);

  const travelWords = (tour: FinderTour) => travel.words(tour, me);
  function wordsOf(tour: FinderTour): string {
    const ended = dangers.now(tour).hasEnded && t('bulletin no longer valid');
    return joined(travelWords(tour), tours.objectionTo(tour, state.avy), ended);
  }
  const list = createTourList(view.list, {
    wordsOf,
    resetFilters,
    dropText() {
      dropText();
      void refresh();
    },
    showUnsafe() {
      state.avy = 'warn';
      store();
      void refresh();
    },
    resized: view.fade,
    dayOf: (tour) => ({
      day: tours.dayOf(tour),
      date: parts.date(),
      ...dangers.now(tour),
    }),
    select: (key) => select(key, true),
    openPublished(slug) {
      close({ isForTour: true });
      parts.openPublishedTour(slug);
    },
    lookOnScreen: () => setScope('screen'),
    zoomOut(km) {
      parts.zoomOut(km);
      void refresh();
    },
  });
  const page = createTourPage(view.page, {
    tours: () => tours.loaded ?? [],
    dayOf: tours.dayOf,
    date: parts.date,
    travelWords,
    select: (key) => select(key, false),
    backToList: () => setDetail(false),
    show: parts.show,
    close: () => close({ isForTour: true }),
    toast: parts.toast,
    nowMs: runtime.nowMs,
    dangerOf: dangers.want,
    pages,
    fetchJSON: parts.fetchJSON,
    resized: view.fade,
  });

  function tourPage(tour: FinderTour) {
    if (parts.tourPage) return parts.tourPage(tour);
    const folder = tourgraphRegion(tour.region as RegionId);
    return loadTourPage(tour.tid, parts.fetchJSON, `${TG_ROOT}/${folder}`);
  }

  const popover = createPopoverShell(root, {
    window: frame,
    panelFocus: parts.panelFocus,
    date: parts.date,
    phone: parts.phone,
    closed: store,
    count: () => (tours.loaded ? toursText(tours.found.tours.length) : ''),
    reset(id) {
      resetFilter(id);
      store();
      void refresh();
    },
    mount: (content, body, isCurrent) =>
      content.mount(body, {
        state,
        settle: store,
        parts,
        regionalSnow,
        isOpen: isCurrent,
        pickPlace,
        change(changes) {
          Object.assign(state, changes);
          soon();
        },
        tours: () => tours.loaded,
        found: () => tours.found,
        places: knownPlaces,
        place: search.place,
      }),
  });

  function knownPlaces(): readonly IndexedPlace[] | null {
    const { loaded } = tours;
    if (loaded && placesOf !== loaded) {
      placesOf = loaded;
      places = placeIndex(loaded);
    }
    return places;
  }

  function dropText(): void {
    search.text = '';
    field.value = '';
  }

  function pickPlace(place: NonNullable<Search['place']>): void {
    search.place = place;
    // The map's search hands on what was typed there, and no tour bears a town's name.
    if (normalizeSearchText(place.name).includes(normalizeSearchText(search.text))) dropText();
    state.scope = 'place';
    travel.note = '';
    popover.close(true);
    view.placeButton.focus({ preventScroll: true });
    store();
    void refresh();
  }

  function resetFilter(id: PopoverId): void {
    Object.assign(state, Object.fromEntries(POPS[id].fields.map((name) => [name, DEF[name]])));
    if (id !== 'place') return;
    search.place = null;
    if (state.scope === 'place') setScope('near');
  }

  function resetFilters(): void {
    popover.close(true);
    Object.assign(state, DEF);
    search.place = null;
    dropText();
    setScope('near');
  }

  /**
   * Without a position the finder looks where the map looks. A known one is asked for again: the page may have been open
   * since somebody left home.
   */
  async function findReader(without: () => void): Promise<void> {
    const before = me;
    await askPosition();
    isUnplaced = !me;
    if (!isOpen || (before && me && isNear(before, me))) return;
    // Whoever asked for the way there before the first answer still waits for it.
    if (before) travel.reopen();
    else if (!me && state.scope === 'near') without();
    void refresh();
  }

  function setScope(scope: 'near' | 'screen'): void {
    state.scope = scope;
    travel.note = '';
    store();
    void refresh();
    if (scope !== 'near') return;
    void findReader(() => {
      travel.note = t(NO_FIX_CHOSEN);
      state.scope = 'screen';
      store();
    });
  }

  /** Until a day is known, nobody is told that it is not. */
  function isDayChecked(): boolean {
    const { date, index } = tours.found.day;
    return date === null || checkOf(index) !== null;
  }

  function paint(): void {
    const { mode, asking } = travel;
    // The choice stays for the next time; what is lit is where the listed tours lie.
    const isNearUnknown = state.scope === 'near' && isUnplaced && !me;
    const shown = isNearUnknown ? { ...state, scope: 'screen' as const } : state;
    view.paint(shown, search, { isChecked: isDayChecked(), mode, asking });
  }

  /** Many moves of a slider between two frames ask once. */
  function soon(): void {
    if (isRefreshDue) return;
    isRefreshDue = true;
    runtime.nextFrame(() => {
      isRefreshDue = false;
      void refresh();
    });
  }

  function readShared(): void {
    void parts.publishedTours?.().then(
      (shared) => isOpen && list.setShared(shared),
      () => {},
    );
  }

  function dayChanged(): void {
    isOutdated = true;
    if (!isOpen) return;
    const { date } = tours.found.day;
    if (date !== null && date !== parts.date()) {
      // It was open over night.
      travel.reopen();
      readShared();
    }
    void refresh(true);
  }

  onUnits(dayChanged);

  /** `isNews`: the reader asks nothing else, and there may be another answer. */
  async function refresh(isNews = false): Promise<void> {
    if (!isNews || !seen) seen = parts.view();
    paint();
    if (!tours.loaded) view.showLoading();
    const isNewest = await tours.ask({ state, search, me, minutesTo: travel.minutes });
    if (isNewest) render(isNews);
  }

  async function reload(): Promise<void> {
    if (tables.isCut) await tours.reload();
    if (isOpen) await refresh(true); // the day's conditions may have been cut off as well as the tables
  }
  whenOnline(async () => {
    if (!isOpen) return;
    await reload();
    // What was under way as the network came back may have failed with the old one.
    if (tables.isCut || tours.found.day.isCut) await reload();
  });

  function render(isNews: boolean): void {
    const { groups, around, isOnScreen, nextKm, unsafe } = tours.found;
    isOutdated = false;
    paint();
    // Whoever reads about a tour that the list has dropped stays there.
    if (!tourOf(selected, isNews || isInDetail() ? tours.loaded : undefined)) selected = null;
    if (!selected && !parts.phone()) {
      selected = groups[0]?.rows[0]?.tour.key ?? null;
      isChosen = false;
    }
    const { group } = state;
    list.render({
      groups,
      group,
      selected,
      text: search.text,
      around,
      me,
      isOnScreen,
      isFiltered: isFiltered(),
      nextKm,
      unsafe,
    });
    page.render(tourOf(selected, tours.loaded));
    renderStatus();
    popover.refreshed();
    view.fade();
  }

  const isFiltered = () =>
    DIAL_IDS.some((id) => DIALS[id].isSet(state)) || search.text !== '' || search.place !== null;

  function renderStatus(): void {
    if (!tours.loaded) return;
    const { tours: shown, groups, isWidened, unsafe, unknownSnow, raised, unchecked } = tours.found;
    const { date, isRanked, isCut: isDayCut } = tours.found.day;
    view.showStatus(
      {
        tours: shown.length,
        groups: groups.length,
        scope: state.scope,
        radius: state.radius,
        place: search.place,
        isWidened,
        hasPosition: me !== null,
        hasView: parts.view() !== null,
        date,
        isRanked,
        isChecked: isDayChecked(),
        isCut: tables.isCut,
        isDayCut,
        unsafe,
        unknownSnow,
        raised,
        unchecked,
        unmeasured: shown.filter(({ fun_asp }) => !fun_asp).length,
      },
      isFiltered(),
      tables.isCut && !tours.loaded.length,
      travel.asking ? t('Asking the router…') : travel.note,
    );
  }

  function setDetail(isDetail: boolean): void {
    root.classList.toggle('detail', isDetail);
    keepSteps();
  }

  const isInDetail = () => parts.phone() && root.classList.contains('detail');
  const keepSteps = () => parts.keepSteps(Number(popover.openId !== null) + Number(isInDetail()));

  /** `isOpened`: on a phone its page takes the list's place. */
  function select(key: string, isOpened: boolean): void {
    selected = key;
    isChosen = true;
    list.mark(key);
    // Another way up to the same goal may be one that a filter hides.
    page.render(tourOf(key, tours.loaded));
    if (isOpened) setDetail(true);
    view.fade();
  }

  const keys = listenToKeys({
    root,
    field,
    list: view.list,
    selected: () => selected,
    select: (key) => select(key, false),
    show(key) {
      select(key, false);
      void page.showOnMap();
    },
    drawPage: list.drawPage,
    hasPopover: () => popover.openId !== null,
    escape() {
      if (popover.openId) popover.close();
      else if (root.classList.contains('detail')) setDetail(false);
      else close();
    },
  });
  window.addEventListener('resize', () => {
    if (!isOpen) return;
    view.fade();
    popover.place();
  });

  function show(): void {
    if (isOpen) return;
    isOpen = true;
    root.hidden = false;
    keys.listen();
    parts.onOpen();
  }

  /** Asks nothing else: the map looks at one tour now, and what is on the screen there is another list. */
  function comeBack({ isDetail, scrolledPx }: NonNullable<typeof left>): void {
    show();
    setDetail(isDetail);
    scrollers.forEach((box, i) => {
      box.scrollTop = scrolledPx[i] ?? 0;
    });
    if (!parts.phone()) list.focus();
    if (isOutdated) void refresh(true);
  }

  function open({ text, place, scope, sort, isStepBack }: OpenFinder): void {
    if (isStepBack && left && tours.found.day.date === parts.date()) {
      comeBack(left);
      return;
    }
    if (text !== undefined) search.text = text.trim();
    if (place) search.place = place;
    state.scope = place ? 'place' : (scope ?? state.scope);
    if (state.scope === 'place' && !search.place) state.scope = 'near';
    if (sort !== undefined) state.sort = sort;
    field.value = search.text;
    me = parts.fix() ?? me;
    parts.followDay(dayChanged);
    travel.reopen();
    setDetail(false);
    show();
    readShared();
    void refresh();
    if (tables.isCut) void reload();
    if (state.scope === 'near' || me) {
      void findReader(() => {
        travel.note = t(NO_FIX_OPENING);
      });
    }
    if (!parts.phone()) runtime.after(FOCUS_MS, () => field.focus());
  }

  function close(how?: CloseFinder): void {
    if (!isOpen) return;
    popover.close();
    isOpen = false;
    keys.rest();
    tours.drop();
    page.closed();
    left = {
      isDetail: root.classList.contains('detail'),
      scrolledPx: scrollers.map(({ scrollTop }) => scrollTop),
    };
    setDetail(false);
    root.hidden = true;
    parts.onClose(how);
  }

  function stepBack(): boolean {
    if (popover.openId) popover.close();
    else if (isInDetail()) setDetail(false);
    else return false;
    return true;
  }

  return {
    open,
    close,
    stepBack,
    get isOpen() {
      return isOpen;
    },
  };
}
