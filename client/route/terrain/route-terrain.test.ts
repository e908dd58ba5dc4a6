/*
 * Checks how route terrain loads, holds and answers heights, against a made-up ground in which a
 * table of files says what exists and what fails. Loading is separate from reading: a test calls
 * `ensure` or `plan` first, and `heightAt`, `resAt` and `standIns` then tell what is held. The
 * table is looked up at each request, so a test changes it midway to let a file appear or recover.
 * Timers are collected and run by hand, so that retries come exactly when a test wants them.
 */
import { expect, test, vi } from 'vitest';
import { Frame } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { HeightTiers } from './height-tiers.ts';
import { raster, slantedPlane } from './made-up-tiles.ts';
import { createRouteTerrain, type RouteGround } from './route-terrain.ts';

const HERE: LonLat = [0.23, 42.44];
const CELL = 'E0002_N0424';
/**
 * HERE lies 0.3 of the cell from its west edge and 0.6 from its north edge: west half 0 plus south
 * half 2 makes quarter 2.
 */
const QUARTER = `${CELL}_q2`;
const frame = new Frame({ lon0: 0, lat0: 43, latRef: 42.5 });

/** Files by tier and key: samples a side, or the status of a failure. */
function makeGround(files: Record<string, number>, drawn = Number.NaN, isForSearches = true) {
  // An entry for one key goes before that of its whole tier; undefined means that no such file
  // exists.
  const status = (tier: string, key: string) => files[`${tier}/${key}`] ?? files[tier];
  const heightsRaw = vi.fn<HeightTiers['heightsRaw']>(async (tier, key, _, request) => {
    const w = status(tier, key)!;
    // 541 is a number of samples although it lies in the range of failures, so it must be let
    // through.
    if (w >= 400 && w < 600 && w !== 541) throw Object.assign(new Error(), { status: w });
    return raster(key, slantedPlane, w, request);
  });
  const release = {
    tree: null as unknown,
    tree10: null,
    knows: async (_tier: string) => true,
    has: (tier: string, key: string) => status(tier, key) !== undefined,
    // A failing status counts as there too, so the file is asked for and its failure is met.
    detailTier: (key: string) => (status('detail', key) ? 'detail' : null),
    heightsRaw,
  };
  const ts: RouteGround = {
    release,
    // With the default NaN no spot counts as drawn, so the map cannot stand in for a cell.
    finestHeightAt: () => drawn,
    finestResAt: () => 60,
    surface: null,
  };
  const timers: [ms: number, callback: () => void][] = [];
  const after = (ms: number, callback: () => void) => {
    timers.push([ms, callback]);
    // Cancelling does nothing: a cancelled callback stays in `timers` and still runs if a test
    // calls it.
    return () => {};
  };
  const terrain = createRouteTerrain({
    ts: () => ts,
    after,
    ...(isForSearches && { frame: () => frame }),
  });
  return { files, heightsRaw, release, terrain, timers };
}

test.each<{ files: Record<string, number>; res: number }>([
  { files: { detail: 1081, fine: 361 }, res: 5.15 },
  { files: { detail: 404, d10: 541, fine: 361 }, res: 10.31 },
  { files: { d15: 361, fine: 361 }, res: 15.46 },
  { files: { fine: 361 }, res: 30.92 },
  { files: { fine: 404, mid60: 181 }, res: 61.84 },
  { files: { fine: 500, coarse: 91 }, res: 123.69 },
  { files: { detail: 500, fine: 361 }, res: 30.92 },
])('the finest heights that exist answer: $files', async ({ files, res }) => {
  const { terrain } = makeGround(files);
  // Reading never loads: before `ensure` there is nothing to answer with.
  expect(terrain.heightAt(...HERE)).toBeNaN();
  // A 404 is a settled answer, that there is no such file; a 500 leaves the ground unsettled even
  // where coarser heights answer.
  expect(await terrain.ensure([HERE])).toBe(!Object.values(files).includes(500));
  expect(terrain.heightAt(...HERE)).toBeCloseTo(slantedPlane(...HERE), 0);
  // A quarter is 0.05° wide and a cell 0.1°: 1081 samples make 1080 steps of 1/21,600°, or 5.15 m,
  // and 361 in a cell make steps of 1/3600°, or 30.92 m.
  expect(terrain.resAt(...HERE)).toBeCloseTo(res, 2);
  const { slope_deg, aspect_deg } = terrain.sampleAt(...HERE);
  // The plane rises 4000 m a degree to the east, 3000 m a degree to the north.
  const [east, north] = [4000 / (111_320 * Math.cos((42.44 * Math.PI) / 180)), 3000 / 111_320];
  // The rises are about 0.049 to the east and 0.027 to the north, together 0.056, which is a slope
  // of 3.2°.
  expect(slope_deg).toBeCloseTo((Math.atan(Math.hypot(east, north)) * 180) / Math.PI, 0);
  // Heights are published in decimetres: on so gentle a slope that turns the bearing a little.
  const bearing = 180 + (Math.atan2(east, north) * 180) / Math.PI;
  // Uphill bears about 61°, so the ground faces 241°. That is far enough from north for a plain
  // difference, with no wrap at 360°.
  expect(Math.abs(aspect_deg - bearing)).toBeLessThan(12);
});

test('missing ground is remembered until another index comes, a failure is not', async () => {
  const { files, heightsRaw, release, terrain } = makeGround({ [`detail/${QUARTER}`]: 500 });
  await terrain.ensure([HERE]);
  await terrain.ensure([HERE]);
  // The failed quarter is asked for once by each `ensure`.
  expect(heightsRaw).toHaveBeenCalledTimes(2);
  files.mid60 = 181;
  await terrain.ensure([HERE]);
  expect(terrain.heightAt(...HERE)).toBeNaN();
  // Indexes are compared by identity, so any new object counts as another one.
  release.tree = {};
  await terrain.ensure([HERE]);
  expect(terrain.resAt(...HERE)).toBeCloseTo(61.84, 2);
});

test('a line over more ground than can be held has what fits, and waits for no more', async () => {
  const { heightsRaw, terrain } = makeGround({ d10: 91, fine: 91 });
  // The points lie one quarter apart, so 60 quarters in 30 cells are wanted, and only 48 quarters
  // can be held.
  const lon = Float64Array.from({ length: 60 }, (_, i) => 0.02 + i / 20);
  const line = { lon, lat: lon.map(() => 42.44) };
  expect(await terrain.ensureUnder([line])).toBe(true);
  const reads = heightsRaw.mock.calls.length;
  // Were all 60 loaded, they would drive each other out and be read again here.
  await terrain.ensureUnder([line]);
  expect(heightsRaw).toHaveBeenCalledTimes(reads);
});

test('the drawn ground stands in for a file that could not be read, for a while', async () => {
  const { files, terrain, timers } = makeGround({ fine: 503 }, 1234);
  await terrain.ensure([HERE]);
  expect(terrain.heightAt(...HERE)).toBe(1234);
  // Both points lie in the same cell, which counts once.
  expect([terrain.standIns([HERE, [0.21, 42.41]]), timers[0]![0]]).toEqual([1, 30_000]);
  files.fine = 361;
  await terrain.ensure([HERE]);
  expect(terrain.heightAt(...HERE)).toBe(1234);
  timers[0]![1]();
  expect(terrain.heightAt(...HERE)).toBe(1234);
  await terrain.ensure([HERE]);
  expect(terrain.heightAt(...HERE)).toBeCloseTo(slantedPlane(...HERE), 0);
  expect(terrain.standIns([HERE])).toBe(0);
});

test.each<{ failing: string; coarser: Record<string, number>; there: number; res: number[] }>([
  { failing: 'fine', coarser: { coarse: 91 }, there: 361, res: [124, 31] },
  { failing: 'detail', coarser: { d15: 361, fine: 361 }, there: 1081, res: [15, 5] },
])('coarser heights only stand in for $failing ones that could not be read', async (row) => {
  const { files, terrain, timers } = makeGround({ [row.failing]: 503, ...row.coarser });
  const read = async () => {
    // Without a margin, only the tiles under the point itself decide whether the plan is settled.
    const { isSettled } = await terrain.plan([HERE], 0);
    return [Math.round(terrain.resAt(...HERE)), terrain.standIns([HERE]), isSettled];
  };
  expect(await read()).toEqual([row.res[0], 1, false]);
  files[row.failing] = row.there;
  timers[0]![1]();
  expect(await read()).toEqual([row.res[1], 0, true]);
});

test('on a silent link, a stand-in answers before long while its file is asked for again', async () => {
  const { heightsRaw, terrain, timers } = makeGround({ detail: 503, d15: 361, fine: 361 });
  await terrain.ensure([HERE]);
  heightsRaw.mockReturnValue(new Promise(() => {}));
  // Taking the timers out leaves the list empty, so the second loop runs only those that the new
  // `ensure` has set. Without that loop the answer would wait forever for the silent file.
  for (const [, run] of timers.splice(0)) run();
  const answer = terrain.ensure([HERE]);
  for (const [, run] of timers.splice(0)) run();
  expect(await answer).toBe(false);
  expect(terrain.resAt(...HERE)).toBeCloseTo(15.46, 2);
});

test('until the lists of finer heights are there, what can be read only stands in for those', async () => {
  const { files, release, terrain } = makeGround({ coarse: 91 });
  release.knows = async (tier) => !/mid60|d1/.test(tier);
  expect(await terrain.ensure([HERE])).toBe(false);
  // One is the cell and the other its quarter, whose finer tiers are not yet known.
  expect([Math.round(terrain.resAt(...HERE)), terrain.standIns([HERE])]).toEqual([124, 2]);
  Object.assign(files, { mid60: 181, d10: 541 });
  // No timer runs here: the new index is enough to have both read again.
  Object.assign(release, { tree: {}, knows: async () => true });
  expect(await terrain.ensure([HERE])).toBe(true);
  expect([Math.round(terrain.resAt(...HERE)), terrain.standIns([HERE])]).toEqual([10, 0]);
});

test('what was still loading when all was forgotten is not kept', async () => {
  const { files, terrain } = makeGround({ fine: 91 });
  const late = terrain.ensure([HERE]);
  terrain.forget();
  files.fine = 361;
  const now = terrain.ensure([HERE]);
  // Both are awaited, so that the late load has had its chance to overwrite the new one. Its 91
  // samples would show as 123.69 m.
  await Promise.all([late, now]);
  expect(terrain.resAt(...HERE)).toBeCloseTo(30.92, 2);
});

test('whoever lets go of heights has had them alone, and reads them anew', async () => {
  const { heightsRaw, terrain } = makeGround({ d10: 541, fine: 361 }, Number.NaN, false);
  for (let reads = 0; reads < 2; reads++) {
    terrain.forget();
    await terrain.ensure([HERE]);
    expect(terrain.heightAt(...HERE)).toBeCloseTo(slantedPlane(...HERE), 0);
  }
  // Without a frame, the buffers of dropped tiles are cleared, so each must belong to this store
  // alone. Two rounds read one quarter and one cell each, which makes four requests.
  expect(heightsRaw.mock.calls.map(([, , , request]) => request?.isOwn)).toEqual(
    Array(4).fill(true),
  );
});

test('a search is planned on the finest lattice that has ground and room', async () => {
  const there: LonLat = [0.24, 42.45];
  const { terrain } = makeGround({ [`detail/${QUARTER}`]: 1081, fine: 361 });
  const fine = await terrain.plan([HERE, there], 500);
  expect(fine.job).toMatchObject({ box: { kind: 10 }, dz: 111_320 / 10_800 });
  expect(fine.job.qres!.get(QUARTER)).toBeCloseTo(5.15, 2);
  const { q, c } = terrain.sources(fine);
  // The box also reaches into the quarter to the north, which has no detail file. One held quarter
  // is enough for the fine lattice, and the cell fills the rest.
  expect([[...q.keys()], [...c.keys()]]).toEqual([[QUARTER], [CELL]]);

  const grid = await terrain.grid([HERE, there], 500);
  expect(grid).toMatchObject({ res: '10 m', src: '5–30 m' });
  const [lon, lat] = grid.toGeo(grid.x0 + 50 * grid.dx, grid.z0 + 40 * grid.dz);
  // Rows run from north to south: this is the 40th step south and the 50th east of the corner.
  expect(grid.H[40 * grid.w + 50]).toBeCloseTo(slantedPlane(lon, lat), 0);

  expect((await terrain.plan([HERE, there], 500, true)).job.box.kind).toBe(30);
  // The quarter under HERE has detail, so the coarse lattice is taken here only because the fine
  // box would be too large.
  expect((await terrain.plan([HERE, [0.6, 42.6]], 0)).job.box.kind).toBe(30);
  await expect(terrain.plan([HERE, [1.5, 43]])).rejects.toThrow('too far apart to route in one go');
  const unready = { ts: () => null, frame: () => null, after: () => () => {} };
  await expect(createRouteTerrain(unready).plan([HERE])).rejects.toThrow('the map is not ready');
});
