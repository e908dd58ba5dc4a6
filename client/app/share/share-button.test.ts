/*
 * Clicks a share button made on a fake context, and checks for each row which path the copied link
 * has and which toasts appear. The rows share one URL object, `address`, that serves as the page's
 * location and is given the row's path before the click. The address module is mocked with the
 * real `createAddressState` on top of that URL, so the button reads open names from the path as it
 * does in the page.
 */
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { NO_TOUR_EDITOR } from '../../neighbours/tour-editor.ts';
import { fakeNeighbours } from '../fake-neighbours.ts';
import type { ShellContext } from '../shell-context.ts';
import { createShareButton } from './share-button.ts';

/**
 * Hoisted because `vi.mock` is moved above the imports, and its factory needs this object by then.
 */
const address = vi.hoisted(() => new URL('https://map.example'));
vi.mock('../../core/address/urlstate.ts', async () => {
  const { createAddressState } = await import('../../core/address/address-state.ts');
  vi.stubGlobal('location', address);
  const history = { state: {}, replaceState() {}, pushState() {} };
  const page = Object.assign(new EventTarget(), { location: address, history, performance });
  return { BASE: '/', ...createAddressState(page as unknown as Window, '/') };
});

const LACKING = [
  'Link copied · The link shows the map without the tour: publish the tour for one that has it',
];
const WITHOUT_TRACK = ['Link copied · The link does not include the GPX tour'];

// The columns: title, path of the page, what the tour editor has, path of the link, and the toasts
// in order.
test.each([
  ['a map without a tour', '/', {}, '/', []],
  ['a map with a track from a file', '/', { hasTrack: true }, '/', WITHOUT_TRACK],
  ['a tour that is drawn here', '/', { hasTour: true }, '/', LACKING],
  ['one drawn near an open place', '/habicht', { hasTour: true }, '/habicht', LACKING],
  ['one published from here', '/', { hasTour: true, sharedPath: '/tour/mine' }, '/tour/mine', []],
  ["somebody else's", '/tour/theirs', { hasTour: true }, '/tour/theirs', []],
  [
    "somebody else's beside a track",
    '/tour/theirs',
    { hasTour: true, hasTrack: true },
    '/tour/theirs',
    WITHOUT_TRACK,
  ],
  ['one published and closed', '/', { sharedPath: '/tour/mine' }, '/', []],
])('the link of %s', async (_, path, tour, linked, told) => {
  address.pathname = path;
  const writeText = vi.fn(async (_text: string) => {});
  vi.stubGlobal('navigator', { clipboard: { writeText } });
  // Every query matches, so the button takes the page for a desktop: it copies, and tells a plain
  // success through `copyModal` instead of a toast. That is why such rows expect no toasts.
  vi.stubGlobal('matchMedia', () => ({ matches: true }));
  // One object plays all elements but `mGpxClear`, so the click sent to it reaches the listener on
  // `ctlShare`.
  const button = Object.assign(new EventTarget(), { classList: { add() {}, remove() {} } });
  const toast = vi.fn((_text: string) => {});
  const neighbours = fakeNeighbours();
  neighbours.tourEd = { ...NO_TOUR_EDITOR, ...tour };
  createShareButton({
    $: (id: string) => (id === 'mGpxClear' ? { hidden: !('hasTrack' in tour) } : button),
    S: { frame: {} },
    env: { toast, viewUrl: () => new URL(address) },
    neighbours,
    runtime: fakeRuntime(),
  } as unknown as ShellContext);
  button.dispatchEvent(new Event('click'));

  await vi.waitFor(() => expect(writeText).toHaveBeenCalled());
  expect(new URL(writeText.mock.calls[0][0], address).pathname).toBe(linked);
  await vi.waitFor(() => expect(toast.mock.calls.map(([text]) => text)).toEqual(told));
});
