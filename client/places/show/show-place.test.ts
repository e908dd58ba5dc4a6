import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { REGIONS, type RegionId } from '../../geo/regions.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import type { PlacesHost } from '../places-host.ts';
import { createFlyThere } from './fly-there.ts';
import { createShowPlace } from './show-place.ts';

const hut = { kind: 'hut', name: 'Braunschweiger Hütte', lon: 10.92, lat: 46.93 } as PlaceRow;
const lake = { kind: 'lake', name: 'Piburger See', lon: 10.89, lat: 47.2 } as PlaceRow;

/** A map of the Pyrenees, whose other range never ends its first plan. */
function setUp() {
  const runtime = fakeRuntime();
  const at = { x: 0, y: 0, z: 0 };
  const ground = { heightM: Number.NaN };
  const S: Record<string, unknown> = { region: REGIONS.pyrenees, frame: 'pyrenees' };
  const flyTo = vi.fn();
  const opened: string[] = [];
  const ctx = {
    S,
    runtime,
    overlays: { quiet: 0 },
    neighbours: {
      placeNav: { quiet: (run: () => unknown) => run() },
      mapOv: {
        async namedHut({ name }: PlaceRow) {
          return name === hut.name ? { open: () => opened.push('hut') } : null;
        },
      },
    },
    map: { target: () => ({ ...at }), setLoadFocus: () => {}, flyTo },
    switchRegion(id: RegionId) {
      const ts = { heightAt: () => ground.heightM };
      Object.assign(S, { region: REGIONS[id], frame: id, ts });
      return new Promise(() => {});
    },
  };
  const host = ctx as unknown as PlacesHost;
  const showPlace = createShowPlace(
    host,
    { highlightPlace: () => {} },
    { openCard: () => opened.push('general') },
    createFlyThere(host),
  );
  const flownTo = () => flyTo.mock.calls.map(([lon]) => lon);
  return { showPlace, runtime, at, ground, flownTo, opened };
}

test.each([
  ['a hut that an encyclopedia has too', { ...hut, wd: 'Q1' }, 'hut'],
  ['a hut without a sign', { ...hut, name: 'Refuge Wallon' }, 'general'],
  ['a lake', { ...lake, wd: 'Q3' }, 'general'],
  ['a village that no encyclopedia has', { ...lake, kind: 'village' }, 'general'],
])('%s opens its own card, if there is one', async (_, place, card) => {
  const { showPlace, opened } = setUp();
  await showPlace(place, { fly: false });
  expect(opened).toEqual([card]);
});

test('the map flies to a place in another range once the height there is read', async () => {
  const { showPlace, runtime, ground, flownTo } = setUp();
  void showPlace(hut);
  await runtime.advance(5000);
  expect(flownTo()).toEqual([]);
  ground.heightM = 2759;
  await runtime.advance(200);
  expect(flownTo()).toEqual([hut.lon]);
});

test('it stays with who has taken the camera meanwhile, and with a place picked later', async () => {
  const { showPlace, runtime, ground, flownTo } = setUp();
  void showPlace(hut);
  void showPlace(lake);
  await runtime.advance(200);
  ground.heightM = 2759;
  await runtime.advance(200);
  expect(flownTo()).toEqual([lake.lon]);

  const other = setUp();
  void other.showPlace(hut);
  other.at.x = 500;
  other.ground.heightM = 2759;
  await other.runtime.advance(200);
  expect(other.flownTo()).toEqual([]);
});
