/*
 * Drives a `CellStore` through its public calls and checks which files it asks for, what it
 * answers about the ground and which revision counters move. `setup` builds a fresh store on
 * in-memory reads and a fake clock, so a test decides what each URL yields and when time passes.
 * Tests change `files` between calls to turn a failure into a success. After work that nobody
 * awaits, they call `clock.advance`, with 0 just to let pending answers land.
 */
import { ShaderMaterial, type Texture } from 'three';
import { expect, test, vi } from 'vitest';
import { type FakeRuntime, fakeRuntime } from '../../core/fake-runtime.ts';
import { statusError } from '../../core/net/fetches.ts';
import type { NqRequest } from '../../core/raster/nq-pool.ts';
import { resampled } from '../../core/raster/resample.ts';
import type { FieldEntry } from '../../forecast/records.ts';
import { cellEdges, Frame } from '../../geo/frame.ts';
import { REGIONS } from '../../geo/regions.ts';
import { type AvyLayer, NO_AVY_LAYER } from '../avy-layer.ts';
import type { DrawnGround } from '../ground-questions.ts';
import {
  LAYER_ASPECT,
  LAYER_AVALANCHE,
  LAYER_LANDCOVER,
  LAYER_SLOPE,
  LAYER_SNOW,
} from '../shader/layer-codes.ts';
import { CellStore } from './cell-store.ts';
import type { TerrainIndex } from './terrain-index.ts';

const CELL = 'E0111_N0469';
const EAST = 'E0112_N0469';
const FAR = 'E0114_N0469';
/**
 * Names a fill block after its south-west cell; `MEMBER` is another cell inside it, so a point
 * there must lead to the block's tile.
 */
const BLOCK = 'E0104_N0472';
const MEMBER = 'E0106_N0473';
/**
 * Each height tier lists different cells, so asking for a tier that a cell lacks shows which one
 * is taken instead. Only `CELL` carries a `v`, which ends up in the query of its URL.
 */
const INDEX: TerrainIndex = {
  coarse: { [CELL]: { bytes: 10, v: 'ab' }, [EAST]: { bytes: 11 } },
  far: { [FAR]: { bytes: 12 } },
  farfill: { [BLOCK]: { bytes: 13, bbox: [10.4, 47.2, 11.2, 48], cells: [BLOCK, MEMBER] } },
  detail: { [`${CELL}_q0`]: { bytes: 1 }, [`${CELL}_q1`]: { bytes: 1 } },
  detail2m: { [`${CELL}_q0`]: { bytes: 1, samples: 4501 } },
};

/** Heights that rise by 1 m east and 10 m south a sample, from 1,000 m. */
const slope = (n: number) =>
  Uint16Array.from({ length: n * n }, (_, at) => 10_000 + 10 * (at % n) + 100 * Math.floor(at / n));

/**
 * The root is `t`, so every URL begins with `t/`. The mocks are handed out with the store so that
 * a test can count calls and look at their arguments.
 */
function setup(index: TerrainIndex | null = INDEX) {
  const clock: FakeRuntime = fakeRuntime();
  const asked: string[] = [];
  // Keyed by the whole URL, query included. For `raster` a number is the samples a side and a
  // missing entry means 91; for the small reads a missing entry is a 404. An `Error` is thrown by
  // both.
  const files = new Map<string, unknown>();
  const raster = vi.fn(async (url: string, request: NqRequest) => {
    asked.push(url);
    const file = files.get(url);
    if (file instanceof Error) throw file;
    const n = (file as number) ?? 91;
    return { ...resampled({ w: n, h: n, frames: [slope(n)] }, request.side ?? n), request };
  });
  // Shared by the text, JSON and picture reads. The 404 is distinct from a thrown `TypeError`: the
  // first says that a file does not exist, the second only that it could not be read.
  const small = (url: string) => {
    const file = files.get(url);
    if (file instanceof Error) throw file;
    if (!file) throw statusError(404, url);
    return file;
  };
  const text = async (url: string) => JSON.stringify(small(url));
  const json = vi.fn(async (url: string) => small(url));
  const greyPicture = vi.fn(async (url: string) => ({ u8: small(url) as Uint8Array, w: 3, h: 3 }));
  const frame = new Frame(REGIONS.alps.frame);
  const onChange = vi.fn();
  const store = new CellStore(
    frame,
    { root: 't', index },
    { reads: { raster, text, json, greyPicture }, clock, onChange },
  );
  return { store, frame, clock, asked, files, raster, json, greyPicture, onChange };
}

/**
 * One sample is enough, because the test compares revisions and looks at no snow depth; what
 * counts is that each call gives a new object.
 */
const field = () => ({ u16: new Uint16Array(1) }) as unknown as FieldEntry;

test('a cell takes the tier that the release has, and answers its heights up to its edges', async () => {
  const { store, frame, asked, raster } = setup();
  // `CELL` is listed under `coarse` only, so a wish for `far` still ends in the coarse file; the
  // next line goes the other way.
  expect(await store.tile(CELL).setTier('far')).toBe(true);
  expect(await store.tile(FAR).setTier('coarse')).toBe(true);
  expect(await store.tile(BLOCK).setTier('coarse')).toBe(true);
  // No tier lists this cell, so the answer is false without a read, which is why three URLs follow
  // and not four.
  expect(await store.tile('E0199_N0469').setTier('coarse')).toBe(false);
  expect(asked).toEqual([
    `t/coarse/${CELL}.nq.gz?v=ab`,
    `t/far/${FAR}.nq.gz`,
    `t/farfill/${BLOCK}.nq.gz`,
  ]);
  expect(raster.mock.calls[0][1]).toMatchObject({
    out: 'codes',
    bytes: 10,
    label: 'terrain',
    tag: { what: 'heights', cell: CELL, tier: 'coarse' },
  });

  const tile = store.tile(CELL);
  const { w, e, s, n } = cellEdges(CELL);
  // 91 samples make 90 intervals. The codes are decimetres: 10,000 is 1,000 m, and the last sample
  // adds 90 × 1 m east and 90 × 10 m south, giving 1,990 m.
  expect(tile.heights).toMatchObject({ N: 90, zmin: 1000, zmax: 1000 + 90 + 900 });
  // The middle falls on sample 45 both ways, hence 1,000 + 45 + 450 = 1,495 m.
  const middle = frame.toWorld((w + e) / 2, (s + n) / 2);
  expect(store.heightAt(...middle)).toBeCloseTo(1000 + 45 + 450, 3);
  // World z grows to the south, so adding width and depth to the origin reaches the south-east
  // corner, the highest sample. The edge itself still has a height; a centimetre beyond it there
  // is none.
  const [x0, z0, width, depth] = tile.rect;
  expect(tile.heightAt(x0 + width, z0 + depth)).toBeCloseTo(1990, 6);
  expect(tile.heightAt(x0 + width + 0.01, z0)).toBeNaN();
  expect(store.finestResAt(...middle)).toBeCloseTo(depth / 90, 6);
  // Blanks the north-west sample alone. A point one metre inside that corner lies in the first
  // interval and leans on it, so it must give NaN and not a height pulled towards zero.
  tile.heights?.u16.fill(0, 0, 1);
  expect(tile.heightAt(x0 + 1, z0 + 1)).toBeNaN();
});

test('a point finds its cell, also in a block of many', () => {
  const { store, frame } = setup();
  const at = (lon: number, lat: number) => store.tileAt(...frame.toWorld(lon, lat))?.cell;
  store.tile(CELL);
  store.tile(EAST);
  store.tile(BLOCK);
  expect(at(11.15, 46.95)).toBe(CELL);
  // The edge between two cells is sharp: a ten-millionth of a degree past the east side already
  // belongs to the neighbour.
  expect(at(cellEdges(CELL).e + 1e-7, 46.95)).toBe(EAST);
  expect(at(cellEdges(CELL).w + 1e-9, 46.95)).toBe(CELL);
  // This point lies in `MEMBER`, which has no tile of its own; the block was entered under the key
  // of each cell it lists. Dropping the block has to remove those keys too.
  expect(at(10.65, 47.35)).toBe(BLOCK);
  store.drop(BLOCK);
  expect(at(10.65, 47.35)).toBeUndefined();
  // Dropping a cell changes what cells hold, but clears no snow for another day, so only the first
  // counter moves.
  expect(store.fieldsRev).toBe(1);
  expect(store.fieldEpoch).toBe(0);
});

test('a failed read is counted and tried again, a dropped one only tried again', async () => {
  const { store, files } = setup();
  const url = `t/coarse/${CELL}.nq.gz?v=ab`;
  const tile = store.tile(CELL);
  files.set(url, new Error('500'));
  expect(await tile.setTier('coarse')).toBe(false);
  // An error marked `stale` stands for a read that was given up, so `failed` stays at 1 after two
  // reads without success.
  files.set(url, Object.assign(new Error(), { stale: true }));
  expect(await tile.setTier('coarse')).toBe(false);
  // `wantTier` has to be back at null, or the next `setTier` would take the wish for one already
  // under way.
  expect([tile.failed, tile.wantTier]).toEqual([1, null]);
  files.delete(url);
  // Two wishes for the same tier share one promise, and the success sets the failure count back to
  // 0.
  const both = [tile.setTier('coarse'), tile.setTier('coarse')];
  expect(both[0]).toBe(both[1]);
  expect(await both[0]).toBe(true);
  expect(tile.failed).toBe(0);
});

test('a cell that is made anew keeps the read of the one before it alive', async () => {
  const { store, raster } = setup();
  void store.tile(CELL).setTier('coarse');
  store.drop(CELL);
  // Asks the `alive` callback of the first request, which is what tells the reader whether anyone
  // still waits for it.
  const isWanted = () => raster.mock.calls[0][1].alive?.();
  expect(isWanted()).toBe(false);
  // The new tile joins the pending read of the dropped one. `alive` turns true again, and the file
  // is read once for both.
  const again = store.tile(CELL).setTier('coarse');
  expect(isWanted()).toBe(true);
  expect(await again).toBe(true);
  expect(raster).toHaveBeenCalledTimes(1);
});

test('only a cleared day moves the epoch of the fields', () => {
  const { store } = setup();
  const tile = store.tile(CELL);
  const [a, b] = [field(), field()];
  const revs = () => [store.fieldsRev, store.fieldEpoch];
  tile.setFields(null, null);
  expect(revs()).toEqual([0, 0]);
  tile.setFields(a, b);
  tile.setFields(a, b);
  expect(revs()).toEqual([1, 0]);
  // Leaving out the second day drops `b` while the shown day stays, so the epoch holds; it moves
  // below, when the shown day goes as well.
  tile.setFields(a);
  expect(revs()).toEqual([2, 0]);
  tile.setFields();
  expect(revs()).toEqual([3, 1]);
});

test('the bound scene alone answers for the ground', async () => {
  const { store, frame } = setup();
  await store.tile(CELL).setTier('coarse');
  const point = frame.toWorld(11.15, 46.95);
  expect(store.sightHeightAt(...point)).toBe(store.heightAt(...point));
  // Coarse heights stand in for `heightAt`, but not for what is drawn: without a scene nothing is
  // drawn, even though the cell has loaded.
  expect([store.drawnHeightAt(...point), store.drawnStepAt(...point)]).toEqual([
    Number.NaN,
    Number.NaN,
  ]);
  expect(store.slopeAspectAt(...point)).toBeUndefined();
  const nothing = () => Number.NaN;
  // The scene gives NaN for `heightAt` and 7 for `finestHeightAt`, which tells apart the method
  // each answer comes from.
  const scene: DrawnGround = {
    surfaceRevision: 0,
    intersect: () => null,
    heightAt: nothing,
    finestHeightAt: () => 7,
    finestResAt: nothing,
    drawnStepAt: nothing,
  };
  store.bindSurface(scene);
  // The cell still holds a height here. Once a scene is bound its NaN stands, with no falling back
  // to the cell.
  expect(store.heightAt(...point)).toBeNaN();
  expect(store.drawnHeightAt(...point)).toBe(7);
});

test('uniforms fade over 220 ms, and a new fade takes the place of the old one', () => {
  const { store, clock } = setup();
  const { ovOn } = store.shared;
  const [first, second] = [vi.fn(), vi.fn()];
  expect(store.tick(clock.ticksMs())).toBe(false);
  store.animate(ovOn, 1, first);
  expect(store.tick(110)).toBe(true);
  expect(ovOn.value).toBeCloseTo(0.5);
  // The fake clock has not moved, as `tick` is only told a time, so this fade also starts at 0 and
  // is over at 220. The replaced fade's callback is not called.
  store.animate(ovOn, 0, second);
  expect(store.tick(220)).toBe(true);
  expect([ovOn.value, store.tick(230)]).toEqual([0, false]);
  expect([first.mock.calls.length, second.mock.calls.length]).toEqual([0, 1]);
});

test.each([
  [LAYER_AVALANCHE, { AVY: 1 }],
  [LAYER_SLOPE, { SLOPES: 1 }],
  [LAYER_ASPECT, { SLOPES: 1 }],
  [LAYER_LANDCOVER, { LANDCOVER: 1 }],
])('what layer %i alone needs is compiled in only while it shows', (layer, defines) => {
  const { store } = setup();
  const material = store._track(new ShaderMaterial());
  const { layerMode, prevMode, prevMix } = store.shared;
  layerMode.value = layer;
  // The first tick finds the new layer and recompiles, which calls for a frame; the second finds
  // nothing changed.
  expect([store.tick(0), store.tick(0)]).toEqual([true, false]);
  expect(material.defines).toEqual(defines);
  // The layer is now the outgoing one, still mixed in at 0.2, so its samplers must stay until the
  // mix reaches 0.
  [layerMode.value, prevMode.value, prevMix.value] = [LAYER_SNOW, layer, 0.2];
  expect(store.tick(0)).toBe(false);
  prevMix.value = 0;
  expect(store.tick(0)).toBe(true);
  expect(material.defines).toEqual({});
});

test('land cover is read once for many samples, and one that does not exist never again', async () => {
  const { store, frame, clock, files, greyPicture } = setup();
  files.set('t/landcover/index.json', { cells: [CELL, EAST] });
  // Three rows of three from the north: the north-east corner reads 30 and the south-west corner
  // 70.
  files.set(`t/landcover/${CELL}.png`, Uint8Array.of(10, 20, 30, 40, 50, 60, 70, 80, 90));
  const { w, e, s, n } = cellEdges(CELL);
  const corner = frame.toWorld(e - 1e-6, n - 1e-6);
  const loaded = vi.fn();
  expect(store.landcoverAtAny(...corner, loaded)).toBe(-1);
  expect(store.landcoverAtAny(...corner, loaded)).toBe(-1);
  expect(store.landCover.lcBusy).toBe(1);
  // The same callback was handed in twice while one read was pending, and it is called once.
  await clock.advance(0);
  expect(loaded).toHaveBeenCalledTimes(1);
  expect(store.landcoverAtAny(...corner)).toBe(30);
  expect(store.landcoverAtAny(...frame.toWorld(w + 1e-6, s + 1e-6))).toBe(70);

  // This point lies in `EAST`, which the index lists though its picture gives a 404. It therefore
  // does not count as missing up front, unlike the unlisted cell at 11.45.
  const missing = frame.toWorld(11.25, 46.95);
  expect(store.landCover.isMissing(...missing)).toBe(false);
  expect(store.landCover.isMissing(...frame.toWorld(11.45, 46.95))).toBe(true);
  // Asks three times with 100 seconds in between; the 404 is remembered, so the total stays at one
  // read for `CELL` and one for `EAST`.
  for (const waitMs of [0, 100_000, 0]) {
    store.landcoverAtAny(...missing);
    await clock.advance(waitMs);
  }
  expect(greyPicture).toHaveBeenCalledTimes(1 + 1);

  const tile = store.tile(CELL);
  tile.setLandcover(true);
  tile.setLandcover(false);
  await clock.advance(0);
  expect(tile.lc).toBeNull();
});

test('land cover comes by itself after reads that failed, and nobody calls it unpublished', async () => {
  const { store, clock, files, json } = setup();
  const [index, picture] = ['t/landcover/index.json', `t/landcover/${CELL}.png`];
  for (const file of [index, picture]) files.set(file, new TypeError('Failed to fetch'));
  const [answer, failed] = [vi.fn(), vi.fn()];
  // `failed` reports the first failure at once, while the promise stays open until a later try
  // brings the index.
  void store.landCover.index(failed).then(answer);
  const tile = store.tile(CELL);
  tile.setLandcover(true);
  await clock.advance(0);
  expect([store.landCover.hasFailed, failed.mock.calls.length]).toEqual([true, 1]);
  expect(answer).not.toHaveBeenCalled();
  files.set(index, { cells: [CELL] });
  await clock.advance(60_000);
  expect(answer).toHaveBeenCalledWith(expect.objectContaining({ format: 'png' }));
  // The index has come on its second read, but the picture still fails, so the tile goes on
  // without land cover until the next try.
  expect([store.landCover.hasFailed, json.mock.calls.length, tile.lc]).toEqual([false, 2, null]);
  files.set(picture, Uint8Array.of(10, 20, 30, 40, 50, 60, 70, 80, 90));
  await clock.advance(60_000);
  expect(tile.lc?.n).toBe(3);
});

test('a broken index of land cover leaves the range without, and nobody waiting', async () => {
  const { store, frame, clock, files } = setup();
  // A number where a list of cells belongs. The read itself succeeds, so the waiting callback must
  // be released even though there is nothing to show.
  files.set('t/landcover/index.json', { cells: 18 });
  const loaded = vi.fn();
  store.landcoverAtAny(...frame.toWorld(11.15, 46.95), loaded);
  await clock.advance(0);
  expect([store.landCover.lcBusy, loaded.mock.calls.length]).toEqual([0, 1]);
});

test('a list of heights that could not be read is not taken for an empty one, and comes by itself', async () => {
  const { store, clock, files } = setup();
  const list = 't/tree/index_d10.json';
  files.set(list, new TypeError('Failed to fetch'));
  // The `d10` list failed to load, so nothing is known of it. The list for `mid60` is a 404, a
  // definite answer that there are no such heights, and so counts as known.
  expect([await store.release.knows('d10'), await store.release.knows('mid60')]).toEqual([
    false,
    true,
  ]);
  files.set(list, { levels: { d10: { keys: { [`${CELL}_q0`]: { b: 5 } } } } });
  await clock.advance(10_000);
  expect(await store.release.knows('d10')).toBe(true);
  expect(store.release.has('d10', `${CELL}_q0`)).toBe(true);
});

test('finer heights are put together from tiles of the tree', async () => {
  const { store, files, asked } = setup();
  const quarters = [0, 1, 2, 3].map((k) => [`${CELL}_q${k}`, { b: 5 }] as const);
  const keys = Object.fromEntries(quarters);
  files.set('t/tree/index.json', { levels: { q60: { keys } } });
  // `has` answers only from a list already read, so it is false until `knows` has fetched it.
  expect(store.release.has('mid60', CELL)).toBe(false);
  expect(await store.release.knows('mid60')).toBe(true);
  expect(store.release.has('mid60', CELL)).toBe(true);
  // Four quarters of 5 bytes each.
  expect(store.release.bytes('mid60', CELL)).toBe(20);
  expect(store.release.has('mid60', EAST)).toBe(false);
  expect(store.release.has('mid60', CELL)).toBe(true);
  // The first quarter is listed in both detail tiers and the 2 m one wins; the third is in
  // neither.
  expect(store.release.detailTier(`${CELL}_q0`)).toBe('detail2m');
  expect(store.release.detailTier(`${CELL}_q1`)).toBe('detail');
  expect(store.release.detailTier(`${CELL}_q2`)).toBeNull();
  const { w, frames } = await store.release.heightsRaw('mid60', CELL, 'route');
  expect(asked).toHaveLength(4);
  // Neighbouring tiles share their border samples, so two of 91 make 181. Each mocked tile starts
  // again at 10,000, so the last sample is that of a single tile, 19,900.
  expect([w, frames[0][0], frames[0][w * w - 1]]).toEqual([181, 10_000, 10_000 + 900 + 9000]);
  // `side` resamples the joined grid to 361, while `filedW` keeps the 181 that the files hold.
  const closer = await store.release.heightsRaw('mid60', CELL, 'route', { side: 361 });
  expect([closer.w, closer.filedW, closer.frames[0].at(-1)]).toEqual([361, 181, 19_900]);
  files.set(`t/tree/q60/${CELL}_q3.nq.gz`, 46);
  await expect(store.release.heightsRaw('mid60', CELL, 'route')).rejects.toThrow('unlike sizes');
});

function avalancheLayer() {
  // Keeps the resolver of each `region` call in order, so a test can settle the reads when and as
  // it likes.
  const answers: ((region: unknown) => void)[] = [];
  const region = vi.fn(() => new Promise((answer) => answers.push(answer)));
  const layer = { ...NO_AVY_LAYER, region, bulTex: {} as Texture } as unknown as AvyLayer;
  return { layer, region, answer: (at: number, raster: unknown) => answers[at](raster) };
}

test('a wanted avalanche region overtakes an idle one', async () => {
  const { store, clock } = setup();
  const tile = store.tile(CELL);
  expect(tile.setAvalanche(true)).toBe(false);
  const { layer, region, answer } = avalancheLayer();
  store.setAvalanche(layer);
  void tile.setAvalanche(true, { low: true });
  void tile.setAvalanche(true);
  expect(region).toHaveBeenCalledTimes(2);
  const raster = {};
  // The idle read answers first, yet its raster must not be kept, because the more urgent read has
  // taken its place.
  answer(0, {});
  answer(1, raster);
  await clock.advance(0);
  expect(tile.avyReg).toBe(raster);
  void tile.setAvalanche(false);
  void tile.setAvalanche(true, { low: true });
  // A read that brings no region takes the wish back.
  answer(2, null);
  await clock.advance(0);
  expect(tile.wantAvy).toBe(false);
});

test('a tapped spot asks for its region once, but never for a block of cells', async () => {
  const { store, frame, clock } = setup();
  const { layer, region, answer } = avalancheLayer();
  store.setAvalanche(layer);
  store.tile(CELL);
  store.tile(BLOCK);
  const ready = vi.fn();
  const spot = frame.toWorld(11.15, 46.95);
  expect(store.ensureSpotRegion(...spot, ready)).toBeNull();
  expect(store.ensureSpotRegion(...spot, ready)).toBeNull();
  // Lies in the very cell the block is named after. The region raster of that cell would cover
  // only a corner of the block, so none is asked for.
  expect(store.ensureSpotRegion(...frame.toWorld(10.45, 47.25), ready)).toBeNull();
  expect(region).toHaveBeenCalledTimes(1);
  answer(0, {});
  await clock.advance(0);
  expect(ready).toHaveBeenCalledTimes(2);
});

test('nothing answers after the end', async () => {
  const { store, frame, clock } = setup();
  const tile = store.tile(CELL);
  const read = tile.setTier('coarse');
  // Ends the store while the read is under way; the late heights must reach neither the tile nor
  // the cache.
  store.dispose();
  expect(await read).toBe(false);
  await clock.advance(0);
  expect([tile.heights, store.tiles.size, store.release.heightCache.map.size]).toEqual([
    null,
    0,
    0,
  ]);
  expect(store.heightAt(...frame.toWorld(11.15, 46.95))).toBeNaN();
});
