import { expect, test, vi } from 'vitest';
import { type FakeLineApi, fakeLineApi } from './fake-line-api.ts';
import { PisteLayer } from './piste-layer.ts';

const FOLDER = './places/overlays/pistes/alps';

/** A run to the east that starts there, in steps of a thousandth of a degree. */
const run = (id: number, lon: number, lat: number, more: object = {}) => ({
  id,
  line: [Math.round(lon * 1e5), Math.round(lat * 1e5), 100, 0, 100, 0],
  name: `Run ${id}`,
  ...more,
});

function publish(api: FakeLineApi, tiles: Record<string, object[]>): void {
  const entries = Object.keys(tiles).map((key) => [key, { bytes: 500 }]);
  api.files.set(`${FOLDER}/index.json`, { tiles: Object.fromEntries(entries) });
  for (const [key, runs] of Object.entries(tiles)) api.files.set(`${FOLDER}/${key}.json`, { runs });
}

async function switchedOn(api: FakeLineApi): Promise<PisteLayer> {
  const layer = new PisteLayer(api);
  layer.setOn(true);
  await api.clock.advance(1000);
  return layer;
}

const names = (layer: PisteLayer) => layer.feats.map(({ name }) => name);

test('tiles come from around the look point, the nearest first, and a run in two of them is drawn once', async () => {
  const api = fakeLineApi([11.02, 47.2]);
  publish(api, {
    E0105_N0470: [run(1, 10.9, 47.2), run(2, 10.999, 47.2)],
    E0110_N0470: [run(2, 10.999, 47.2), run(3, 11.1, 47.2)],
    E0130_N0470: [run(4, 13.1, 47.2)],
  });
  const layer = await switchedOn(api);
  expect(api.asked).toEqual(
    ['index', 'E0110_N0470', 'E0105_N0470'].map((name) => `${FOLDER}/${name}.json`),
  );
  expect(names(layer)).toEqual(['Run 1', 'Run 2', 'Run 3']);

  layer.setOn(false);
  expect(layer.feats).toEqual([]);
  layer.setOn(true);
  await api.clock.advance(1000);
  expect(layer.feats).toHaveLength(3);
  expect(api.asked).toHaveLength(3);
});

test('whoever needs the lines of a place has them before they are drawn, but does not wait for ever', async () => {
  const api = fakeLineApi([11.1, 47.2]);
  publish(api, { E0110_N0470: [run(1, 11.1, 47.2)], E0130_N0470: [run(2, 13.1, 47.2)] });
  const layer = new PisteLayer(api);
  expect(await layer.linesAt([[11.1, 47.2]], 1000)).toEqual([]);
  layer.setOn(true);
  const namesAt = async (lon: number) => {
    const lines = layer.linesAt([[lon, 47.2]], 1000);
    await api.clock.advance(1000);
    return (await lines).map(({ name }) => name);
  };
  expect(await namesAt(11.1)).toEqual(['Run 1']);
  // From so far away that lines have faded, people paint on all the same.
  api.view.d = 40_000;
  layer.frame(800, 600, 1, 1);
  expect([layer.visible, await namesAt(11.1)]).toEqual([false, ['Run 1']]);
  api.files.set(`${FOLDER}/E0130_N0470.json`, new Promise(() => {}));
  expect(await namesAt(13.1)).toEqual([]);
});

test('lines follow the view, and other ground under them', async () => {
  const api = fakeLineApi([11.1, 47.2]);
  publish(api, { E0110_N0470: [run(1, 11.1, 47.2)], E0130_N0470: [run(2, 13.1, 47.2)] });
  const layer = await switchedOn(api);
  const frame = () => layer.frame(800, 600, 1, 1);
  frame();
  expect(layer.describe(0)).toMatchObject({ pieces: 1, top: 2000, bottom: 2000 });
  api.heightAt = () => 2100;
  api.ground.surface.surfaceRevision++;
  layer.redrape();
  expect(layer.describe(0)?.top).toBe(2100);

  api.view.lon = 13.1;
  frame();
  await api.clock.advance(1000);
  expect(names(layer)).toEqual(['Run 2']);

  api.view.d = 30_000;
  frame();
  expect(layer.visible).toBe(false);
  api.view.d = 23_000;
  frame();
  expect([layer.visible, layer.alpha]).toEqual([true, 0.5]);
});

test('a view that rests has all lines within its reach, however little it has moved', async () => {
  const api = fakeLineApi([11.13, 47.2], 7000);
  publish(api, { E0105_N0470: [run(1, 10.9, 47.2)], E0110_N0470: [run(2, 11.1, 47.2)] });
  const layer = await switchedOn(api);
  layer.frame(800, 600, 1, 1);
  await api.clock.advance(1000);
  expect(names(layer)).toEqual(['Run 2']);
  api.view.d = 10_500;
  layer.frame(800, 600, 1, 1);
  await api.clock.advance(1000);
  expect(names(layer)).toEqual(['Run 1', 'Run 2']);
});

test('lines that came while the map was far away are there when the view is back', async () => {
  const api = fakeLineApi([11.1, 47.2]);
  publish(api, { E0110_N0470: [run(1, 11.1, 47.2)] });
  const layer = await switchedOn(api);
  layer.setOn(false);
  api.view.d = 30_000;
  layer.setOn(true);
  await api.clock.advance(1000);
  expect(names(layer)).toEqual([]);
  api.view.d = 3000;
  layer.frame(800, 600, 1, 1);
  await api.clock.advance(1000);
  expect(names(layer)).toEqual(['Run 1']);
});

test('tiles where a flight will end stay wanted until the map rests', async () => {
  const api = fakeLineApi([11.1, 47.2]);
  publish(api, { E0110_N0470: [], E0120_N0470: [], E0130_N0470: [] });
  const layer = await switchedOn(api);
  let isStill = false;
  api.still = () => isStill;
  await layer.prefetch(13.1, 47.2, 3000);
  const wantsEnd = async (lon: number) => {
    api.view.lon = lon;
    layer.frame(800, 600, 1, 1);
    await api.clock.advance(1000);
    return layer.keeps('E0130_N0470');
  };
  expect(await wantsEnd(12.1)).toBe(true);
  isStill = true;
  expect(await wantsEnd(11.1)).toBe(false);
});

test('a surface cut comes to its end, also when the view has moved a little since it was owed', async () => {
  const api = fakeLineApi([11.1, 47.2]);
  publish(api, { E0110_N0470: [run(1, 11.1, 47.2)] });
  const layer = await switchedOn(api);
  expect(layer.cutOwed()).toBe(true);
  api.view.d *= 1.3;
  for (let slice = 0; slice < 10 && layer.cutOwed(); slice++) {
    layer.cutSlice();
    await api.clock.advance(10);
  }
  expect(layer.cutOwed()).toBe(false);
});

test('what failed is asked for again while the map rests, ever more rarely, and at once with the network', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const online = new EventTarget();
  vi.stubGlobal('addEventListener', online.addEventListener.bind(online));
  vi.stubGlobal('removeEventListener', online.removeEventListener.bind(online));
  const api = fakeLineApi([11.1, 47.2]);
  publish(api, { E0110_N0470: [run(1, 11.1, 47.2)] });
  api.view.isOnline = false;
  const layer = await switchedOn(api);
  await api.clock.advance(1_000_000);
  expect(api.asked).toHaveLength(6); // after 0, 30, 90, 210, 450 and 750 seconds
  api.view.isOnline = true;
  online.dispatchEvent(new Event('online'));
  await api.clock.advance(1000);
  expect(names(layer)).toEqual(['Run 1']);
  vi.unstubAllGlobals();
});

test('whoever switches on lines that cannot be had is told so, each time, and once', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const api = fakeLineApi([11.1, 47.2]);
  const tellMissing = vi.spyOn(api, 'tellMissing');
  api.view.isOnline = false;
  const layer = await switchedOn(api);
  await api.clock.advance(100_000);
  expect(tellMissing).toHaveBeenCalledTimes(1);
  layer.setOn(false);
  layer.setOn(true);
  await api.clock.advance(0);
  expect(tellMissing).toHaveBeenCalledTimes(2);
});

test('an answer for a range that has been left is dropped', async () => {
  const api = fakeLineApi([11.1, 47.2]);
  publish(api, { E0110_N0470: [run(1, 11.1, 47.2)] });
  api.files.set('./places/overlays/pistes/pyrenees/index.json', { tiles: {} });
  const layer = new PisteLayer(api);
  layer.setOn(true);
  await api.clock.advance(0);
  Object.assign(api.view, { region: 'pyrenees', lon: 0.6, lat: 42.6 });
  layer.relocate();
  await api.clock.advance(1000);
  expect([names(layer), layer.files.tiles.size]).toEqual([[], 0]);
});

test('the nearest line under a point is found, unless a mountain hides it', async () => {
  const api = fakeLineApi([11.1, 47.2]);
  publish(api, {
    E0110_N0470: [run(1, 11.099, 47.2), run(2, 11.099, 47.201), run(3, 11.099, 47.21)],
  });
  const layer = await switchedOn(api);
  const { x, z } = api.target();
  api.camera.position.set(x, 4000, z + 1500);
  api.camera.lookAt(x, 2000, z);
  api.camera.updateMatrixWorld();
  layer.frame(800, 800, 1, 1);
  const at = () => layer.pick(400, 396, 60)?.feat.name;
  expect(at()).toBe('Run 1');
  expect(layer.pick(400, 700, 20)).toBeNull();
  // A wall right before it.
  api.heightAt = (_, south) => (south > z + 100 && south < z + 250 ? 2400 : 2000);
  expect(at()).toBeUndefined();
});

test('a long line that a mountain hides in its middle can be touched where it is seen', async () => {
  const api = fakeLineApi([11.1, 47.2]);
  publish(api, {
    E0110_N0470: [{ ...run(1, 11.09, 47.2), line: [1_109_000, 4_720_000, 2000, 0] }],
  });
  const layer = await switchedOn(api);
  const { x, z } = api.target();
  api.camera.position.set(x, 4000, z + 1500);
  api.camera.lookAt(x, 2000, z);
  api.camera.updateMatrixWorld();
  layer.frame(800, 800, 1, 1);
  api.heightAt = (east, south) =>
    Math.abs(east - x) < 100 && south > z + 100 && south < z + 250 ? 2400 : 2000;
  const touched = [400, 200, 600].map((left) => layer.pick(left, 400, 30) !== null);
  expect(touched).toEqual([false, true, true]);
});
