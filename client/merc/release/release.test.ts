/*
 * Exercises the loading of a terrain release, the questions its coverage answers about depth, and
 * the decoding of height tiles. The loading tests share a helper that serves a manifest and a
 * coverage file through a stubbed fetch, with the changes of the case laid over sound values. The
 * depth test builds the coverage object directly, without the loader's checks. The decoding tests
 * use synthetic rasters, and the last test a mocked reader.
 */
import { createHash } from 'node:crypto';
import { afterEach, expect, test, vi } from 'vitest';
import { SAMPLES } from '../../geo/mercator.ts';
import { decodeHeightsNQ, loadHeights } from '../heights/load-heights.ts';
import { MercCoverage } from './merc-coverage.ts';
import { loadMercRelease } from './release.ts';
import { HEIGHT_CODEC } from './release-manifest.ts';

const regions = { alps: [10, 46, 12, 48] };
const coverage = { z: 13, fine_maxz: 16, tiles: [[4355, 2881]] };
/**
 * 64 hexadecimal digits after "v-", the shape that the manifest check demands.
 */
const VERSION = `v-${'0a'.repeat(32)}`;

afterEach(() => vi.unstubAllGlobals());

interface Changes {
  manifest?: object;
  codec?: object;
  coverage?: object;
  regions?: object;
  digest?: string;
}

/**
 * The digest is taken from the very text that is served, so changed regions or levels still pass
 * the byte check and reach the checks of structure. Only a `digest` of the case's own fails
 * earlier. The extra codec field `more` shows that unknown fields are tolerated.
 */
function load(changes: Changes = {}) {
  const file = JSON.stringify({
    regions: changes.regions ?? regions,
    coverage: { ...coverage, ...changes.coverage },
  });
  const manifest = {
    schema: 1,
    complete: true,
    version: VERSION,
    coverageSha256: changes.digest ?? createHash('sha256').update(file).digest('hex'),
    tiles: 9,
    codec: { ...HEIGHT_CODEC, more: 1, ...changes.codec },
    ...changes.manifest,
  };
  vi.stubGlobal('fetch', async (url: string) => {
    const files: Record<string, string> = {
      'root/manifest.json': JSON.stringify(manifest),
      [`root/${VERSION}/coverage.json`]: file,
    };
    return new Response(files[url], { status: files[url] ? 200 : 404 });
  });
  return loadMercRelease('root');
}

test('a sound release says where its heights are', async () => {
  const { heightRoot, cov } = await load();
  expect(heightRoot).toBe(`root/${VERSION}`);
  expect(cov.hasHeights(13, 4355, 2881)).toBe(true);
  expect((await load({ manifest: { standinTiles: true } })).heightRoot).toBe('root');
});

const POINTER = 'invalid or incomplete Mercator release manifest';
const CENTIMETRE = 'invalid Mercator centimetre coverage';

// Messages are matched as substrings. Level 13 has columns 0 to 8191, so 8192 is the first one off
// the map. Tile 34840_23050 of level 16 lies under 4355_2881 of level 13 (each number >> 3); with
// `tiles` empty, heights there end at 13 and leave a gap before 17.
test.each<[string, Changes, string]>([
  ['of another schema', { manifest: { schema: 2 } }, POINTER],
  ['half uploaded', { manifest: { complete: false } }, POINTER],
  ['with a path as its version', { manifest: { version: '../x' } }, POINTER],
  ['without tiles', { manifest: { tiles: 0 } }, POINTER],
  ['of another codec', { codec: { dmScale: 0.10000001 } }, POINTER],
  ['with another coverage', { digest: '0'.repeat(64) }, 'does not match the release manifest'],
  ['without regions', { regions: {} }, 'invalid Mercator coverage'],
  ['with an empty region', { regions: { a: [6, 45, 6, 47] } }, 'invalid Mercator coverage'],
  [
    'with too deep a level',
    { coverage: { fine: { '1_1': 17 } } },
    'invalid Mercator fine coverage',
  ],
  ['with a tile off the map', { coverage: { fine: { '8192_1': 15 } } }, 'fine coverage'],
  [
    'deeper than it says',
    { coverage: { fine2: { z16_maxz: 18, tiles: { '34840_23050': 19 } } } },
    CENTIMETRE,
  ],
  [
    'with centimetres over a gap',
    { coverage: { tiles: [], fine2: { z16_maxz: 18, tiles: { '34840_23050': 18 } } } },
    'missing its z16 parent',
  ],
])('a release %s is refused', async (_, changes, message) => {
  await expect(load(changes)).rejects.toThrow(message);
});

test('heights go as deep as the coverage says', () => {
  const cov = new MercCoverage({
    regions: { alps: [10, 46, 12, 48] },
    coverage: {
      ...coverage,
      tiles: [[4355, 2881]],
      fine: { '4356_2881': 15 },
      fine2: { z16_maxz: 18, tiles: { '34840_23048': 18 } },
    },
  });
  // The north-western descendant at level z of a level-13 tile in row 2881.
  const under = (x: number, z: number) => [z, x << (z - 13), 2881 << (z - 13)] as const;
  // 17/69680/46096 lies in the level-16 tile 34840_23048, which `fine2` takes to 18. Its eastern
  // neighbour 34841 is not listed there and falls back to the 16 of `tiles`.
  expect(cov.heightsLimit(...under(4355, 17))).toBe(18);
  expect(cov.heightsLimit(17, (34841 << 1) + 1, 23048 << 1)).toBe(16);
  // The search climbs from 18 and stops at 15, the level that `fine` gives this tile.
  expect(cov.heightsSource(...under(4356, 18))).toEqual([15, 4356 << 2, 2881 << 2]);
  // Tile 4357 is in neither list, but it touches the region, so it has heights at the base level
  // and no deeper.
  expect([cov.hasHeights(...under(4357, 13)), cov.hasHeights(...under(4357, 14))]).toEqual([
    true,
    false,
  ]);
  expect([cov.heightsLimit(8, 0, 0), cov.exists(8, 0, 0), cov.exists(19, 0, 0)]).toEqual([
    -1,
    false,
    false,
  ]);
});

/**
 * Every height code is 0, which means no data, except sample 1. The last frame, the water, is all
 * ones. With a single frame both are the same array, and the fill overwrites the code.
 */
function raster(code: number, scale = 0.1, offset = 0.1, frames = 2) {
  const all = Array.from({ length: frames }, () => new Uint16Array(SAMPLES * SAMPLES));
  all[0][1] = code;
  all.at(-1)?.fill(1);
  return { w: SAMPLES, h: SAMPLES, bits: 16, scale, offset, frames: all };
}

test('heights are metres, and holes hold no water', () => {
  // A height is offset + (code - 1) * scale: 0.1 + 4511 * 0.1 = 451.2, and for the centimetre tile
  // below 1234.56 + 100 * 0.02 = 1236.56. Sample 0 is a hole, so its water is cleared although the
  // frame says 1.
  const { h, water, zmin, zmax } = decodeHeightsNQ(raster(4512), 14, HEIGHT_CODEC);
  expect([h[0], water[0], water[1]]).toEqual([Number.NaN, 0, 1]);
  expect([h[1], zmin, zmax].map((metres) => Number(metres.toFixed(3)))).toEqual([
    451.2, 451.2, 451.2,
  ]);
  // A tile of nothing but holes reports a range of 0 to 0, not infinities.
  expect(decodeHeightsNQ(raster(0), 14)).toMatchObject({ zmin: 0, zmax: 0 });
  expect(decodeHeightsNQ(raster(101, 0.02, 1234.56), 18, HEIGHT_CODEC).zmax).toBeCloseTo(1236.56);
});

// The same codec is held against each file. 1234.565 is refused because it is no whole number of
// centimetres, unlike the 1234.56 accepted above.
test.each([
  ['one frame', raster(1, 0.1, 0.1, 1), 14, 'dimensions or frames'],
  ['no scale', raster(1, 0), 14, 'invalid NQ scale/offset: 0, 0.1'],
  ['a foreign offset', raster(1, 0.1, 0), 16, 'disagrees with Mercator manifest at z16'],
  ['too large a step', raster(1, 0.15, 1), 18, 'at z18'],
  ['a crooked offset', raster(1, 0.02, 1234.565), 18, 'at z18'],
] as const)('a tile with %s is refused', (_, file, z, message) => {
  expect(() => decodeHeightsNQ(file, z, HEIGHT_CODEC)).toThrow(message);
});

test('an absent tile is no failure', async () => {
  // The first read fails with 404, which becomes null; later ones fail with 500, which must reach
  // the caller.
  const read = vi
    .fn()
    .mockRejectedValueOnce(new Error('404 x'))
    .mockRejectedValue(new Error('500 x'));
  expect(await loadHeights('r/', 13, 4355, 2881, { read })).toBeNull();
  await expect(loadHeights(undefined, 17, 69680, 46096, { read })).rejects.toThrow('500');
  expect(read.mock.calls.map(([url, { label }]) => [url, label])).toEqual([
    ['r/13/4355/2881.nq.gz', '30 m terrain'],
    ['./terrain/merc/17/69680/46096.nq.gz', '1.6 m terrain'],
  ]);
});
