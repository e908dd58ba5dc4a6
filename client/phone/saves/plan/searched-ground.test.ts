// What a save holds of the ground, against what the search for avalanche danger wants of it.
import { expect, test } from 'vitest';
import { fakeRuntime, randomFrom } from '../../../core/fake-runtime.ts';
import { type FoundDanger, searchLeg } from '../../../editor/checks/leg-search.ts';
import { cellId, cellOf, Frame, METRES_PER_DEGREE, metresPerLon } from '../../../geo/frame.ts';
import type { LonLat } from '../../../geo/lon-lat.ts';
import { REGIONS } from '../../../geo/regions.ts';
import type { TerrainIndex } from '../../../ground/cells/terrain-index.ts';
import { quartersOf, sixteenthsOf, TerrainRelease } from '../../../ground/cells/terrain-release.ts';
import { densifyPoints } from '../../../route/line/densify.ts';
import { qAt } from '../../../route/terrain/lattice.ts';
import { createRouteTerrain } from '../../../route/terrain/route-terrain.ts';
import type { TerrainTileSources } from '../../../route/terrain/tile-sources.ts';
import type { RouteClient } from '../../../route/worker/route-client.ts';
import { type Parse, planTour } from './save-plan.ts';

const SEEDS = Number(process.env.SEEDS ?? 20);
const START: LonLat = [11.15, 47.05];
const METRES_EAST = metresPerLon(START[1]);
const CELLS = Array.from({ length: 49 }, (_, i) => cellId(108 + (i % 7), 467 + Math.floor(i / 7)));
/** Samples a side of a file. */
const SIDES: Readonly<Record<string, number>> = { detail: 1081, fine: 361 };
const PART_SIDE = 91;
const TRIES = 5;

const beside = ([lon, lat]: LonLat, metres: number, turn: number): LonLat => [
  lon + (metres * Math.sin(2 * Math.PI * turn)) / METRES_EAST,
  lat + (metres * Math.cos(2 * Math.PI * turn)) / METRES_PER_DEGREE,
];

/** Heights 5, 15 or 30 m apart, or 60 m where there are no finer ones: the files of each cell and quarter. */
function makeWorld(random: () => number) {
  const files = new Map<string, readonly string[]>();
  const put = (tile: string, tier: string, parts = [tile]) =>
    files.set(
      tile,
      parts.map((part) => `T/${tier}/${part}.nq.gz`),
    );
  const finer = random() ** 2;
  for (const cell of CELLS) {
    if (random() < 0.7) put(cell, 'fine');
    else put(cell, 'tree/q60', quartersOf(cell));
    for (const quarter of quartersOf(cell)) {
      const kind = random();
      if (kind < finer / 2) put(quarter, 'detail');
      else if (kind < finer) put(quarter, 'tree/d15', sixteenthsOf(quarter));
    }
  }
  const all = [...files.values()].flat();
  const list = (tier: string) =>
    Object.fromEntries(
      all.flatMap((url) => {
        const [, key] = url.split(`T/${tier}/`);
        return key ? [[key.replace('.nq.gz', ''), { b: 1, bytes: 1 }]] : [];
      }),
    );
  const index = { coarse: {}, fine: list('fine'), detail: list('detail') } as TerrainIndex;
  const levels = { q60: { keys: list('tree/q60') }, d15: { keys: list('tree/d15') } };
  return { files, index, tree: { levels } };
}

async function check(seed: number): Promise<void> {
  const random = randomFrom(seed);
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)];
  const { files, index, tree } = makeWorld(random);
  const bend = beside(START, 10_000 * random(), random());
  const corners = [START, bend, beside(bend, 2000 * random(), random())];
  const line = densifyPoints(corners, 10);

  const lists: Record<string, unknown> = { 'T/index.json': index, 'T/tree/index.json': tree };
  const fetchJSON = async (url: string, parse: Parse = JSON.parse) =>
    parse(JSON.stringify(lists[url] ?? {}));
  const { entries } = await planTour([corners], { terrain: 'T' }, { fetchJSON });
  const saved = new Set(entries.map(({ url }) => url));

  /** Tiles so near the line that a slope in them can reach it, and those that may be looked at. */
  const tilesWithin = (metres: number) =>
    new Set(
      Array.from(line.lon, (lon, i): LonLat => [lon, line.lat[i]!]).flatMap((at) =>
        Array.from({ length: 17 }, (_, k) => beside(at, k ? metres : 0, k / 16)).flatMap(
          (place) => [cellOf(...place), qAt(...place).key],
        ),
      ),
    );
  const near = [...tilesWithin(500)].filter((tile) => files.has(tile));
  const maybeNear = tilesWithin(800);
  const far = [...files.keys()].filter((tile) => !maybeNear.has(tile));
  const isNearLost = random() < 0.5;
  const lost = pick(files.get(pick(isNearLost ? near : far)!)!);

  /** Share of the reads that fail for now. */
  let failing = random();
  async function raster(url: string) {
    if (!saved.has(url) || url === lost || random() < failing) throw new Error(url);
    const w = SIDES[url.split('/')[1]!] ?? PART_SIDE;
    return { w, h: w, frames: [new Uint16Array(w * w).fill(20_000)] };
  }
  const runtime = fakeRuntime();
  const release = new TerrainRelease(
    { root: 'T', index },
    { raster, text: async (url) => JSON.stringify(lists[url] ?? {}) },
    runtime,
  );
  const ground = { release, finestHeightAt: () => NaN, finestResAt: () => 60, surface: null };
  const frame = new Frame(REGIONS.alps.frame);
  const terrain = createRouteTerrain({
    ts: () => ground,
    frame: () => frame,
    after: runtime.after,
  });
  let searched: TerrainTileSources | undefined;
  const hazard = (_: unknown, sources: TerrainTileSources) => {
    searched = sources;
    return { promise: Promise.resolve({ on: [] }), cancel() {} };
  };
  const parts = { terrain, router: { hazard } as unknown as RouteClient };
  const regions = { box: [11, 46, 12, 48] } as unknown as Parameters<typeof searchLeg>[2];
  const { signal } = new AbortController();

  let found: FoundDanger | null = null;
  for (let i = 0; i < TRIES && !found?.isWhole; i++) {
    if (i === TRIES - 1) failing = 0;
    found = await searchLeg(parts, line, regions, { signal, before: found ?? undefined });
    await runtime.advance(30_000);
  }
  expect(found?.isWhole, `seed ${seed}, without ${lost}`).toBe(!isNearLost);
  const held = new Set([...searched!.q.keys(), ...searched!.c.keys()]);
  const unheld = near.filter((tile) => !held.has(tile));
  if (found?.isWhole) expect(unheld, `seed ${seed}`).toEqual([]);
}

test('a saved tour tells all of its danger without a network, unless heights near it are missing', async () => {
  for (let seed = 0; seed < SEEDS; seed++) await check(seed);
});
