/*
 * Checks route search on small made-up grids, mostly through the finder that runs the script
 * engine. Step costs are first compared with sums done by hand, then slopes and crests with simple
 * shapes. With those settled, `textbook` applies the same step costs in an exhaustive search, and
 * the finder has to match its totals on random ground. The remaining tests cover limits, slices
 * and cancelling, the rounding of points to samples, corridors and the drawing of the line.
 */
import { expect, test } from 'vitest';
import { degrees, grade } from './core/angles.ts';
import { corridor } from './corridor.ts';
import { ROUTE_FINDER } from './finder.ts';
import { grid, randomGrid, seeded } from './made-up-ground.ts';
import { edgeCost, profile } from './profiles.ts';
import { nearestIndex, type RouteGrid, xzOf } from './route-grid.ts';
import { chaikin, simplify, tidy } from './tidy.ts';

const { addSlope, findPath, findPathAsync, flood } = ROUTE_FINDER;

test('angles agree with the platform', () => {
  for (let x = 0; x < 60; x += 0.37) {
    expect(degrees(x)).toBeCloseTo((Math.atan(x) * 180) / Math.PI, 12);
    expect(grade(x)).toBeCloseTo(Math.tan((x * Math.PI) / 180), 13);
  }
  expect(degrees(1e9)).toBeCloseTo(90, 6);
});

/**
 * Uses the platform's tangent rather than `grade`, so that the expected costs don't depend on the
 * code under test.
 */
const tan = (deg: number) => Math.tan((deg * Math.PI) / 180);

// Worked out by hand for 100 m over the ground.
test.each([
  ['skin, on the flat', 'skin', 0, 0, 90],
  ['skin, up at 10°', 'skin', 100 * tan(10), 10, 90 + 900 * tan(10)],
  ['skin, sidling at 35°', 'skin', 0, 35, 90 * 2 * 2],
  [
    'skin, up in turns at 30°',
    'skin',
    100 * tan(30),
    30,
    ((tan(30) / tan(20)) * 1.12 + 10 * tan(30)) * 90,
  ],
  ['skin, up at 45°', 'skin', 100, 0, (1.12 / tan(20) + 10) * 90 * 4.5],
  ['skin, down at 8°', 'skin', -100 * tan(8), 8, 180 + 900 * tan(8)],
  ['on foot, down at 30°', 'boot', -100 * tan(30), 30, 240 + 600 * tan(30) + 0.3 * 1200 * tan(30)],
  ['on foot, up at 50°', 'boot', 100 * tan(50), 0, (120 + 1200 * tan(50)) * 3],
  ['on foot, along a cliff of 60°', 'boot', 0, 60, 120 * 37 * 6],
  ['ski, on the flat', 'ski', 0, 0, 400],
  ['ski, up at 5.7°', 'ski', 10, 0, 800],
  ['ski, down at 5.5°', 'ski', -100 * tan(5.5), 5.5, 250],
  ['ski, down the fall line at 25°', 'ski', -100 * tan(25), 25, 100],
  ['ski, across a slope of 25°', 'ski', 0, 25, 1600],
  ['ski, over a cliff', 'ski', -100 * tan(55), 55, 100 * 17 * 6],
])('%s', (_, name, dh, steepness, cost) => {
  // Sidling on skins at 35°, for example: 100 m at 4000 m an hour take 90 s. The slope across the
  // way is 30° beyond `sideFrom`, which caps the share at 1 and doubles the time. Being 5° over
  // `avyFrom` doubles it again, to 360 s.
  expect(edgeCost(profile(name), 100, dh, steepness)).toBeCloseTo(cost, 6);
});

test('new snow makes descents cheaper, and a risk of 0 forgives steepness', () => {
  // 0.15 m is half of `powderFull`, so half of the gain of 0.4 comes off: 100 becomes 80.
  expect(edgeCost(profile('ski'), 100, -100 * tan(25), 25, 0.15)).toBeCloseTo(80, 6);
  expect(edgeCost(profile('skin', { risk: 0 }), 100, 0, 40)).toBeCloseTo(180, 6);
  // The cliff factor of 6 doesn't depend on `risk` and remains.
  expect(edgeCost(profile('skin', { risk: 0 }), 100, 0, 50)).toBeCloseTo(180 * 6, 6);
});

test('slopes are measured to every side, and crests are known', () => {
  // Both axes rise one metre a metre, so the gradient is √2 everywhere, at the borders too, where
  // only one neighbour exists.
  const plane = addSlope(grid(5, 4, (c, r) => 7 * c + 10.3 * r));
  for (const slope of plane.slope!) expect(slope).toBeCloseTo(degrees(Math.SQRT2), 4);
  const ridge = addSlope(grid(9, 9, (c) => 2000 - 10 * Math.abs(c - 4)));
  // Row 1 is too near the border for the looks along z and the diagonals, which leaves the one
  // along x. At 7 m a column it reaches 3 columns, so only columns 3 to 5 have ground on both
  // sides.
  expect([...ridge.crest!.subarray(9, 18)]).toEqual([0, 0, 0, 1, 1, 1, 0, 0, 0]);
  // Samples 0 to 39 are open, so the mask ends in the middle of row 4.
  const mask = new Uint8Array(81).fill(1, 0, 40);
  const masked = addSlope(
    grid(9, 9, (c) => 10 * c),
    mask,
  );
  expect([masked.slope![39], masked.slope![40]]).toEqual([expect.any(Number), Number.NaN]);
});

/** The cheapest cost by the plainest search there is, over the same steps. */
function textbook(g: RouteGrid, start: number, name: string): Float64Array {
  const p = profile(name);
  const { w, h, H, allow, crest } = g;
  const slope = g.slope!;
  const cost = new Float64Array(w * h).fill(Infinity);
  cost[start] = 0;
  const open = (i: number) => !Number.isNaN(H[i]) && (!allow || allow[i] === 1);
  // Squared lengths 1, 2 and 5 are the straight, diagonal and knight's moves: 16 of the 25 pairs.
  // Standing still and the double steps drop out.
  const steps = [-2, -1, 0, 1, 2]
    .flatMap((dc) => [-2, -1, 0, 1, 2].map((dr) => [dc, dr] as const))
    .filter(([dc, dr]) => [1, 2, 5].includes(dc * dc + dr * dr));
  // Sweeps over all samples until nothing gets cheaper. It needs no heap, lower bound or order of
  // visits, so it shares none of these with the search that it checks.
  for (let changed = true; changed; ) {
    changed = false;
    for (let i = 0; i < w * h; i++) {
      if (cost[i] === Infinity) continue;
      for (const [dc, dr] of steps) {
        const c = (i % w) + dc;
        const r = Math.floor(i / w) + dr;
        if (c < 0 || c >= w || r < 0 || r >= h) continue;
        // The sample left, the one entered and, for a knight, the two between. Index 1 is the one
        // that pays for risk and snow.
        const over = [i, r * w + c];
        // A knight passes between two samples: those half its way, rounded to either side.
        if (dc * dc + dr * dr === 5) {
          const along = Math.abs(dc) === 2 ? i + dc / 2 : i + (dr / 2) * w;
          over.push(along, Math.abs(dc) === 2 ? along + dr * w : along + dc);
        }
        if (!over.every(open)) continue;
        const L = Math.hypot(dc * g.dx, dr * g.dz);
        const dh = H[over[1]]! - H[i]!;
        let steep = Math.max(...over.map((j) => slope[j]!));
        // The gentler steepness of a crest counts only if every sample touched lies on one.
        if (over.every((j) => crest![j])) steep = Math.min(steep, degrees(Math.abs(dh) / L));
        const factor = Math.max(1, g.risk?.[over[1]] ?? 1);
        const total = cost[i]! + edgeCost(p, L, dh, steep, g.powder?.[over[1]] ?? 0) * factor;
        // Gains below 1e-9 are ignored, so that rounding between equal routes doesn't set off more
        // sweeps.
        if (total < cost[over[1]]! - 1e-9) {
          cost[over[1]] = total;
          changed = true;
        }
      }
    }
  }
  return cost;
}

test('no way is cheaper than the one found', () => {
  let found = 0;
  for (let seed = 1; seed <= 40; seed++) {
    // The seed also picks the layers by its lowest three bits, and the profile by its remainder by
    // 3. Any 24 seeds in a row therefore pair every profile with every mix of layers.
    const g = addSlope(randomGrid(seed, 14, 12));
    const name = ['skin', 'boot', 'ski'][seed % 3]!;
    const random = seeded(seed + 1000);
    const [start, goal] = [0, 1].map(() => Math.floor(random() * g.H.length)) as [number, number];
    const path = findPath(g, xzOf(g, start), xzOf(g, goal), name);
    const isOpen = (i: number) => !Number.isNaN(g.H[i]) && g.allow?.[i] !== 0;
    const cost = isOpen(start) ? textbook(g, start, name) : [];
    if (!isOpen(start) || !isOpen(goal) || cost[goal] === Infinity) {
      expect(path, `seed ${seed}`).toBeNull();
      continue;
    }
    found++;
    // Costs are compared and not routes, since several routes can cost the same.
    expect(path!.cost, `seed ${seed}`).toBeCloseTo(cost[goal]!, 5);
    expect([path!.idx[0], path!.idx.at(-1)]).toEqual([start, goal]);
  }
  // Keeps the test from passing on grids where hardly any route exists.
  expect(found).toBeGreaterThan(20);
});

test('a wall is not crossed, and a search ends where it is told', async () => {
  // Column 10 has its only gap in the last row, so the way between the two northern corners must
  // pass through that sample. A knight can't jump the wall, as both samples between have to be
  // open.
  const isWall = (c: number, r: number) => c === 10 && r !== 19;
  const g = grid(21, 20, (c, r) => (isWall(c, r) ? Number.NaN : 2000));
  const [a, b] = [xzOf(g, 0), xzOf(g, 20)];
  const around = findPath(g, a, b, 'skin')!;
  expect(around.idx).toContain(19 * 21 + 10);
  const stats = {};
  expect(findPath(g, a, b, 'skin', { maxExpand: 50, stats })).toBeNull();
  // The count goes up before it is compared with the limit, hence 51 for a limit of 50.
  expect(stats).toEqual({ expanded: 51, cut: true });

  // One metre east and two north still round to sample 0, so no search runs and the points come
  // back as given.
  const from = [a[0] + 1, a[1] - 2] as const;
  const here = findPath(g, from, a, 'skin');
  expect(here).toEqual({ pts: [from, a], idx: Int32Array.of(0), cost: 0, expanded: 1 });

  let slices = 0;
  const yieldTick = async () => void slices++;
  const sliced = await findPathAsync(g, a, b, 'skin', { slicePops: 40, yieldTick });
  // Slicing changes neither the route nor the number of samples expanded.
  expect(sliced).toEqual(around);
  expect(slices).toBeGreaterThan(5);
  const shouldCancel = () => slices > 20;
  slices = 0;
  const options = { slicePops: 10, yieldTick, shouldCancel };
  expect(await findPathAsync(g, a, b, 'skin', options)).toEqual({ cancelled: true });
  // The 21st pause brings the count over 20, and the next check stops the search before another
  // slice.
  expect(slices).toBe(21);

  const near = flood(g, a, 'skin', 60)!;
  // Five columns of 7 m at 0.9 s a metre: 31.5 s, within the budget.
  expect(near.cost[5]).toBeCloseTo(35 * 0.9, 4);
  // Row 9, column 11 is some 120 m away in a straight line, while 60 s reach less than 67 m.
  expect(near.cost[200]).toBe(Infinity);
});

test('the nearest sample of a point has ground', () => {
  const g = grid(3, 3, (c) => (c === 1 ? Number.NaN : 0));
  const at = (c: number, r: number) => nearestIndex(g, g.x0 + c * g.dx, g.z0 + r * g.dz);
  // Half a column is the limit: -0.49 rounds to column 0 and -0.6 falls outside. A tie rounds up,
  // so 2.5 becomes column 3, which doesn't exist.
  expect([at(-0.49, 0), at(2, 2), at(1, 1), at(-0.6, 0), at(2.5, 0)]).toEqual([0, 8, -1, -1, -1]);
});

test('a corridor is as wide as its wider end', () => {
  const g = { ...grid(21, 21, () => 0), x0: 0, z0: 0, dx: 1, dz: 1 };
  const line = [[5, 10], [15, 10]] as const; // biome-ignore format: a line
  const mask = corridor(g, line, [2, 4]);
  const widthAt = (c: number) => mask.filter((value, i) => value && i % 21 === c).length;
  // The wider radius of 4 holds along the whole segment. Columns 1 and 19 lie exactly 4 m beyond
  // its ends and get one sample each; column 10 gets 4 to either side and the middle.
  expect([widthAt(0), widthAt(1), widthAt(10), widthAt(19), widthAt(20)]).toEqual([0, 1, 9, 1, 0]);
});

test('a found way is drawn with few points and soft corners', () => {
  const g = grid(9, 9, () => 0);
  const straight = [[0, 0], [5, 0.1], [9, 0]] as const; // biome-ignore format: a line
  expect(tidy(g, straight)).toEqual([straight[0], straight[2]]);
  const corner = [[0, 0], [40, 0], [40, 40]] as const; // biome-ignore format: a line
  expect(simplify(corner, 5)).toEqual(corner);
  // Each corner gives way to points a quarter of the way along its two sides, here 10 of 40 m, and
  // the two ends stay.
  expect(chaikin(corner)).toEqual([[0, 0], [10, 0], [30, 0], [40, 10], [40, 30], [40, 40]]); // biome-ignore format: a line
});
