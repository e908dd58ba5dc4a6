/*
 * Checks the height pyramid in three ways: the extent of its base level, the agreement between
 * levels, and whether the client's own loader takes a release. The first two need no files, as
 * they use the tile list and tiles encoded in memory. The last one bakes a small release into a
 * temporary folder and serves it through a stubbed `fetch`, which is taken away again at the end.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gunzipSync } from 'node:zlib';
import { afterAll, expect, test, vi } from 'vitest';
import { decodeNq1 } from '../../client/core/raster/nq1.ts';
import { cellOf } from '../../client/geo/frame.ts';
import { childrenOf, SAMPLES, type Tile, tileBounds, tileOf } from '../../client/geo/mercator.ts';
import { decodeHeightsNQ } from '../../client/merc/heights/load-heights.ts';
import { loadMercRelease } from '../../client/merc/release/release.ts';
import { HEIGHT_CODEC } from '../../client/merc/release/release-manifest.ts';
import { COARSE_CELLS } from '../cells.ts';
import { USUAL_SIZE } from '../made-up/size.ts';
import type { Ground, World } from '../stage.ts';
import { encodeTile, heightTiles, pyramidTiles } from './pyramid.ts';

/** Waves, and a lake. */
const ground: Ground = {
  heightM: (lon, lat) => 1500 + 150 * Math.sin(lon * 900) * Math.cos(lat * 1100),
  // The tests below look at tiles around this very point, so that they have both water and a shore
  // in them.
  isWater: (lon, lat) => Math.hypot(lon - 11.1195, lat - 46.9963) < 0.0005,
};

const folder = mkdtempSync(join(tmpdir(), 'pyramid-'));
afterAll(() => {
  vi.unstubAllGlobals();
  rmSync(folder, { recursive: true, force: true });
});

function heights(tile: Tile) {
  const raster = decodeNq1(gunzipSync(encodeTile(ground, tile)), 'codes');
  return decodeHeightsNQ(raster, tile[0], HEIGHT_CODEC);
}

test('all ground that is drawn near by has a forecast', () => {
  const corners = pyramidTiles()
    .filter(([z]) => z === 13)
    .flatMap((tile) => {
      const { w, s, e, n } = tileBounds(...tile);
      return [cellOf(w, s), cellOf(w, n), cellOf(e, s), cellOf(e, n)];
    });
  // Comparing the cells left over with an empty list makes a failure name the ones that lack a
  // forecast.
  expect([...new Set(corners)].filter((cell) => !COARSE_CELLS.includes(cell))).toEqual([]);
});

// Level 12 and its children are both in decimetres, 16 has children in centimetres, and from 17 on
// both are in centimetres with an offset for each tile.
test.each([12, 16, 17])('level %i meets its children at their common samples', (z) => {
  const tile: Tile = [z, ...tileOf(11.1195, 46.9963, z)];
  const parent = heights(tile);
  let worstM = 0;
  let strayWater = 0;
  childrenOf(...tile).forEach((child, quarter) => {
    const { h, water } = heights(child);
    for (let j = 0; j < SAMPLES; j += 2) {
      for (let i = 0; i < SAMPLES; i += 2) {
        // Every second sample of a child lies on one of its parent's. Children come row by row
        // from the north-west, so sample 10, 20 of the last one is the parent's 64 + 5 = 69, 64 +
        // 10 = 74.
        const x = 64 * (quarter % 2) + i / 2;
        const y = 64 * Math.floor(quarter / 2) + j / 2;
        const at = y * SAMPLES + x;
        worstM = Math.max(worstM, Math.abs(h[j * SAMPLES + i] - parent.h[at]));
        strayWater += Math.abs(water[j * SAMPLES + i] - parent.water[at]);
      }
    }
  });
  // Half a decimetre of rounding, on either level.
  expect(worstM).toBeLessThan(0.101);
  expect(strayWater).toBe(0);
});

test('the scene accepts the release', async () => {
  const world: World = { folder, today: '2027-01-20', nowMs: 0, size: USUAL_SIZE };
  // One task of at most 16 tiles is enough for a release, because `finish` counts and hashes what
  // it is given.
  const [task] = heightTiles.plan(world);
  heightTiles.finish?.([heightTiles.run(task, world, ground)], world);
  vi.stubGlobal('fetch', async (path: string) => new Response(readFileSync(join(folder, path))));
  const { manifest, cov } = await loadMercRelease('terrain/merc');
  expect(manifest.tiles).toBe(task.length);
  // The deepest level is known from the coverage, although no tile of level 18 was baked here.
  expect(cov.heightsLimit(18, ...tileOf(11.1195, 46.9963, 18))).toBe(18);
  expect(heightTiles.plan(world)).toEqual([]);
});
