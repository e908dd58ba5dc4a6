/*
 * Tries the fall line, the features and the scan of a route on made-up grids. Most come from
 * `slope`, whose rows are all alike, so that results can be worked out from metres east alone.
 * `regions` and `jobAt` give the ratings and samples, and `routeHazards` joins them with the
 * grid's features into one value a sample.
 */
import { expect, test } from 'vitest';
import { indexRegions } from '../../bulletins/danger/region-index.ts';
import { FLAG } from '../../bulletins/inputs-row.ts';
import { REG_N, REG_STEP_DEG, writeRegionRow } from '../worker/cell-regions.ts';
import { cliffFacts, fallLine, spotFallLine } from './fall-line.ts';
import { gridFeatures, type RouteGrid } from './features.ts';
import { type HazardJob, routeHazards, routeHazardsAsync } from './hazards.ts';
import { regionsAround } from './regions-around.ts';

const tan = (degrees: number) => Math.tan((degrees * Math.PI) / 180);

/** A slope that falls to the east, its steepness by metres from the west edge. */
function slope(w: number, h: number, d: number, steepness: (x: number) => number): RouteGrid {
  // Each step takes the steepness at the middle between two samples; a negative one makes the
  // ground rise to the east.
  const line = [3000];
  for (let x = 1; x < w; x++) line.push(line[x - 1] - d * tan(steepness((x - 0.5) * d)));
  const H = Float32Array.from({ length: w * h }, (_, k) => line[k % w]);
  return { w, h, dx: d, dz: d, x0: 0, z0: 0, H, res: '10 m' };
}

test('follows the fall line over a cliff to flat ground', () => {
  // The steps with their middles at 55, 65 and 75 m are the cliff: 30 m across and about 52 m
  // down.
  const grid = slope(60, 5, 10, (x) => (x > 50 && x < 80 ? 60 : x < 120 ? 35 : 5));
  const line = fallLine(grid, 2 * 60, (k) => grid.H[k]);
  expect(line).toMatchObject({ at: 50, end: 80, flatEnd: true });
  expect(line.drop).toBeCloseTo(30 * tan(60), 1);
  expect(cliffFacts(line)).toEqual({ deg: 50, at: 50, run: 30, drop: 50, flatAt: 140 });
  const { below } = routeHazards(grid, gridFeatures(grid), jobAt([[0, 20]]));
  expect(below[0]).toBeCloseTo(line.drop, 3);
});

test('does not call the edge of what has been read flat ground', () => {
  const grid = slope(20, 5, 10, () => 35);
  // Columns from 6 on read as NaN, so the line stops at column 5, after 50 m, without having found
  // flat ground.
  const known = (k: number) => (k % 20 < 6 ? grid.H[k] : Number.NaN);
  expect(fallLine(grid, 2 * 20, known)).toMatchObject({ flatEnd: false, len: 50 });
  const pit = (k: number) => (k === 2 * 20 + 5 ? 0 : 100);
  expect(fallLine(grid, 2 * 20 + 5, pit)).toMatchObject({ flatEnd: true, len: 0 });
});

test.each([
  [0.5, 1.5],
  [0.8, 1.6],
  [4, 8],
  [13, 13],
])('reads ground drawn every %d m in steps of %d m', (drawn, step) => {
  const line = spotFallLine((x) => 2000 - x, 0, 0, drawn, drawn);
  expect(line).toMatchObject({ sx: step, sz: step, flatEnd: false, drop: 0 });
  expect(spotFallLine(() => Number.NaN, 0, 0, drawn, drawn)).toBeNull();
});

/**
 * Regions of one job need equally many ratings, since `GroundRisk` divides the length of all rows
 * by the number of regions.
 */
type Rows = readonly (readonly [dl: number, ce: number, aspMask: number, flags: number])[];

/** Regions side by side from west to east, each as wide as the others; the last goes on beyond `widthM`. */
const regions = (all: readonly Rows[], widthM = 1): HazardJob['regions'] => ({
  idx: Uint16Array.from(all, (_, i) => i + 1),
  w: all.length,
  h: 1,
  rect: [0, 0, widthM, 1],
  count: all.length,
  rows: Float32Array.from(all.flat(2)),
});

/** All in one region: level 3, above 2,000 m, on all aspects. */
function jobAt(points: readonly (readonly [number, number])[], dl = 3): HazardJob {
  return {
    xs: Float64Array.from(points, ([x]) => x),
    zs: Float64Array.from(points, ([, z]) => z),
    regions: regions([[[dl, 2000, 255, 0]]]),
  };
}

test('tells a slope that may release from the flat ground below it', () => {
  const grid = slope(90, 41, 10, (x) => (x < 300 ? 40 : 2));
  const features = gridFeatures(grid);
  // On the slope, 20 m out from its foot, 500 m out, and off the grid. From the third, the foot is
  // just within the search but only about 17 m higher, where 27° asks for 255 m. The last returns
  // early and keeps its NaN.
  const points = [
    [100, 200],
    [320, 200],
    [800, 200],
    [-50, 0],
  ] as const;
  const { on, under, underDist, msa } = routeHazards(grid, features, jobAt(points));
  expect([...on].map((share) => Math.round(3 * share))).toEqual([3, 0, 0, Number.NaN]);
  expect(msa[0]).toBe(40);
  expect(Math.round(3 * under[1])).toBe(3);
  expect(underDist[1]).toBeGreaterThanOrEqual(50);
  expect(under[2]).toBe(0);
  expect(routeHazards(grid, features, jobAt(points, 0)).under[1]).toBe(0);
});

test('a ridge in between holds a slide back', () => {
  const grid = slope(90, 41, 10, (x) => (x < 300 ? 40 : 2));
  // Column 33 now stands 40 m higher, more than the 15 m that a slide may climb. The features stay
  // those of the smooth grid, so both runs have the same slopes that may release.
  const H = grid.H.map((z, k) => (k % 90 === 33 ? z + 40 : z));
  const features = gridFeatures(grid);
  const behind = routeHazards({ ...grid, H }, features, jobAt([[360, 200]]));
  expect(behind.under[0]).toBe(0);
  expect(routeHazards(grid, features, jobAt([[360, 200]])).under[0]).toBeGreaterThan(0);
});

const classOf = (share: number) => Math.round(3 * share);

/** Metres from the west edge; the border of the two regions lies at 600. */
const acrossStream = { at: 590, steepness: (x: number) => (x < 700 ? 0 : -36) };
/**
 * The far side of the ridge lies in the second region. Its nearest samples past the crest are 500
 * m from the route and about 247 m up, short of the 255 m that 27° asks for.
 */
const belowRidge = { at: 110, steepness: (x: number) => (x < 250 ? 0 : x < 600 ? -36 : 36) };

test.each([
  ['a higher level across the stream', acrossStream, 1, 3, [0, 3]],
  ['a lower level across the stream', acrossStream, 3, 1, [0, 0]],
  ['a higher level behind the ridge', belowRidge, 1, 4, [0, 0]],
  ['a lower level behind the ridge', belowRidge, 3, 1, [0, 3]],
  ['a route that nobody rates', acrossStream, 0, 3, [Number.NaN, 3]],
  ['slopes that nobody rates: the route speaks for them', acrossStream, 3, 0, [0, 3]],
])('each slope goes by its own region: %s', (_, { at, steepness }, here, there, classes) => {
  const grid = slope(120, 41, 10, steepness);
  // With level 0 here, `on` stays NaN while rated slopes above still count. With level 0 there,
  // `seenFrom` lends those slopes the row of the route's region.
  const levels = [here, there].map((dl): Rows => [[dl, 2000, 255, 0]]);
  const job = { ...jobAt([[at, 200]]), regions: regions(levels, 1200) };
  const { on, under } = routeHazards(grid, gridFeatures(grid), job);
  expect([on[0], under[0]].map(classOf)).toEqual(classes);
});

test('tells regions apart just where the map does', () => {
  const outline = (id: string, ...ring: (readonly [lon: number, lat: number])[]) => {
    const geometry = { type: 'Polygon', coordinates: [[...ring, ring[0]]] } as const;
    return { id, geometry };
  };
  // `far` comes first but lies outside the box, so the other two must be numbered 1 and 2 by their
  // place among the near ones. `east` ends at 47.06, which leaves ground of no region in the
  // north.
  const index = indexRegions({
    features: [
      outline('far', [12, 47], [13, 47], [13, 48]),
      outline('west', [9, 46], [10, 46], [10.1, 48], [9, 48]),
      outline('east', [10, 46], [11, 46], [11, 47.06], [10.05, 47.06]),
    ],
  });
  const cell = { op: 'cell', w: 10, s: 47, e: 10.1, n: 47.1, size: REG_N, cov: null } as const;
  const numbers = new Map([
    ['west', 1],
    ['east', 2],
  ]);
  const issue = { daily: {}, regions: index, period: 'morning' } as const;
  const { idx, w, h, box, count } = regionsAround(issue, [10.02, 10.08], [47.03, 47.07]);
  // The box begins half a step beside the map's places, so half a step inward is the middle of its
  // first texel.
  const column = Math.round((box[0] + REG_STEP_DEG / 2 - cell.w) / REG_STEP_DEG);
  const row = Math.round((cell.n - box[3] + REG_STEP_DEG / 2) / REG_STEP_DEG);
  const onMap = Array.from({ length: h }, (_, j) => {
    const line = new Uint8Array(4 * REG_N);
    writeRegionRow(line, 0, row + j, cell, index, numbers, () => 0);
    return Array.from({ length: w }, (_, i) => line[4 * (column + i)]);
  });
  expect(count).toBe(2);
  expect([...idx]).toEqual(onMap.flat());
  expect(new Set(idx)).toEqual(new Set([0, 1, 2]));
});

test('tells an estimate by which slopes above a route are rated', () => {
  const grid = slope(120, 41, 10, acrossStream.steepness);
  const features = gridFeatures(grid);
  const rated = regions([[[2, 2000, 255, 0]], [[3, 2000, 255, FLAG.ESTIMATED]]], 1200);
  const isEstimated = (x: number) =>
    routeHazards(grid, features, { ...jobAt([[x, 200]]), regions: rated }).isEstimated;
  // From 100 m, the slope that begins at 700 m is out of reach. At 590 m the estimate comes from
  // the slope above, at 650 m already from the sample's own region.
  expect([100, acrossStream.at, 650].map(isEstimated)).toEqual([false, true, true]);
});

test('however many slopes a moraine holds back, an open one behind them is found', () => {
  const grid = slope(120, 101, 10, (x) => (x < 550 ? 45 : x < 750 ? 0 : -40));
  const H = grid.H.map((z, k) => (k % 120 === 57 ? z + 20 : z));
  const { under, underDist } = routeHazards(
    { ...grid, H },
    gridFeatures({ ...grid, H }),
    jobAt([[600, 500]]),
  );
  // The raised column blocks the nearer slope in the west. In the east, ground 380 m away is still
  // just under the 27° line; at 390 m it is about 201 m up, over the 199 m needed.
  expect([classOf(under[0]), underDist[0]]).toEqual([3, 390]);
});

test('a rock wall releases no slab, at the highest danger either', () => {
  const under = (steepness: number) => {
    const grid = slope(90, 121, 10, (x) => (x < 600 ? steepness : 2));
    return routeHazards(grid, gridFeatures(grid), jobAt([[660, 600]], 5)).under[0];
  };
  expect([under(50), under(70)]).toEqual([1, 0]);
});

test('reads a zone that lies below an elevation downward', () => {
  // The sample lies at about 2,927 m, above one of the elevations tried and below the other, so
  // the flag decides whether the zone holds it.
  const grid = slope(40, 41, 10, () => 36);
  const features = gridFeatures(grid);
  const job = jobAt([[100, 200]]);
  const risk = (flags: number, ce: number) =>
    routeHazards(grid, features, { ...job, regions: regions([[[2, ce, 255, flags]]]) }).ln[0];
  expect(risk(FLAG.BELOW, 2000)).toBeLessThan(risk(0, 2000));
  expect(risk(FLAG.BELOW, 3800)).toBeGreaterThan(risk(0, 3800));
});

test('goes by the worst of several problems, as the map does', () => {
  const grid = slope(40, 41, 10, () => 36);
  const features = gridFeatures(grid);
  const job = jobAt([[100, 200]]);
  // At about 2,927 m the sample is outside the wet zone and inside the wind zone. The higher level
  // must not win by itself: each row is weighed with its own elevation before the maximum is
  // taken.
  const [wet, wind]: Rows = [
    [3, 2000, 255, FLAG.BELOW],
    [2, 2400, 255, 0],
  ];
  const risk = (...rows: Rows) =>
    routeHazards(grid, features, { ...job, regions: regions([rows]) }).ln[0];
  expect(risk(wet, wind)).toBe(risk(wind));
  expect(risk(wind)).toBeGreaterThan(risk(wet));
});

test('yields while it works, and stops when nobody waits any more', async () => {
  const grid = slope(40, 41, 10, () => 36);
  const features = gridFeatures(grid);
  const job = jobAt(Array.from({ length: 20 }, (_, i) => [100 + i, 200] as const));
  let nowMs = 0;
  let yields = 0;
  const options = { nowMs: () => (nowMs += 1), yieldTick: async () => yields++ };
  expect(await routeHazardsAsync(grid, features, job, options)).toEqual(
    routeHazards(grid, features, job),
  );
  // Each reading leaps 10 ms, past the slice of 8 ms. `shouldCancel` is asked again right after a
  // pause, so the scan stops there without another sample. `yields` counts on through both runs.
  const slow = { ...options, nowMs: () => (nowMs += 10) };
  expect(
    await routeHazardsAsync(grid, features, job, { ...slow, shouldCancel: () => yields > 0 }),
  ).toEqual({ cancelled: true });
  expect(yields).toBe(1);
});
