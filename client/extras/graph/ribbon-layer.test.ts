/*
 * Runs the ribbon layer and the layer of whole tours on files held in a fake API, whose clock is
 * advanced by hand. The layers are taken through months and ranges, or read without being shown,
 * and the tests then look at the drawn features, the graph gathered from the tiles and the
 * addresses asked for.
 */
import { expect, test } from 'vitest';
import { fakeLineApi } from '../lines/fake-line-api.ts';
import { TourLayer } from '../lines/tour-layer.ts';
import { TourRibbonLayer } from './ribbon-layer.ts';
import { UNSORTED_TOURS } from './unsorted-tours.ts';

const ROOT = './places/overlays';
const SEASON = [15, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0];
/**
 * Rounded, since 1e5 times a decimal degree may miss the whole number by a hair; the second point
 * lies 0.005 degrees east of the first.
 */
const steps = (lon: number, lat: number) => [1e5 * lon, 1e5 * lat, 500, 0].map(Math.round);

/**
 * The connection has id 7 in whichever range, so only the folder keeps two of them apart.
 */
const connTile = (lon: number, lat: number, a: string) => ({
  rows: [[7, a, 'fork:u', 'ski', 3, 1, 1, 1, SEASON, 0, [[steps(lon, lat), null, 1]]]],
  nodes: { [a]: [lon, lat, 'hut'] },
});

test('ribbons are as bright as the month shown, and each range has its own ids', async () => {
  const api = fakeLineApi([11.1, 47.2]);
  api.files.set(`${ROOT}/tourgraph/tirol/index.json`, { conn_tiles: ['E0110_N0470'] });
  api.files.set(`${ROOT}/tourgraph/tirol/conn/E0110_N0470.json`, connTile(11.1, 47.2, 'hut:a'));
  api.files.set(`${ROOT}/tourgraph/pyrenees/index.json`, { conn_tiles: ['E0005_N0425'] });
  api.files.set(`${ROOT}/tourgraph/pyrenees/conn/E0005_N0425.json`, connTile(0.6, 42.6, 'hut:p'));
  let day = '2027-01-31';
  const layer = new TourRibbonLayer({ api, date: () => day });
  const colour = () => layer.feats.map((ribbon) => layer.styleOf(ribbon).color);
  layer.setOn(true);
  await api.clock.advance(1000);
  expect(colour()).toEqual([0xf8fafc]);
  // A frame within the same month must leave this very array in place, not just an equal one.
  const drawn = layer.feats;
  layer.frame(800, 600, 1, 1);
  await api.clock.advance(1000);
  expect(layer.feats).toBe(drawn);
  // SEASON has 15 for January and 0 for February, so the next frame must have the ribbons styled
  // anew.
  day = '2027-02-01';
  layer.frame(800, 600, 1, 1);
  await api.clock.advance(1000);
  expect(colour()).toEqual([0x94a3b8]);

  Object.assign(api.view, { region: 'pyrenees', lon: 0.6, lat: 42.6 });
  layer.relocate();
  await api.clock.advance(1000);
  const pick = () => layer.feats.map((ribbon) => layer.connectionOf(ribbon));
  expect(pick()).toMatchObject([{ region: 'pyrenees', conn: { id: 7, a: 'hut:p' } }]);
  // Back in the first range, id 7 must mean `hut:a` again; the region given is the folder `tirol`,
  // not the range `alps`.
  Object.assign(api.view, { region: 'alps', lon: 11.1, lat: 47.2 });
  layer.relocate();
  await api.clock.advance(1000);
  expect(pick()).toMatchObject([{ region: 'tirol', conn: { id: 7, a: 'hut:a' } }]);
});

test('the network is read under a tour also while nobody looks at it', async () => {
  const api = fakeLineApi([11.1, 47.2]);
  api.files.set(`${ROOT}/tourgraph/tirol/index.json`, { conn_tiles: ['E0110_N0470'] });
  api.files.set(`${ROOT}/tourgraph/tirol/conn/E0110_N0470.json`, connTile(11.1, 47.2, 'hut:a'));
  const { read } = api;
  const wanted: unknown[] = [];
  const layer = new TourRibbonLayer({
    api: {
      ...api,
      // As downloads do, which drop what nobody waits for.
      read: async (url, label, options) => {
        // A request without an `alive` callback counts as wanted.
        wanted.push(options?.alive?.() ?? true);
        return read?.(url, label, options);
      },
    },
    date: () => null,
  });
  await layer.readAt([[11.1, 47.2]]);
  expect(wanted).not.toContain(false);
  // `graph()` takes in the waiting tile only when asked; the layer was never switched on, so no
  // ribbon is there to draw.
  expect([...(layer.graph()?.connections.keys() ?? [])]).toEqual([7]);
  expect(layer.feats).toEqual([]);
});

test('whole lines are drawn where the network has none: unsorted tours in it, and all that start beyond', async () => {
  const tour = (id: number, lon: number) => ({ id, line: steps(lon, 47.2), name: `Tour ${id}` });
  const entry = { bytes: 900 };
  const api = fakeLineApi([11.3, 47.2]);
  api.files.set(`${ROOT}/tourgraph/tirol/index.json`, {
    bbox: [10, 46, 11.3, 48],
    unsorted_tiles: ['E0110_N0470'],
  });
  api.files.set(`${ROOT}/tourgraph/tirol/unsorted/E0110_N0470.json`, { runs: [tour(1, 11.2)] });
  api.files.set(`${ROOT}/tours/alps/index.json`, {
    tiles: { E0105_N0470: entry, E0110_N0470: entry },
    denied: { ids: [4] },
  });
  // The network ends at 11.3 in the east: tour 2 starts inside it and is left out, tour 3 starts
  // beyond and is drawn, and tour 4 starts there too but its id is denied.
  const mapped = [tour(2, 11.2), tour(3, 11.4), tour(4, 11.4)];
  api.files.set(`${ROOT}/tours/alps/E0110_N0470.json`, { runs: mapped });
  const layer = new TourLayer({ api, ...UNSORTED_TOURS });
  layer.setOn(true);
  await api.clock.advance(1000);
  expect(layer.feats.map(({ name }) => name).sort()).toEqual(['Tour 1', 'Tour 3']);
  expect(api.asked).not.toContain(`${ROOT}/tours/alps/E0105_N0470.json`);
});
