/*
 * Exercises the registry of imagery sources through its public calls, with a stubbed fetch in
 * place of servers and a fake clock in place of waiting. The first two tests cover the choice of a
 * source for a tile and the credits. The last two load winter pictures and check the row, the
 * coverage and the repeated requests. The rows live in a table of the module, so what one test
 * registers or loads is still there for the next, while switches, credits and the season belong to
 * each new registry.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import type { Coverage, ImageryProvider } from '../../imagery-providers/imagery-provider.ts';
import { Imagery, providerRow } from './imagery.ts';

const BASE = 'https://brelkan.example/';
const clock = fakeRuntime();
const registry = () => new Imagery({ stat: () => ({ n: 3 }) }, () => BASE, clock);

const source = (id: string, coverage: Coverage) => ({
  provider: { id, url: 'https://x/{z}', maxZoom: 19, attribution: `© ${id}` } as ImageryProvider,
  coverage,
});

/**
 * Two degrees wide, with the given point in the middle, since only the middle decides.
 */
const at = (lon: number, lat: number) => ({ w: lon - 1, e: lon + 1, s: lat - 1, n: lat + 1 });

test('the first source that is on and covers the middle of a tile draws it', () => {
  const imagery = registry();
  expect(imagery.baseFor(at(5.5, 45.5))).toBe('bing');
  imagery.addProvider(source('box', [5, 45, 6, 46]));
  // A triangle whose long side runs along lon + lat = 53: (6.5, 45.5) adds up to 52 and lies
  // inside, (7.5, 47.5) adds up to 55 and lies outside.
  const ring = [
    [5, 45],
    [8, 45],
    [5, 48],
    [5, 45],
  ] as const;
  imagery.addProvider(source('ring', ring));
  const east = source('rings', [ring.map(([lon, lat]) => [lon + 10, lat] as const)]);
  const { id, ...row } = east.provider;
  // The other form of a module: the id stands beside the row, not in it.
  imagery.addProvider({ id, row, coverage: east.coverage });
  expect(imagery.addProvider({ provider: { id: 'none' } as ImageryProvider })).toBeNull();
  expect(imagery.baseFor(at(5.5, 45.5))).toBe('bing');
  for (const id of ['box', 'ring', 'rings', 'unknown']) imagery.setProvider(id, true);
  // Four calls but three changes, as an unknown id does not count.
  expect(imagery.provRev).toBe(3);
  const drawn = [at(5.5, 45.5), at(6.5, 45.5), at(7.5, 47.5), at(15.5, 45.5)];
  expect(drawn.map((tile) => imagery.baseFor(tile))).toEqual(['box', 'ring', 'bing', 'rings']);
});

test('each source that has drawn is credited once, in order', () => {
  const imagery = registry();
  const told = vi.fn();
  imagery.onUse = told;
  // The second "eox" tells nobody. "winter" does tell, yet gets no line among the credits.
  for (const id of ['eox', 'bing', 'eox', 'winter']) imagery._use(id);
  expect(imagery.credits()).toEqual([
    expect.stringContaining('Sentinel-2 cloudless'),
    'Imagery © Microsoft',
  ]);
  expect(told).toHaveBeenCalledTimes(3);
});

afterEach(() => vi.unstubAllGlobals());

test('winter pictures come from the first set that is published', async () => {
  const index = {
    zooms: [12, 16],
    version: 'a b',
    tiles: {
      12: { x0: 2160, y0: 1430, nx: 1, ny: 1, bits: btoa('\x80') },
      13: { x0: 4320, y0: 2860, nx: 3, ny: 2, bits: btoa('\xa4') },
      16: { x0: 0, y0: 0, nx: 640, ny: 480, bits: '' },
    },
  };
  // A set answered with a page and status 200 must count as not published, just like a 404.
  vi.stubGlobal('fetch', async (url: string) =>
    url === './terrain/winter_xyz_raw/index.json'
      ? Response.json(index)
      : new Response('<html>', { status: url.includes('flights') ? 200 : 404 }),
  );
  const imagery = registry();
  expect(imagery.winterCoverage()).toBeNull();
  expect(await imagery.loadWinter('./terrain', undefined, 'matched')).toBe(false);
  expect(await imagery.loadWinter('./terrain')).toBe(true);
  const stats = { winterSet: 'winter_xyz_raw', uploads: { n: 3 }, season: null };
  expect(imagery.stats()).toEqual(stats);
  const folder = `${BASE}terrain/winter_xyz_raw/`;
  expect(providerRow('winter')).toMatchObject({
    url: `${folder}{z}/{x}/{y}.webp?v=a%20b`,
    minZoom: 12,
    maxZoom: 16,
    indexUrl: `${folder}index.json`,
  });
  const coverage = imagery.winterCoverage();
  expect(coverage).toMatchObject({ w: 3, h: 2, zoom: 13 });
  // Column 4320 of 8192 at level 13 is the same edge as 2160 of 4096 at level 12, about 9.84°
  // east.
  expect(coverage?.bbox[0]).toBeCloseTo((2160 / 4096) * 360 - 180, 9);
  expect(coverage?.bbox[3]).toBeGreaterThan(coverage?.bbox[1] ?? 90);
});

test('winter pictures are looked for until the sets have answered', async () => {
  let status = 503;
  const asked: string[] = [];
  vi.stubGlobal('fetch', async (url: string) => {
    asked.push(url.split('/')[2]);
    if (status === 0) throw new TypeError('Failed to fetch');
    return url.includes('raw') ? Response.json({}) : new Response('', { status });
  });
  const imagery = registry();
  const isFound = imagery.loadWinter('./terrain');
  // Lets the first request meet the 503 before the status changes.
  await clock.advance(0);
  status = 0;
  await clock.advance(3000);
  status = 404;
  await clock.advance(60_000);
  expect(await isFound).toBe(true);
  // A set of lower rank never takes the place of one that did not answer.
  const first = 'winter_flights';
  expect(asked).toEqual([first, first, first, 'winter_xyz_raw']);
});
