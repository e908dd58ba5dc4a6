import { expect, test } from 'vitest';
import type { NqRequest } from '../../core/raster/nq-pool.ts';
import { Frame } from '../../geo/frame.ts';
import { REGIONS } from '../../geo/regions.ts';
import { raster } from '../../route/terrain/made-up-tiles.ts';
import { createRouteTerrain } from '../../route/terrain/route-terrain.ts';
import type { RouteClient } from '../../route/worker/route-client.ts';
import { beside, cone, fakeEditor, groundOf, SUMMIT } from '../fake-editor.ts';
import { searchLeg } from './leg-search.ts';
import { unsearchedWords } from './unsearched.ts';

/** Samples a side, by tier. */
const SIDES: Readonly<Record<string, number>> = { d10: 541, fine: 361, mid60: 181, coarse: 91 };

const frame = new Frame(REGIONS.alps.frame);
const regions = { box: [11, 46, 12, 47] } as unknown as Parameters<typeof searchLeg>[2];
const [[, south], [lon, north]] = [beside(-1000), SUMMIT];
const leg = { lon: Float64Array.of(lon, lon), lat: Float64Array.of(south, north) };

test.each([
  [['fine', 'coarse'], ''],
  [['mid60', 'coarse'], 'The search had only heights 60 m apart'],
  [['coarse'], 'The search had only heights 120 m apart'],
  // These lie below finer ones, which the search has read.
  [['d10', 'coarse'], ''],
])('of ground in %j a search for danger says "%s"', async (tiers, words) => {
  const { router, runtime } = fakeEditor();
  const ground = groundOf(cone);
  const release = {
    ...ground.release,
    has: (tier: string) => tiers.includes(tier),
    heightsRaw: async (tier: string, key: string, _: string, request?: NqRequest) =>
      raster(key, cone, SIDES[tier]!, request),
  };
  const terrain = createRouteTerrain({
    ts: () => ({ ...ground, release }),
    frame: () => frame,
    after: runtime.after,
  });
  const hazard = () => ({ promise: Promise.resolve({ on: [] }), cancel() {} });
  const parts = { terrain, router: { ...router, hazard } as unknown as RouteClient };
  const { signal } = new AbortController();
  const found = await searchLeg(parts, leg, regions, { signal });
  const [text = ''] = unsearchedWords([{ ...found, danger: 'known', s: Float64Array.of(0, 1000) }]);
  expect(text.split(' here')[0]).toBe(words);
});

test('danger is searched for again on finer heights, also while others are still missing', async () => {
  const { router, runtime } = fakeEditor();
  const ground = groundOf(cone);
  const failing = new Set(['d10', 'fine']);
  const release = {
    ...ground.release,
    has: (tier: string) => tier === 'd15' || tier in SIDES,
    async heightsRaw(tier: string, key: string, _: string, request?: NqRequest) {
      if (failing.has(tier)) throw new Error(tier);
      return raster(key, cone, SIDES[tier] ?? 361, request);
    },
  };
  const ts = { ...ground, release };
  const terrain = createRouteTerrain({ ts: () => ts, frame: () => frame, after: runtime.after });
  const hazard = () => ({ promise: Promise.resolve({ on: [] }), cancel() {} });
  const parts = { terrain, router: { ...router, hazard } as unknown as RouteClient };
  const { signal } = new AbortController();
  const before = (await searchLeg(parts, leg, regions, { signal })) ?? undefined;
  failing.delete('d10');
  await runtime.advance(30_000);
  const found = await searchLeg(parts, leg, regions, { signal, before });
  expect([before?.groundM, found?.groundM].map((m) => Math.round(m ?? 0))).toEqual([15, 10]);
  expect(found?.isWhole).toBe(false);
});
