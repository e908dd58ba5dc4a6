/*
 * Checks the routing rules as pure functions, with no worker or caches. One table gives addresses
 * of files to `classify`, another gives visits, and the last test maps folders to roles. Null
 * stands for a request that the worker leaves to the browser.
 */
import { expect, test } from 'vitest';
import { roleOf } from './role.ts';
import { classify } from './routes.ts';

const RELEASE = `terrain/merc/v-${'0a'.repeat(32)}`;

test.each([
  ['terrain/merc/manifest.json', 'release'],
  [`${RELEASE}/coverage.json`, 'field'],
  [`${RELEASE}/16/34841/23052.nq.gz`, 'field'],
  [`${RELEASE}/17/69682/46104.nq.gz`, null],
  ['terrain/merc/13/4355/2881.nq.gz', null],
  ['terrain/tirol-dem/index.json', null],
  ['terrain/index.json', 'app'],
  ['terrain/landcover/index.json', 'app'],
  ['terrain/far/E0110_N0470.nq.gz', 'static'],
  ['data/current.json', 'app'],
  ['data/dezorozer_30m/2026-12-24/2026122400/index.json', 'app'],
  ['data/dezorozer_30m/2026-12-24/2026122400/cells/E0110_N0470.nq.gz', 'field'],
  ['data-stations/ingest.json', 'app'],
  ['data-stations/dezorozer_30m/2026-12-24/2026122400/cells/E0110_N0470.nq.gz', 'corrected'],
  ['data/overview/2026-12-24/2026122400/alps.cm.webp', 'field'],
  ['data/overview/2026-12-24/2026122400/E0104_N0464.l1.webp', null],
  ['data/region_snow/2026-12-24.height.json', 'app'],
  ['fixtures/coarse_120m/2026-12-24/2026122400/cells/E0110_N0470.nq.gz', 'field'],
  ['tour_rank/2026-12-24/all.json', 'app'],
  ['coverage/v1/winter-1/E0110_N0470.bin', 'field'],
  ['avalanche/2026-12-24.json', null],
  ['avalanche/regions_v1.json', 'app'],
  ['js/index-D5HqIGeJ.js', 'code'],
  ['js/ibm-plex-sans-latin-400-normal-CDDApCn2.woff2', 'code'],
  ['places/tirol_places.json', 'app'],
  ['tour/abc.tour', 'app'],
  ['tour/index.json', 'app'],
  ['beta2/js/index-D5HqIGeJ.js', null],
  ['_prev/index.html', null],
  ['cdn-cgi/trace', null],
  ['build.json', null],
])('the file %s is of the kind %s', (path, source) => {
  expect(classify(path, false)).toBe(source);
});

// The same path can end differently here, since a visit goes through `isPage` and not through the
// published files. The name is decoded, cut at `~` and lowercased before it is compared: `Beta3`
// is refused as `beta3`. `%E0%A4%A` makes `decodeURIComponent` throw, which counts as no page, and
// 121 letters are one more than a name may have.
test.each([
  ['', 'shell'],
  ['serles', 'shell'],
  ['st-anton~ab12', 'shell'],
  ['Gro%C3%9Fvenediger', 'shell'],
  ['tour/abc', 'shell'],
  ['tour/abc/def', null],
  ['js', null],
  ['Beta3', null],
  ['tours/', null],
  ['_prev/', null],
  ['robots.txt', null],
  ['%E0%A4%A', null],
  ['x'.repeat(121), null],
])('a visit of /%s is answered from: %s', (path, source) => {
  expect(classify(path, true)).toBe(source);
});

// A role hangs on the end of the path alone, so the root and unknown folders are `live`.
test('a build’s folder tells its role', () => {
  expect(['/', '/beta/', '/beta2/', '/tours/', '/_prev/'].map(roleOf)).toEqual([
    'live',
    'retired',
    'retired',
    'retired',
    'previous',
  ]);
});
