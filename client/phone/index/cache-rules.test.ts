/*
 * Checks which verdict an address gets, then how the facts of an answer can overrule it, and last
 * how headers are looked up. The first table passes no headers and leaves the method and status at
 * their defaults, so the address alone decides. The second keeps one picture address that would be
 * copied, so a refusal there comes from the header or fact in its row.
 */
import { expect, test } from 'vitest';
import type { CacheVerdict } from '../records.ts';
import { classify, NEVER, type RequestFacts, readHeader } from './cache-rules.ts';

/**
 * Both are compared as the start of an address, so 'tiles/a' also covers 'tiles/a213.jpeg'.
 */
const outside = { pictures: ['https://pictures.test/tiles/a'], position: 'https://where.test/v1/' };
const RELEASE = `/terrain/merc/v-${'0a'.repeat(32)}`;

/**
 * `mut` tells whether the content behind an address may change in place.
 */
const fixed = (kind: CacheVerdict['kind']): CacheVerdict => ({ cache: true, mut: false, kind });
const changing = (kind: CacheVerdict['kind']): CacheVerdict => ({ cache: true, mut: true, kind });
/**
 * Page code has a kind of its own but isn't copied here, unlike `NEVER`, whose kind is 'never'.
 */
const page: CacheVerdict = { cache: false, mut: false, kind: 'app' };

test.each<[string, CacheVerdict]>([
  ['/data/current.json', changing('index')],
  ['/data/2026-12-24/E0110_N0472.nq.gz', fixed('forecast')],
  ['/data/dezorozer_30m/2026-12-24/2026122400/index.json', fixed('index')],
  ['/data-stations/current.json', changing('index')],
  ['/data-stations/dezorozer_30m/2026-12-24/2026122400/cells/a.nq.gz', changing('forecast')],
  [`${RELEASE}/coverage.json`, fixed('index')],
  ['/terrain/merc/manifest.json', changing('index')],
  ['/terrain/winter_flights/index.json', changing('index')],
  ['/terrain/winter_flights/12/3/4.webp', fixed('picture')],
  ['/js/route-search.wasm', fixed('router')],
  ['/js/main.js', page],
  ['/beta2/', page],
  ['/beta2/places/overlays/corrections.json', changing('overlay')],
  ['/tour_rank_v3/a.json', changing('data')],
  ['/tour/wildspitze.tour', changing('tour')],
  ['/notes.txt', NEVER],
  ['/notes.txt?v=2', fixed('data')],
  ['/build.json', NEVER],
  ['/cdn-cgi/trace', NEVER],
  ['https://pictures.test/tiles/a213.jpeg?g=1', fixed('picture')],
  ['https://where.test/v1/ip/geo.json', NEVER],
  ['https://elsewhere.test/data/current.json', NEVER],
  ['blob:https://brelkan.example/1', NEVER],
])('%s', (url, verdict) => {
  expect(classify(url, {}, { outside })).toEqual(verdict);
});

const MIB = 2 ** 20;
// The limit itself still passes: 8 MiB are copied, 9 are not. A known `bytes` goes before the
// header, so 9 bytes pass although the header claims 9 MiB.
test.each<[string, boolean, Record<string, string>, RequestFacts]>([
  ['a part of a file', false, {}, { status: 206 }],
  ['a file that was posted', false, {}, { method: 'post' }],
  ['an answer with credentials', false, {}, { credentials: 'include' }],
  ['an answer of 8 MiB', true, { 'Content-Length': `${8 * MIB}` }, { status: 200 }],
  ['an answer of 9 MiB', false, { 'Content-Length': `${9 * MIB}` }, {}],
  [
    'a small body, whatever its header says',
    true,
    { 'content-length': `${9 * MIB}` },
    { bytes: 9 },
  ],
  ['a picture that says there is none', false, { 'X-VE-Tile-Info': 'No-Tile' }, {}],
])('%s: copied %s', (_, isCopied, headers, facts) => {
  const url = 'https://pictures.test/tiles/a213.jpeg';
  expect(classify(url, headers, { outside, ...facts }).cache).toBe(isCopied);
});

test('headers are read from a map and from a plain record alike', () => {
  // `Headers` ignores case by itself; for a plain record the lookup has to compare the names in
  // lower case.
  expect(readHeader(new Headers({ 'Content-Type': 'a/b' }), 'content-type')).toBe('a/b');
  expect(readHeader({ 'Content-Type': 'a/b' }, 'content-type')).toBe('a/b');
  expect(readHeader(null, 'content-type')).toBe('');
});
