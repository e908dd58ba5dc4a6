import { beforeEach, expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { Frame } from '../../geo/frame.ts';
import { REGIONS, type RegionId } from '../../geo/regions.ts';
import { createRegionPlaces } from './region-places.ts';

const frame = new Frame(REGIONS.alps.frame);

/** Squares north of each other; each holds a place of every tier, named by its latitude and tier. */
function world(count: number) {
  const runtime = fakeRuntime();
  const view = { lat: 45.2, d: 20_000, flat: 0, region: 'alps' as RegionId };
  const shown = new Set<string>();
  const asked: string[] = [];
  const broken = new Set<string>();
  const landings: (() => void)[] = [];
  const state = { isHeld: false };
  const keys = Array.from({ length: count }, (_, i) => `E0110_N0${450 + 5 * i}`);
  const tiles = Object.fromEntries([
    ...keys.map((key) => [key, { bytes: 61 }]),
    ['E0105_N0450', { bytes: 60 }],
  ]);
  const places = createRegionPlaces<string>({
    clock: runtime,
    root: '.',
    async read(url) {
      const file = url.slice(url.lastIndexOf('/') + 1, -5);
      asked.push(file);
      if (file === 'index') return { tiles };
      if (state.isHeld) await new Promise<void>((land) => landings.push(land));
      if (broken.has(file)) throw new Error(`500 ${url}`);
      const items = [1, 2, 3, 4].map((tier) => [`${file.slice(-3)}/${tier}`, tier]);
      return { fields: ['name', 'tier'], items };
    },
    enabled: () => true,
    region: () => view.region,
    frame: () => frame,
    target() {
      const [x, z] = frame.toWorld(11.2, view.lat);
      return { x, z };
    },
    viewDist: () => view.d,
    flat: () => view.flat,
    footprint() {
      const [x0, z0] = frame.toWorld(11, view.lat + 3);
      const [x1, z1] = frame.toWorld(11.4, view.lat - 3);
      return { x0, z0, x1, z1 };
    },
    add(rows) {
      for (const { name } of rows) shown.add(name);
      return rows.map(({ name }) => name);
    },
    remove: (_, names) => names.forEach((name) => void shown.delete(name)),
    poke: () => {},
  });
  async function look(change: Partial<typeof view>) {
    Object.assign(view, change);
    places.update();
    await runtime.advance(300);
    return [...shown].sort();
  }
  return { places, runtime, view, shown, asked, broken, landings, state, look };
}

beforeEach(() => void vi.spyOn(console, 'warn').mockReturnValue());

test('names follow the view, and only those that it can show', async () => {
  const { places, asked, look } = world(6);
  expect(await look({})).toEqual([]);
  places.start();
  expect(await look({})).toEqual(['450/1', '450/2', '450/3', '450/4']);
  expect(await look({ d: 29_000 })).toHaveLength(4);
  expect(await look({ d: 40_000 })).toEqual(
    ['450', '455'].flatMap((key) => [1, 2, 3].map((tier) => `${key}/${tier}`)),
  );
  const before = asked.length;
  expect(await look({ lat: 45.23 })).toHaveLength(6);
  expect(asked).toHaveLength(before);
  expect(await look({ d: 150_000 })).toEqual(['450/1', '455/1', '460/1']);
  expect(await look({ lat: 47.4, d: 20_000 })).toEqual(
    ['470', '475'].flatMap((key) => [1, 2, 3, 4].map((tier) => `${key}/${tier}`)),
  );
  expect(asked).not.toContain('E0105_N0450');
});

test('a flat map reads what its screen covers, twelve squares at a time from the middle on', async () => {
  const { places, asked, landings, state, look } = world(14);
  state.isHeld = true;
  await look({ flat: 1, d: 150_000, lat: 48.2 });
  places.start();
  await look({});
  expect(asked).toHaveLength(1 + 12);
  expect(asked[1]).toBe('E0110_N0480');
  state.isHeld = false;
  for (const land of landings) land();
  expect(await look({})).toHaveLength(2 * 14);
});

test('a map that lies down only after it has come to rest is read as a flat one', async () => {
  const { places, look } = world(14);
  places.start();
  const around = await look({ d: 90_000, lat: 48.2 });
  expect((await look({ flat: 1 })).length).toBeGreaterThan(around.length);
});

test('a square that failed is left alone for half a minute, or until the network is back', async () => {
  const { places, runtime, shown, asked, broken, look } = world(1);
  broken.add('E0110_N0450');
  places.start();
  await look({});
  await look({ d: 40_000 });
  expect(asked).toHaveLength(2);
  broken.clear();
  await runtime.advance(30_000);
  expect(shown.size).toBe(3);
  expect(await look({ d: 20_000 })).toHaveLength(4);

  broken.add('E0110_N0450');
  places.relocate();
  await runtime.advance(0);
  expect(shown.size).toBe(0);
  broken.clear();
  places.retry();
  await runtime.advance(0);
  expect(shown.size).toBe(4);
});

test('what comes for a range that has left the screen is dropped', async () => {
  const { places, runtime, shown, landings, state, look } = world(2);
  places.start();
  await look({ d: 45_000 });
  expect(shown.size).toBe(6);
  state.isHeld = true;
  places.relocate();
  await runtime.advance(0);
  expect(shown.size).toBe(0);
  const old = landings.splice(0);
  places.relocate();
  for (const land of old) land();
  await runtime.advance(0);
  expect(shown.size).toBe(0);
});

test('a new range is read around its own camera, which is placed after the old range has gone', async () => {
  const { places, runtime, shown, view, look } = world(6);
  places.start();
  await look({});
  places.relocate();
  view.lat = 47.2;
  await runtime.advance(0);
  expect([...shown][0]).toBe('470/1');
});
