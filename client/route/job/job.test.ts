import { expect, test, vi } from 'vitest';
import { METRES_PER_DEGREE } from '../../geo/frame.ts';
import { ROUTE_FINDER } from '../search/finder.ts';
import { grid } from '../search/made-up-ground.ts';
import type { XZ } from '../search/route-grid.ts';
import { fromLattice, keysUnder, type LatticeKind, planBox } from '../terrain/lattice.ts';
import { cellTile, type HeightAt, quarterTile } from '../terrain/made-up-tiles.ts';
import type { HeightCodes } from '../terrain/sample-grid.ts';
import { avoidLayer } from './avoid-layer.ts';
import { shunLakes } from './lakes.ts';
import { cropCorridorJob, type RouteSearchJob, routeJob } from './route-job.ts';
import { SourceCache } from './source-cache.ts';

const ORIGIN = [11.13, 46.93] as const;
const KY = METRES_PER_DEGREE;
const KX = KY * Math.cos((47 * Math.PI) / 180);
const toGeo = ([x, z]: XZ) => [ORIGIN[0] + x / KX, ORIGIN[1] - z / KY] as const;

function plan(kind: LatticeKind, a: XZ, b: XZ, more: Partial<RouteSearchJob> = {}): RouteSearchJob {
  const box = planBox(kind, [toGeo(a), toGeo(b)], 600, KX, KY)!;
  const x = (gx: number) => (fromLattice(kind, gx) - ORIGIN[0]) * KX;
  const z = (gn: number) => (ORIGIN[1] - fromLattice(kind, gn)) * KY;
  const { qs, cs } = keysUnder(box);
  return {
    box,
    x0: x(box.gx0),
    z0: z(box.gn1),
    dx: x(1) - x(0),
    dz: z(0) - z(1),
    qkeys: qs,
    cells: cs,
    a,
    b,
    line: null,
    radii: null,
    prof: 'skin',
    risk: 1,
    maxExpand: 900_000,
    ...more,
  };
}

/** A flank that rises to the north, cut by a band without ground but for a gap in the east. */
const flank: HeightAt = (lon, lat) => {
  const [x, z] = [(lon - ORIGIN[0]) * KX, (ORIGIN[1] - lat) * KY];
  return z > -520 && z < -480 && x < 300 ? Number.NaN : 1800 - z / 5;
};
const cells = new Map<string, HeightCodes>();
const quarters = new Map<string, HeightCodes>();
const cget = (id: string) => cells.get(id) ?? cells.set(id, cellTile(id, flank)).get(id)!;
const qget = (key: string) =>
  quarters.get(key) ?? quarters.set(key, quarterTile(key, flank)).get(key)!;
const none = () => null;

const A: XZ = [0, 0];
const B: XZ = [0, -1000];
const paint = { line: [[0, -250], [0, -750]], radii: [60, 60] } satisfies Partial<RouteSearchJob>; // biome-ignore format: a line

function widest(answer: Awaited<ReturnType<typeof routeJob>>): number {
  if (!('pts' in answer) || !answer.pts) throw new Error(JSON.stringify(answer));
  expect([...answer.pts.slice(0, 2), ...answer.pts.slice(-2)]).toEqual([...A, ...B]);
  return answer.pts.reduce((most, value, i) => (i % 2 ? most : Math.max(most, value)), 0);
}

test('a route goes around what it cannot cross, and leaves its paint only for that', async () => {
  const free = await routeJob(ROUTE_FINDER, plan(10, A, B), qget, cget);
  expect(widest(free)).toBeGreaterThan(290);
  expect(free).toMatchObject({ res: '10 m', t: { retry: false, cut: false } });

  // The paint runs into the gap in the ground: the whole box is tried, then all of its ground.
  const painted = plan(10, A, B, paint);
  const left = await routeJob(ROUTE_FINDER, painted, qget, cget);
  expect(widest(left)).toBeGreaterThan(290);
  expect(left.t).toMatchObject({ retry: true, n: painted.box.w * painted.box.h });

  const open = [[0, -250], [380, -500], [0, -750]] as const; // biome-ignore format: a line
  const followed = await routeJob(
    ROUTE_FINDER,
    plan(10, A, B, { line: open, radii: [60, 60, 60] }),
    qget,
    cget,
  );
  expect(widest(followed)).toBeGreaterThan(290);
  expect(followed.t.retry).toBe(false);
  expect(followed.t.n).toBeLessThan(0.5 * painted.box.w * painted.box.h);
});

test('without fine ground the route is planned again, without any it says so', async () => {
  const noFine = await routeJob(ROUTE_FINDER, plan(10, A, B, paint), none, cget);
  expect(noFine).toMatchObject({ nofine: true, res: '10 m' });
  expect(await routeJob(ROUTE_FINDER, plan(30, A, B), none, cget)).toMatchObject({ res: '30 m' });
  const nothing = await routeJob(ROUTE_FINDER, plan(30, A, B), none, none);
  expect(nothing).toMatchObject({ error: 'there is no terrain model here' });
  const tooLarge = { maxExpand: 100 };
  const cut = { cut: true, expanded: 101 };
  const fine = await routeJob(ROUTE_FINDER, plan(10, A, B, tooLarge), qget, cget);
  expect(fine).toMatchObject({ nofine: true, t: cut });
  const coarse = await routeJob(ROUTE_FINDER, plan(30, A, B, tooLarge), none, cget);
  expect(coarse).toMatchObject({ pts: null, t: cut });
});

test('a route leads around a lake, unless the paint leads over it', async () => {
  const lake: HeightAt = (lon, lat) => {
    // The way around its eastern shore is the shorter one.
    const fromMiddle = Math.hypot((lon - ORIGIN[0]) * KX + 50, (ORIGIN[1] - lat) * KY + 500);
    return 1800 + Math.max(0, fromMiddle - 200) / 20;
  };
  const water = new Map(plan(10, A, B).qkeys.map((key) => [key, quarterTile(key, lake)]));
  const find = async (more?: Partial<RouteSearchJob>) =>
    widest(await routeJob(ROUTE_FINDER, plan(10, A, B, more), (key) => water.get(key), none));
  expect(await find()).toBeGreaterThan(145);
  expect(await find(paint)).toBeLessThan(60);
  const valley = grid(200, 200, (c, r) => Math.round(18_000 + c / 90 + r / 30) / 10);
  expect(shunLakes(valley)).toBeUndefined();
});

test('in slices a job answers the same, or that it was cancelled', async () => {
  const job = plan(10, A, B, paint);
  const whole = await routeJob(ROUTE_FINDER, job, qget, cget);
  const yieldTick = vi.fn(async () => {});
  const sliced = await routeJob(ROUTE_FINDER, job, qget, cget, { yieldTick, slicePops: 500 });
  expect('pts' in sliced && sliced.pts).toEqual('pts' in whole && whole.pts);
  expect(yieldTick.mock.calls.length).toBeGreaterThan(5);
  const shouldCancel = () => yieldTick.mock.calls.length > 0;
  const cancelled = await routeJob(ROUTE_FINDER, job, qget, cget, { shouldCancel });
  expect(cancelled).toMatchObject({ cancelled: true });
});

test('only a small corridor is cropped to', () => {
  const job = plan(10, A, B, paint);
  const { box, x0, z0 } = cropCorridorJob(job)!;
  expect(box.gx0 - job.box.gx0).toBe(Math.round((x0 - job.x0) / job.dx));
  expect(job.box.gn1 - box.gn1).toBe(Math.round((z0 - job.z0) / job.dz));
  expect(cropCorridorJob(plan(10, A, B))).toBeNull();
  expect(cropCorridorJob(plan(10, A, B, { ...paint, radii: [600, 600] }))).toBeNull();
});

test('another route costs most on its line, and nothing where the variant leaves it', () => {
  const g = { ...grid(41, 11, () => 0), x0: 0, z0: 0, dx: 10, dz: 10 };
  const line: XZ[] = [[0, 50], [400, 50]]; // biome-ignore format: a line
  const layer = avoidLayer(g, { lines: [line], r: 50, k: 3, free: [[0, 50, 100], [300, 50, 0]] }); // biome-ignore format: circles
  const at = (x: number, z: number) => layer[(z / 10) * 41 + x / 10];
  expect([at(300, 50), at(300, 0), at(0, 50)]).toEqual([4, 1, 1]);
  expect(at(300, 25 + 5)).toBeCloseTo(1 + 3 * 0.6 ** 2, 5);
  expect(at(50, 50)).toBeCloseTo(1 + 3 * 0.5, 5);
});

test('a cache and its mirror hold the same, within the cap but for the tiles in use', () => {
  const cache = new SourceCache<string>(30);
  const tiles = (...keys: string[]) => new Map(keys.map((key) => [key, { v: key, bytes: 10 }]));
  cache.apply(['a', 'b', 'c'], tiles('a', 'b', 'c'));
  cache.apply(['a', 'd'], tiles('d'));
  expect(['a', 'b', 'c', 'd'].map((key) => cache.has(key))).toEqual([true, false, true, true]);
  expect(cache.bytes).toBe(30);
  cache.apply(['a', 'b', 'e', 'f'], tiles('b', 'e', 'f'));
  expect([cache.bytes, cache.has('c'), cache.has('a')]).toEqual([40, false, true]);
});
