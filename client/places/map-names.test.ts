/*
 * Drives the whole layer of place names with the real label engine, but with a fake runtime, files
 * held in memory and no page. `world` builds one such map and lays out the Alps before it hands
 * anything back. The tests then change the range, the switches, the open place or the view
 * distance and read the outcome from `labels.items`. Work that waits for files or timers goes on
 * only when a test advances the fake clock, so what is expected straight after a call must have
 * happened within it.
 */
import { PerspectiveCamera } from 'three';
import { expect, test } from 'vitest';
import { fakeRuntime } from '../core/fake-runtime.ts';
import { statusError } from '../core/net/fetches.ts';
import { Frame } from '../geo/frame.ts';
import { REGIONS, type RegionId } from '../geo/regions.ts';
import { startState } from '../map/app-state.ts';
import type { PlaceRow } from '../map/ports/places.ts';
import { Labels } from './labels/engine.ts';
import type { LabelSheet } from './labels/label-sheet.ts';
import { createMapNames } from './map-names.ts';
import type { PlaceLabel } from './names/place-names.ts';
import type { PlacesHost } from './places-host.ts';

const NO_PAGE: LabelSheet = { measure: () => {}, show: () => {}, remove: () => {} };

/**
 * The defaults put every place at 47° N, 11° E, right where the fake look point is, so a test
 * names only the values it cares about.
 */
const place = (kind: string, name: string, lat = 47, more: Partial<PlaceRow> = {}): PlaceRow => ({
  kind,
  name,
  lat,
  lon: 11,
  tier: 2,
  ...more,
});

/**
 * Shapes rows as a square's file has them: the field names once, then bare values in that order.
 * Only these five fields survive, so an `ele` or `sid` given to `place` is lost here.
 */
const table = (...rows: readonly PlaceRow[]) => ({
  fields: ['kind', 'name', 'lat', 'lon', 'tier'],
  items: rows.map(({ kind, name, lat, lon, tier }) => [kind, name, lat, lon, tier]),
});

function world(base: readonly PlaceRow[], files: Readonly<Record<string, unknown>> = {}) {
  const runtime = fakeRuntime();
  const S = startState({} as never, 1);
  const labels = new Labels({
    sheet: NO_PAGE,
    camera: new PerspectiveCamera(),
    heightAt: () => 0,
    clock: runtime,
    isCoarse: () => false,
  });
  // An object rather than a number, so that a test can move the view after the map has been built:
  // `viewDistance` reads `d` anew at each call.
  const view = { d: 20_000 };
  const huts = new Map<string, { readonly key: string }>();
  const ctx = {
    S,
    runtime,
    env: { labels },
    map: {
      poke: () => {},
      viewDistance: () => view.d,
      groundFootprint: () => null,
      target() {
        // Before the first `show` there is no frame, and the look point falls back to the origin.
        const [x = 0, z = 0] = S.frame?.toWorld(11, 47) ?? [];
        return { x, z };
      },
    },
    neighbours: {
      mapOv: {
        isOn: () => true,
        skiStatus: (sid: string) => (sid ? { access: 'limited', text: '' } : null),
        // Answers through a promise, so tests with huts must advance the clock, if only by 0,
        // before they look.
        namedHut: async ({ name }: PlaceRow) => huts.get(name) ?? null,
        selectHut() {},
      },
    },
  } as unknown as PlacesHost;
  const names = createMapNames(ctx, {
    files: { loaded: (id) => (id === 'alps' ? base : null) },
    tileRoot: '.',
    async read(url) {
      const file = url.slice(url.lastIndexOf('/') + 1);
      // `in` asks for the name without running a getter. A file defined as a getter can therefore
      // throw on the next line, which rejects like a failed fetch, while a name not listed is a
      // plain 404.
      if (!(file in files)) throw statusError(404, url);
      return files[file];
    },
  });
  // Region and frame are set first, since the layout reads both from `S` to choose and position
  // its names.
  function show(id: RegionId) {
    S.region = REGIONS[id];
    S.frame = new Frame(REGIONS[id].frame);
    names.addRegionLabels();
  }
  const found = (name: string) =>
    labels.items.filter((label) => label.place?.name === name) as unknown as (PlaceLabel & {
      html: string;
      cls: string;
    })[];
  // Fails on a duplicate as well as on a missing name, so each use also checks that the place is
  // named just once.
  const only = (name: string) => {
    expect(found(name)).toHaveLength(1);
    return found(name)[0];
  };
  show('alps');
  return { S, labels, runtime, view, huts, names, show, found, only };
}

test('a name is text, whatever it holds, and mountains tell their heights', () => {
  const { only } = world([
    place('peak', '<b>&"', 47, { ele: 3507 }),
    place('town', 'Sölden', 47, { ele: 1368 }),
  ]);
  expect(only('<b>&"').html).toBe('<i></i>&lt;b&gt;&amp;&quot;<span class="e">3507</span>');
  expect(only('Sölden').html).toBe('<i></i>Sölden');
});

test('thousands of names come in pieces, of which a change of range leaves none', async () => {
  const towns = Array.from({ length: 100 }, (_, i) => place('town', `Town ${i}`));
  const { runtime, show, found, only } = world(towns);
  let ms = 0;
  // Each look at the clock now costs a millisecond, so the layout runs out of time partway: Town 0
  // stands at once and Town 99 does not. Advancing later, in the Pyrenees, would let leftover
  // pieces of the Alps show up if the change of range had not dropped them.
  runtime.ticksMs = () => ms++;
  show('alps');
  expect([found('Town 0'), found('Town 99')].map((f) => f.length)).toEqual([1, 0]);
  show('pyrenees');
  await runtime.advance(1000);
  expect([found('Town 0'), found('Town 99')].map((f) => f.length)).toEqual([0, 0]);
  show('alps');
  await runtime.advance(1000);
  expect(only('Town 99').kindOff).toBe(false);
});

test('only the range on the screen is named, by built-in places where it has no list', () => {
  const { show, found } = world([place('town', 'Sölden')]);
  // Karwendel, Vielha and Pirineos are in no row given here, so they can only be built-in names.
  expect([found('Sölden'), found('Karwendel'), found('Pirineos')].map((f) => f.length)).toEqual([
    1, 1, 0,
  ]);
  show('pyrenees');
  expect([found('Sölden'), found('Vielha'), found('Pirineos')].map((f) => f.length)).toEqual([
    0, 1, 1,
  ]);
});

test('a switched group takes its names off, those that come later too', () => {
  const { names, show, only } = world([place('town', 'Sölden'), place('peak', 'Similaun')]);
  names.setLabelGroupOff('towns', true);
  show('alps');
  expect([only('Sölden').kindOff, only('Similaun').kindOff]).toEqual([true, false]);
  names.setLabelGroupOff('towns', false);
  expect(only('Sölden').kindOff).toBe(false);
});

test("the mountains' switch owns the names of large ranges too", async () => {
  // The list needs at least one usable place: `loadCurated` returns before it takes over the range
  // groups when the list is empty.
  const { labels, names, show } = world([], {
    'curated_labels.json': { items: [{ kind: 'town', name: 'Meran', lat: 46.67, lon: 11 }] },
    'overview_ranges.json': { regions: { alps: [['Ostalpen', 11, 47, 1]] } },
  });
  // Gives undefined when there is no group at all, so even the last check, for `false`, proves
  // that its name still stands.
  const isOff = () => labels.items.find(({ ovr }) => ovr)?.kindOff;
  await names.loadCurated();
  names.setLabelGroupOff('peaks', true);
  expect(isOff()).toBe(true);
  show('alps');
  expect(isOff()).toBe(true);
  names.setLabelGroupOff('peaks', false);
  expect(isOff()).toBe(false);
});

test('the open place glows as its own name, through a new layout, until another is open', () => {
  const row = place('ski', 'Gletscher', 47, { sid: 'a1' });
  const { S, names, show, only } = world([row, place('peak', 'Similaun')]);
  // A copy lying 0.02 degrees off, as a search might give it: the name is found by what the row
  // says, not by its identity.
  names.highlightPlace({ ...row, lat: 47.02 });
  expect(only('Gletscher')).toMatchObject({ force: true, cls: 'lbl k-ski t2 hl pa-limited' });
  // A layout clears all labels and forgets the glow, which must come back from the place that `S`
  // still holds as open.
  show('alps');
  expect(only('Gletscher').force).toBe(true);
  names.highlightPlace(place('peak', 'Similaun', 47.05));
  expect(only('Gletscher')).toMatchObject({ force: false, cls: 'lbl k-ski t2 pa-limited' });
  show('pyrenees');
  expect(S.highlight).toBeNull();
});

test('a place without a name on the map gets one for as long as it is open', () => {
  const { names, found } = world([place('peak', 'Similaun')]);
  // Here 0.05 degrees is too far to be the same summit, so a second label is added, and it alone
  // is forced.
  names.highlightPlace(place('peak', 'Similaun', 47.05));
  expect(found('Similaun').map(({ force }) => force)).toEqual([false, true]);
  names.highlightPlace(null);
  expect(found('Similaun')).toHaveLength(1);
});

test('the glow passes to the place’s own name when that comes with its square', async () => {
  const { runtime, names, found } = world([], {
    'index.json': { tiles: { E0110_N0465: { bytes: 99 } } },
    'E0110_N0465.json': table(place('peak', 'Ifinger', 46.7)),
  });
  const searched = place('peak', 'Ifinger', 46.7);
  names.highlightPlace(searched);
  names.regionPlaces.start();
  await runtime.advance(300);
  expect(found('Ifinger')).toMatchObject([{ force: true, cls: 'lbl k-peak t2 hl' }]);
  // The label that is left holds the row read from the file, so the one made for the search has
  // gone.
  expect(found('Ifinger')[0].place).not.toBe(searched);
});

test('of two summits of one name, the open one glows, also when its name comes later', async () => {
  const { runtime, names, found } = world([place('peak', 'Schwarzhorn', 46.72, { ele: 2928 })], {
    'index.json': { tiles: { E0110_N0465: { bytes: 99 } } },
    'E0110_N0465.json': table(place('peak', 'Schwarzhorn', 46.7)),
  });
  // Lists the latitude of each forced label, so two summits glowing at once would fail as surely
  // as the wrong one.
  const glowing = () =>
    found('Schwarzhorn').flatMap(({ force, place }) => (force ? place.lat : []));
  names.highlightPlace(place('peak', 'Schwarzhorn', 46.7));
  names.regionPlaces.start();
  await runtime.advance(300);
  expect(glowing()).toEqual([46.7]);
  names.highlightPlace(place('peak', 'Schwarzhorn', 46.72));
  expect(glowing()).toEqual([46.72]);
  names.highlightPlace(place('peak', 'Schwarzhorn', 46.7));
  expect(glowing()).toEqual([46.7]);
});

test('a hut glows where the extras draw it, and else gets a name', async () => {
  const { S, runtime, huts, names, found } = world([]);
  const hut = place('hut', 'Amberger Hütte');
  names.highlightPlace(hut);
  await runtime.advance(0);
  expect(found(hut.name)).toMatchObject([{ force: true }]);
  huts.set(hut.name, { key: 'n1' });
  names.highlightPlace({ ...hut });
  await runtime.advance(0);
  expect([S.highlightHut, found(hut.name)]).toEqual(['n1', []]);
});

test('the far map has each chosen place once, whichever file it comes from', async () => {
  // St. Anton matches the list despite its dot, its kind and 0.01 degrees, as a village may stand
  // for a town. Of the rest, Vielha lies outside the range, Achensee is of a kind the list does
  // not take, and Nowhere has no position. Only Meran is added, and its tier 3 is read as 2.
  const { labels, runtime, view, names, show, only } = world(
    [place('village', 'St. Anton', 47.13), place('town', 'Sölden', 46.96)],
    {
      'curated_labels.json': {
        items: [
          { kind: 'town', name: 'St Anton', lat: 47.12, lon: 11, tier: 1 },
          { kind: 'town', name: 'Meran', lat: 46.67, lon: 11, tier: 3 },
          { kind: 'town', name: 'Vielha', lat: 42.7, lon: 0.8, tier: 1 },
          { kind: 'lake', name: 'Achensee', lat: 47.4, lon: 11, tier: 1 },
          { kind: 'town', name: 'Nowhere', tier: 1 },
        ],
      },
      'index.json': { tiles: { E0110_N0465: { bytes: 99 } } },
      'E0110_N0465.json': table(place('town', 'Meran', 46.68, { tier: 3 })),
    },
  );
  await names.loadCurated();
  expect([only('St. Anton').cur, only('Sölden').cur]).toEqual([1, 0]);
  expect(only('Meran')).toMatchObject({ cur: 2, curOnly: true });
  const chosen = labels.items.filter(({ cur = 0 }) => cur > 0);
  expect(chosen.map((label) => label.place?.name)).toEqual(['St. Anton', 'Meran']);

  names.regionPlaces.start();
  view.d = 40_000;
  names.regionPlaces.update();
  await runtime.advance(300);
  // The square's own Meran, 0.01 degrees from the listed one, has replaced the added label. Only
  // added labels get `curOnly`, hence undefined rather than false.
  expect(only('Meran').curOnly).toBeUndefined();
  show('alps');
  expect(only('Meran').curOnly).toBeUndefined();

  view.d = 70_000; // too far for the third tier
  names.regionPlaces.update();
  await runtime.advance(300);
  // Once the square's name is taken off, `release` finds the chosen place without a label and adds
  // one again.
  expect(only('Meran').curOnly).toBe(true);
});

test('chosen names come although their file fails at first', async () => {
  let tries = 0;
  const { runtime, names, only } = world([place('town', 'Sölden', 46.96)], {
    get 'curated_labels.json'() {
      // Only the first read finds `tries` at 0 and throws, as fetch does when the network fails;
      // the next one gets the list.
      if (!tries++) throw new TypeError('Failed to fetch');
      return { items: [{ kind: 'town', name: 'Sölden', lat: 46.96, lon: 11, tier: 1 }] };
    },
  });
  // Not awaited: the retry waits on the fake clock, which moves only on the next line, so awaiting
  // here would never end.
  void names.loadCurated();
  await runtime.advance(2000);
  expect(only('Sölden').cur).toBe(1);
});
