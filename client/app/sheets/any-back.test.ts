// By chance: tours, pages, places and the list of days are opened and closed in any order. Each press of back then
// closes something, what lies beside a tour first, until the map is bare. `SEEDS=5000` tries more orders.
import { expect, test, vi } from 'vitest';
import { isSameName, type OpenName } from '../../core/address/open-name.ts';
import { openName, pathFor, pushPath, setNoindex, urlState } from '../../core/address/urlstate.ts';
import { fakeRuntime, randomFrom } from '../../core/fake-runtime.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import { createPlaceNav } from '../../places/navigation/place-nav.ts';
import { fakeNeighbours } from '../fake-neighbours.ts';
import type { SheetId } from '../page-elements.ts';
import type { ShellContext } from '../shell-context.ts';
import { createHistorySteps } from './history-steps.ts';
import { createOpenNames } from './open-names.ts';
import { addOverlayEntry, BELOW, createOpenOverlays } from './overlay-entry.ts';
import { staysOpen } from './sheet-rules.ts';

const SEEDS = Number(process.env.SEEDS ?? 1500);
const CHANGES = 7;
/**
 * Bounds the pressing where back leads round in circles. The tab is then still above entry 0,
 * which counts as a failure.
 */
const MOST_PRESSES = 30;

/** A tab whose steps through the history land later, as a browser's do. */
const tab = vi.hoisted(() => {
  // Hoisted because the mock of `urlstate.ts` below uses the tab, and vitest moves that mock above
  // the imports.
  const location = new URL('https://map.example/');
  const entries = [{ state: null as unknown, href: location.href }];
  const steps: number[] = [];
  let at = 0;
  // Changes the one `location` object in place, so whoever holds it sees the new address.
  const write = (state: unknown, address?: string) => {
    if (address) location.href = new URL(address, location.href).href;
    entries[at] = { state, href: location.href };
  };
  const history = {
    get state() {
      return entries[at]!.state;
    },
    replaceState: (state: unknown, _: string, address?: string) => write(state, address),
    // Cuts off what lay ahead, as a browser does: at entry 1 of four, the length becomes 2, and
    // the new entry is then written at index 2.
    pushState(state: unknown, _: string, address?: string) {
      entries.length = ++at;
      write(state, address);
    },
    // Only queued. Until `land` takes the step, state and address are still those of the old
    // entry.
    go: (by: number) => void steps.push(by),
    back: () => void steps.push(-1),
  };
  const page = Object.assign(new EventTarget(), { location, history, performance });
  return {
    page,
    get at() {
      return at;
    },
    /** False when there is none to land. */
    land(): boolean {
      // With no step queued the sum is NaN, which finds no entry. A step past either end is taken
      // from the queue too, and lands nowhere.
      const to = at + (steps.shift() ?? Number.NaN);
      if (!entries[to]) return false;
      at = to;
      location.href = entries[at]!.href;
      // Sent after position and address have changed, since the listeners read `history.state` and
      // `location` for the entry arrived at.
      page.dispatchEvent(new Event('popstate'));
      return true;
    },
  };
});

// The real address code runs here, on the tab above in place of a window. It is imported inside
// the factory because the factory runs before the file's own imports are ready.
vi.mock('../../core/address/urlstate.ts', async () => {
  const { createAddressState } = await import('../../core/address/address-state.ts');
  const document = { baseURI: 'https://map.example/', querySelector: () => null };
  vi.stubGlobal('window', Object.assign(tab.page, { document }));
  // Code such as `history-steps.ts` uses these as bare globals. The document has been put on the
  // page one line earlier, so all three are there to be stubbed.
  for (const name of ['location', 'history', 'document'] as const) {
    vi.stubGlobal(name, tab.page[name as 'location']);
  }
  vi.stubGlobal('matchMedia', () => ({ matches: false }));
  return { BASE: '/', ...createAddressState(tab.page as unknown as Window, '/') };
});

const PEAKS = ['Habicht', 'Similaun'].map(
  (name, i): PlaceRow => ({ name, kind: 'peak', lon: 11 + i, lat: 47 }),
);

/** No address names it. */
const STOP: PlaceRow = { name: 'Bus stop', kind: 'stop', lon: 11, lat: 47 };

/** The page's panels, as far as they ask each other to close. */
function makePage() {
  // The same object is `ctx.mqPhone`, so the test switches between phone and wide window by
  // changing it in place.
  const device = { matches: false, isSlow: false };
  const runtime = fakeRuntime();
  const overlays = createOpenOverlays(history);
  const neighbours = fakeNeighbours();
  const sheets = new Set<SheetId>();
  // Kept apart from `tour`, which stays null for one's own tour although that is on show.
  let isTourOnShow = false;
  /** No address names one's own. */
  let tour: OpenName | null = null;
  let page: OpenName | null = null;
  let card: PlaceRow | null = null;

  // A sheet that is not open ends here, so closing twice reports nothing twice. The variables are
  // cleared before the others are told, so that `tourView` already answers for the state after the
  // closing.
  function closeSheet(id: SheetId): void {
    if (!sheets.delete(id)) return;
    if (id === 'sheetPlace') card = null;
    // Read before the flag is reset. The same sheet also holds a plain measured line, which has no
    // name to give up, so `openNames` is not told of that.
    const isTour = id === 'sheetMeasure' && isTourOnShow;
    if (isTour) {
      isTourOnShow = false;
      tour = null;
    }
    if (id === 'sheetTgPlace') page = null;
    if (isTour || id === 'sheetTgPlace') neighbours.openNames.closed();
    overlays.closed(id);
  }
  // Deleting from a Set while walking through it is allowed, and the ids not yet reached still get
  // their turn.
  function makeWay(next?: SheetId): void {
    for (const id of sheets) if (id !== next && !staysOpen(id, next, isTourOnShow)) closeSheet(id);
  }
  function openSheet(id: SheetId): void {
    makeWay(id);
    overlays.closed('search');
    sheets.add(id);
    overlays.opened(id);
  }
  // Serves both layouts: in a wide window the card is `sheetPlace`, on a phone it is the `ovcard`
  // overlay.
  function closeCard(): boolean {
    if (!card) return false;
    card = null;
    closeSheet('sheetPlace');
    overlays.closed('ovcard');
    return true;
  }
  function closeSheets(except: readonly SheetId[] = []): void {
    for (const id of sheets) if (!except.includes(id)) closeSheet(id);
  }
  // The search has an overlay of its own that closes before the find opens. On a slow device the
  // steps queued by that closing land first; otherwise the find opens while they are still under
  // way.
  async function search(open: () => unknown): Promise<void> {
    makeWay();
    overlays.opened('search');
    await settle();
    overlays.closed('search');
    if (device.isSlow) await settle(); // the code of what was found is still on its way
    await open();
  }
  // There is no await between raising and lowering `quiet`, so nothing else can run while it is
  // raised.
  const showPlace = (place: PlaceRow, { fromHistory = false } = {}) =>
    neighbours.placeNav.quiet(async () => {
      if (fromHistory) overlays.quiet++;
      if (device.matches) overlays.opened('ovcard');
      else openSheet('sheetPlace');
      card = place;
      if (fromHistory) overlays.quiet--;
    });
  // Flag and name are set before the sheet opens, because `makeWay` hands the flag to `staysOpen`
  // and `openNames` can ask `tourView`. Without an id it is one's own tour.
  async function openTour(id?: string): Promise<void> {
    const name: OpenName | null = id ? { kind: 'tour', id } : null;
    isTourOnShow = true;
    tour = name;
    neighbours.openNames.open(name, () => openSheet('sheetMeasure'));
    closeCard();
  }
  /** Where it opens something: the press has closed what gives way to the map. */
  async function tap(open: () => void): Promise<void> {
    const covers: SheetId[] = ['sheetDates', 'sheetTgPlace', 'sheetStation'];
    // The list of days takes up the tap in both layouts, the other two only on a phone. In a wide
    // window, a tap beside an open station closes it and goes on to open something.
    const isCovered = covers.some((id, i) => sheets.has(id) && (i === 0 || device.matches));
    for (const id of covers) closeSheet(id);
    if (isCovered) return;
    // The slow case lets just a microtask pass, so the panel opens before the steps that the
    // closing queued have landed. The other case waits for them.
    if (device.isSlow) await Promise.resolve().then(() => {});
    else await settle();
    open();
  }
  /** The address names its place if it can. */
  function openCard(place: PlaceRow | null): void {
    if (device.matches) overlays.opened('ovcard');
    else openSheet('sheetPlace');
    card = place ?? STOP;
    neighbours.placeNav.opened(place);
  }
  // Sets no card, which is why the test looks for the station among the sheets.
  function openStation(): void {
    closeCard();
    openSheet('sheetStation');
    neighbours.placeNav.opened(null);
  }
  function startMeasuring(): void {
    closeCard();
    openSheet('sheetMeasure');
  }
  async function openPage(id: string): Promise<void> {
    const name: OpenName = { kind: 'page', id };
    neighbours.openNames.open(name, () => {
      closeCard();
      openSheet('sheetTgPlace');
    });
    // Set after the opening, so that a closing on the way cannot wipe it. From page to page the
    // sheet stays in the set, as `makeWay` skips the one that comes next, and just the name
    // changes.
    page = name;
  }

  const ctx = {
    overlays,
    neighbours,
    runtime,
    closeSheets,
    mqPhone: device,
    env: { row: () => null, season: { syncUrl() {} } },
    setLayerParams() {},
    nameCamera() {},
  } as unknown as ShellContext;
  Object.assign(neighbours, {
    mapOv: { closeCard, syncUrl() {} },
    reportsCtl: { isOpen: () => false },
    spot: { closeReadout() {} },
    tourView: {
      // Getters, because the variables change later; plain values would stay as they were when
      // this object was made.
      get isOnShow() {
        return isTourOnShow;
      },
      get name() {
        return tour;
      },
    },
    placeNav: createPlaceNav({
      clock: runtime,
      items: () => PEAKS,
      isComplete: () => true,
      find: async () => ({ place: null, suggestions: [] }),
      overlays,
      addOverlayEntry: () => addOverlayEntry(overlays, history),
      isBesideLine: () => BELOW.some((id) => overlays.open.has(id)),
      show: showPlace,
      closePlace() {
        closeSheets(BELOW);
        closeCard();
      },
      endGlow() {},
      banner() {},
      tellMissing() {},
      address: { urlState, pushPath, pathFor, setNoindex },
      location,
      base: '/',
    }),
    openNames: createOpenNames(ctx, Promise.resolve(), {
      page: openPage,
      tour: openTour,
      shared: openTour,
    }),
  });
  // Puts its `popstate` listener on the stubbed window, which is the page that `land` sends the
  // event to.
  createHistorySteps(ctx);

  // Timers run before each step and once more after the last one. A landed step sets a timer to
  // leave an empty entry, and that may queue a further step.
  async function settle(): Promise<void> {
    do {
      await runtime.advance(1);
    } while (tab.land());
  }
  const changes: Record<string, () => unknown> = {
    // Going back from entry 0 would leave the page, so it is left out there. Forward needs no such
    // guard, since `land` drops a step that has no entry.
    back: () => tab.at > 0 && history.back(),
    forward: () => history.go(1),
    dates: () => openSheet('sheetDates'),
    closeTour: () => closeSheet('sheetMeasure'),
    closePage: () => closeSheet('sheetTgPlace'),
    closeDates: () => closeSheet('sheetDates'),
    closeCard,
    'tap a stop': () => tap(() => openCard(null)),
    'tap a station': () => tap(openStation),
    'own tour': () => openTour(),
    // A tour on show already has this sheet, so measuring is not started over it.
    measure: () => isTourOnShow || tap(startMeasuring),
    'back twice': () => tab.at > 1 && [history.back(), history.back()],
    closeStation: () => closeSheet('sheetStation'),
    'tour from page': () => page && openTour('tirol/1'),
    'page from page': () => page && openPage(`${page.id}x`),
  };
  for (const id of ['tirol/1', 'tirol/2']) {
    changes[`tour ${id}`] = () => search(() => openTour(id));
    changes[`page ${id}`] = () => search(() => openPage(id));
  }
  for (const peak of PEAKS) {
    // The address gets the place first, then the card opens. The promise is returned so that
    // `search` waits for it.
    const open = () => {
      neighbours.placeNav.push(peak);
      return showPlace(peak);
    };
    changes[peak.name] = () => search(open);
    changes[`tap ${peak.name}`] = () => tap(() => openCard(peak));
  }
  return {
    device,
    changes: Object.entries(changes),
    settle,
    // Sorted, so that two looks compare equal whatever order the sheets were opened in.
    look: () => ({ sheets: [...sheets].sort(), tour, page, card }),
  };
}

test('back closes what was opened last, and never leads round in circles or past something open', async () => {
  // One page serves all the seeds, so each has to end bare for the next to start bare. Entries
  // ahead survive, and `forward` can reach those of the seed before until something is pushed.
  const { device, changes, settle, look } = makePage();
  const wrong: string[] = [];
  for (let seed = 0; seed < SEEDS; seed++) {
    const random = randomFrom(seed);
    Object.assign(device, { matches: random() < 0.5, isSlow: random() < 0.5 });
    const story = [`seed ${seed}, ${JSON.stringify(device)}`];
    // An empty list of sheets turns into an empty string and counts as bare, as null does; a name
    // or a card does not.
    const isBare = () => Object.values(look()).every((each) => !each || `${each}` === '');
    const fail = (what: string) => void wrong.push(`${story.join(' > ')}: ${what}`);

    for (let change = 0; change < CHANGES; change++) {
      const [name, run] = changes[Math.floor(random() * changes.length)]!;
      story.push(name);
      await run();
      await settle();
      const { page, tour, card, sheets } = look();
      // A station has no address, so the stop stands for it. No path contains that name, so the
      // path must then be bare.
      const told = sheets.includes('sheetStation') ? STOP : card;
      const { pathname } = location;
      const isOther =
        told && !page && !tour && pathname !== '/' && !pathname.includes(told.name.toLowerCase());
      // A page goes before the tour it lies beside. With neither, the address may name none. For a
      // card, the path is either bare or contains its name, such as `habicht`.
      if (isOther || !isSameName(openName(), page ?? tour)) fail(`the address is ${location.href}`);
    }
    for (let press = 0; tab.at > 0 && press < MOST_PRESSES; press++) {
      const before = look();
      const wasBare = isBare();
      story.push('back');
      history.back();
      await settle();
      const now = look();
      if (!wasBare && JSON.stringify(now) === JSON.stringify(before)) fail('it does nothing');
      // Something lies beside the line if there is a page, a card or a second sheet. The press
      // must then leave the line's sheet open with the same tour.
      const isBeside = before.page || before.card || before.sheets.length > 1;
      const isSame = now.sheets.includes('sheetMeasure') && now.tour === before.tour;
      if (before.sheets.includes('sheetMeasure') && isBeside && !isSame)
        fail('the line closes first');
    }
    if (tab.at > 0 || !isBare()) fail('it leads nowhere');
  }
  // The failures are gathered with their stories, so one run shows them all, with the seed and the
  // steps that led there.
  expect(wrong).toEqual([]);
});
