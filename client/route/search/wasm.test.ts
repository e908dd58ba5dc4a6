/*
 * Holds the WebAssembly search to the answers of `ROUTE_FINDER`, and checks how it gives up
 * memory. The module is compiled and its bytes are read once, before the tests, and each test
 * loads a finder from them. One test compares paths, stats and floods over random grids; the other
 * moves a fake clock past the idle time and then asks for far too large a grid.
 */
import { readFile } from 'node:fs/promises';
import { beforeAll, expect, test, vi } from 'vitest';
import { compileModules } from '../../../scripts/wasm.mjs';
import { ROUTE_FINDER } from './finder.ts';
import { loadRouteWasm } from './load-wasm.ts';
import { randomGrid } from './made-up-ground.ts';
import { type RouteGrid, xzOf } from './route-grid.ts';

let file: Uint8Array<ArrayBuffer>;
beforeAll(async () => {
  await compileModules();
  file = new Uint8Array(await readFile('client/route/search/route-search.wasm'));
});

test('both engines give the same answers, to the last bit', async () => {
  const wasm = await loadRouteWasm(file);
  for (let seed = 1; seed <= 60; seed++) {
    const [w, h] = [20 + (seed % 17), 45 - (seed % 23)];
    const name = ['skin', 'boot', 'ski'][seed % 3]!;
    const answers = [ROUTE_FINDER, wasm].map((finder) => {
      // Each finder gets its own grid from the same seed, because `addSlope` writes into it.
      const g = randomGrid(seed, w, h);
      finder.addSlope(g, seed % 2 ? g.allow : null);
      if (seed % 2 === 0) g.allow = undefined;
      const stats = {};
      // Every fifth seed stops early, so that searches cut short are compared too.
      const limits = { maxExpand: seed % 5 ? Infinity : 150, stats };
      const path = finder.findPath(g, xzOf(g, 0), xzOf(g, w * h - 1), name, limits);
      return { path, stats, reach: finder.flood(g, xzOf(g, 1), name, 200), g };
    });
    expect(answers[1], `seed ${seed}`).toEqual(answers[0]);
  }
});

test('a large idle engine makes room, and what found none is not tried again', async () => {
  vi.useFakeTimers();
  const wasm = await loadRouteWasm(file, { recycleAbove: 100_000, idleMs: 1500 });
  const g = randomGrid(2, 100, 100);
  const ask = () => wasm.findPath(g, xzOf(g, 0), xzOf(g, 9999), 'skin');
  const answer = ask();
  expect(wasm.stats()).toMatchObject({ recycles: 0, failedAt: 0 });
  vi.advanceTimersByTime(1500);
  expect(wasm.stats()).toMatchObject({ recycles: 1, memory: 0 });
  expect(ask()).toEqual(answer);

  const huge = { ...g, w: 20_000, h: 20_000, slope: undefined } satisfies RouteGrid;
  expect(() => wasm.addSlope(huge)).toThrow();
  // The first call tried and failed; this one is refused beforehand, hence one refusal, not two.
  expect(() => wasm.addSlope(huge)).toThrow('refused a grid of 400000000 samples');
  expect(wasm.stats()).toMatchObject({ refusals: 1, failedAt: 400_000_000 });
  expect(ask()).toEqual(answer);
  vi.useRealTimers();
});
