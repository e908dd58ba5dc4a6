/*
 * Checks which of several open things the address names as they open and close, and that it keeps
 * the camera. The real address code runs on a stubbed location and history, where `go` does
 * nothing: a step back never lands by itself, so a test plays the landing by hand. Opening goes
 * through `names.open`, which is handed the callback that opens the overlay; closing has to be
 * told to both the overlays and the names. Address and history are shared by the three tests and
 * carry over from one to the next.
 */
import { expect, test, vi } from 'vitest';
import type { OpenName } from '../../core/address/open-name.ts';
import { openName, pushPath, urlState } from '../../core/address/urlstate.ts';
import type { ShellContext } from '../shell-context.ts';
import { createOpenNames } from './open-names.ts';
import { addOverlayEntry, createOpenOverlays, overlayEntries } from './overlay-entry.ts';

vi.mock('../../core/address/urlstate.ts', async () => {
  const { createAddressState } = await import('../../core/address/address-state.ts');
  const location = new URL('https://map.example');
  // Pushing and replacing do the same here, as there is just one current entry and no list behind
  // it.
  const write = (state: unknown, _: string, address?: string) => {
    history.state = state;
    if (address) location.href = new URL(address, location.href).href;
  };
  const history = { state: null as unknown, pushState: write, replaceState: write, go() {} };
  vi.stubGlobal('location', location);
  vi.stubGlobal('history', history);
  vi.stubGlobal('document', { baseURI: location.href });
  const page = Object.assign(new EventTarget(), { location, history, document, performance });
  return { BASE: '/', ...createAddressState(page as unknown as Window, '/') };
});

const TOUR: OpenName = { kind: 'tour', id: 'tirol/t-1' };
const HUT: OpenName = { kind: 'page', id: 'tirol/hut:n2' };

test('of a tour and a page beside it, the address names the one that stays open', async () => {
  const overlays = createOpenOverlays(history);
  // Changed in place further down, so that `names` sees the tour end.
  const tourView: { name: OpenName | null; isOnShow: boolean } = { name: TOUR, isOnShow: true };
  const placeNav = { flushDeferred() {}, passed() {} };
  const neighbours = { tourView, placeNav } as unknown as ShellContext['neighbours'];
  const openers = { page: vi.fn(), tour: vi.fn(), shared: vi.fn() };
  const names = createOpenNames(
    { overlays, neighbours, nameCamera() {} },
    Promise.resolve(),
    openers,
  );
  // The await lets work that was put off to a microtask run before the address is looked at.
  const close = async (id: 'sheetTgPlace' | 'sheetMeasure') => {
    overlays.closed(id);
    names.closed();
    await Promise.resolve();
  };

  names.open(TOUR, () => overlays.opened('sheetMeasure'));
  names.open(HUT, () => overlays.opened('sheetTgPlace'));
  expect(openName()).toEqual(HUT);
  // Taken with the page open. The same count after its closing shows that the tour's name went
  // into this entry.
  const entry = overlayEntries(history.state);
  await close('sheetTgPlace');
  expect(openName()).toEqual(TOUR);
  expect(overlayEntries(history.state), 'back would open the page again').toBe(entry);

  names.open(HUT, () => overlays.opened('sheetTgPlace'));
  // Now the tour goes first, and the page beside it keeps its name in the address.
  Object.assign(tourView, { name: null, isOnShow: false });
  await close('sheetMeasure');
  expect(openName()).toEqual(HUT);

  // Beside something without a name, such as the list of days.
  overlays.opened('sheetDates');
  await close('sheetTgPlace');
  expect(openName()).toBeNull();
});

test('a card without a name that opens in place of a page is not shared by the name of that', async () => {
  const overlays = createOpenOverlays(history);
  const tourView = { name: null };
  const placeNav = { flushDeferred() {}, passed() {} };
  const neighbours = { tourView, placeNav } as unknown as ShellContext['neighbours'];
  const openers = { page: vi.fn(), tour: vi.fn(), shared: vi.fn() };
  const parts = { overlays, neighbours, nameCamera() {} };
  const names = createOpenNames(parts, Promise.resolve(), openers);
  names.open(HUT, () => overlays.opened('sheetTgPlace'));
  names.closed();
  overlays.closed('sheetTgPlace');
  await Promise.resolve();
  // Opened after the page has closed, but before the step back from it lands.
  overlays.opened('readout');
  // The step back lands.
  pushPath('/');
  // The same order as in `history-steps.ts` when an awaited step lands with something still open.
  overlays.backPending = false;
  addOverlayEntry(overlays, history);
  names.entryChanged();
  expect(openName()).toBeNull();
});

test('what is named leaves an address that leads to where the map is', async () => {
  // The address names the tour before `createOpenNames` runs, so the tour opens from there.
  pushPath(`/?tour=${TOUR.id}`);
  const overlays = createOpenOverlays(history);
  const neighbours = { placeNav: { passed() {} } } as unknown as ShellContext['neighbours'];
  const nameCamera = () => urlState.setCamera({ lon: 11.2, lat: 47, d: 9000 });
  // Uses `names` before it is declared, which works because the opener is not called until
  // `createOpenNames` has returned.
  const open = (name: OpenName) => names.open(name, () => overlays.opened('sheetMeasure'));
  const openers = { page: vi.fn(), tour: async () => open(TOUR), shared: vi.fn() };
  const names = createOpenNames({ overlays, neighbours, nameCamera }, Promise.resolve(), openers);
  // That opening is asynchronous, so the camera is waited for.
  await vi.waitFor(() => expect(urlState.hasCamera()).toBe(true));
  expect(openName()).toEqual(TOUR);

  // Over a place that the path has named alone.
  urlState.setCamera(null);
  open(HUT);
  overlays.entry = false;
  names.entryChanged();
  // The name is gone, and the camera, removed above, is in the address again.
  expect([openName(), urlState.hasCamera()]).toEqual([null, true]);
});
