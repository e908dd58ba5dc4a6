/*
 * Holds the hash and the query parameters of a view to each other, in both directions. Tables fix
 * what single tokens and older links become; the tests after them send whole views through
 * `encodeParams` and `decodeHash` and expect them back, exactly or within what rounding costs. The
 * last ones cover the anchor, links without the version token, the split of a query and the paths
 * that name places.
 */
import { MathUtils } from 'three';
import { expect, test } from 'vitest';
import { COVER_IDS } from '../map-layers.ts';
import { slugFromPath } from './place-slug.ts';
import {
  decodeHash,
  encodeParams,
  isLegacyView,
  LABEL_IDS,
  LAYERS,
  normalizeParams,
  OVERLAY_IDS,
  splitQuery,
} from './viewhash.ts';

const read = (hash: string) => Object.fromEntries(decodeHash(hash));
const write = (query: string) => encodeParams(new URLSearchParams(query));

test.each([
  ['snow,off', { layer: 'off' }],
  ['#slope,snow', { terr: 'slope', layer: 'snow' }],
  ['@47.1_x,@46.9_11,nonsense,d850.6', { lat: '46.9', lon: '11', d: '851' }],
  [
    'd1.5k,az-45,t57,o70,p2,tm',
    { d: '1500', az: '-45', tilt: '57', opacity: '70', since: '2', mode: 'terrain' },
  ],
  ['p0,p6,+foo,%2B,%', {}],
  ['+pistes-webcams,-peaks', { pistes: '1', webcams: '0', 'lbl-peaks': '0' }],
  ['-ski,+pistes', { pistes: '1' }],
  ['+ski', { pistes: '1' }],
  ['+__proto__,+constructor,2027-01-20', { date: '2027-01-20' }],
])('the hash %s reads', (hash, params) => {
  expect(read(hash)).toEqual(params);
});

// Precision falls with distance: 12345 m is 12.345 km, written with one decimal as `d12.3k`, and
// 150 km gets none. A `since` of 2.6 rounds to 3, the usual value, and is left out. Where nothing
// of the view remains, as with `debug=1`, the version token is left out too.
test.each([
  ['d=999.6', 'd1000,v2'],
  ['d=12345', 'd12.3k,v2'],
  ['d=150000', 'd150k,v2'],
  ['lat=-0.00001&lon=5', '@0_5,v2'],
  ['az=-45.5&since=3', 'az-45,v2'],
  ['layer=snow&terr=slope&mode=terrain', 'slope,v2'],
  ['since=3&debug=1', ''],
  ['layer=topo', 'off,topo,v2'],
  ['layer=topo&bg=satellite', 'off,satellite,v2'],
  ['opacity=70.0&tilt=abc&since=2.6&lifts=true', 'o70,+pistes,v2'],
])('the older link ?%s is written #%s', (query, hash) => {
  expect(write(query)).toBe(hash);
});

test('a full view is written in one order, and reads back the same', () => {
  const hash =
    'powder,pyrenees,topo,@42.6543_0.9876,d3.5k,az-30,t45,o60,p2,+roads,-webcams-peaks,2026-01-15,v2';
  expect(encodeParams(decodeHash(hash))).toBe(hash);
});

// `ski` is missing here because it is read as `pistes` and would come back under that name.
test('every switch and word survives the way through the address', () => {
  const words = [
    'snow',
    'powder',
    'off',
    'slope',
    'aspect',
    'landcover',
    'avalanche',
    'alps',
    'winter',
  ];
  const switches = [...OVERLAY_IDS, ...LABEL_IDS.filter((id) => id !== 'ski')].flatMap((id) => [
    `+${id}`,
    `-${id}`,
  ]);
  for (const token of [...words, ...switches, 'tm']) {
    expect(encodeParams(decodeHash(token))).toBe(`${token},v2`);
  }
});

// The fixed seed gives the same 500 views on each run, so a failure can be repeated.
test('500 views lead back to themselves through their hashes', () => {
  const between = (from: number, to: number) => from + (to - from) * MathUtils.seededRandom();
  const oneOf = (...words: readonly string[]) => words[Math.floor(between(0, words.length))] ?? '';
  MathUtils.seededRandom(7);
  for (let i = 0; i < 500; i++) {
    // An even spread of exponents, from 100 m to 10,000 km, tries each way of writing a distance.
    const d = 10 ** between(2, 7);
    const camera = {
      lat: between(-89, 89),
      lon: between(-180, 180),
      d,
      az: between(-180, 180),
      tilt: between(5, 85),
    };
    // `layer` and `terr` take turns, since the hash writes only `terr` when both are set. `since`
    // skips 3, which is not written and so could not be read back.
    const words = {
      ...(i % 2 ? { layer: oneOf(...LAYERS) } : { terr: oneOf(...COVER_IDS) }),
      region: oneOf('alps', 'pyrenees'),
      since: oneOf('1', '2', '4', '5'),
      date: `2026-12-${oneOf('01', '17', '31')}`,
      opacity: oneOf('0', '78', '100'),
      ...Object.fromEntries(OVERLAY_IDS.map((id) => [id, oneOf('0', '1')])),
    };
    const hash = write(`${new URLSearchParams({ ...words, ...(camera as object) })}`);
    const found = read(hash);
    expect(found, hash).toMatchObject(words);
    // Half of the last digit written: the fourth decimal of a degree for the point, whole degrees
    // for the angles. For `d` the worst case is about 0.5 %, such as 5 m at 1 km, so 0.006 leaves
    // a little room.
    const mostOff = { lat: 5e-5, lon: 5e-5, d: 0.006 * d, az: 0.5, tilt: 0.5 };
    for (const [key, value] of Object.entries(camera)) {
      const off = Math.abs(Number(found[key]) - value);
      expect(off, `${key} in ${hash}`).toBeLessThanOrEqual(mostOff[key as keyof typeof camera]);
    }
  }
});

test('a camera that looks at the named place does not say where', () => {
  const anchor = { lat: 47, lon: 11 };
  const at = (lat: number, camera = {}) =>
    encodeParams(new URLSearchParams({ lat: `${lat}`, lon: '11', ...camera }), { anchor });
  expect([at(47.003), at(47.004)]).toEqual(['', '@47.004_11,v2']);
  // From so near, 300 m aside is another slope.
  expect(at(47.003, { d: '700' })).toBe('@47.003_11,d700,v2');
});

test('links from before the version token are told apart', () => {
  expect(isLegacyView('#snow', false)).toBe(true);
  expect(isLegacyView('#snow,v2', true)).toBe(false);
  // With no token in the hash, the second argument decides.
  expect([isLegacyView('#', true), isLegacyView('', false)]).toEqual([true, false]);
});

test('a query splits into the view and the rest', () => {
  const [view, rest] = splitQuery(new URLSearchParams('debug=1&layer=snow&area=x&huts=1&debug=2'));
  expect([`${view}`, `${rest}`]).toEqual(['layer=snow&huts=1', 'debug=1&area=x&debug=2']);
  // A switch value that isn't known removes its key.
  view.set('roads', 'constructor');
  expect(`${normalizeParams(view)}`).toBe('layer=snow&huts=1');
});

test.each([
  ['/habicht/', '/', 'habicht'],
  ['/beta/habicht', '/beta/', 'habicht'],
  ['/habicht', '/beta/', null],
  ['/', '/', null],
  ['/index.html', '/', null],
  ['/tour/abc', '/', null],
  ['/Gro%C3%9Fvenediger', '/', 'Großvenediger'],
  ['/50%', '/', '50%'],
  ['/a%2Fb', '/', null],
  ['/Data~x1y2', '/', null],
  ['/_prev', '/', null],
  [`/${'a'.repeat(121)}`, '/', null],
])('the path %s under %s names %s', (path, base, slug) => {
  expect(slugFromPath(path, base)).toBe(slug);
});
