/*
 * Checks the distance to the crest, and the range chosen for a first visit from a place, from a
 * country alone or from nothing, with the network replaced by `answers`.
 */
import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { kmToPyrenees, regionFromIP } from './range-by-ip.ts';

test.each([
  ['Toulouse', 1.44, 43.6, 95],
  ['Bordeaux', -0.58, 44.84, 188],
  ['the western end', -1.8, 43.3, 0],
])('%s lies so far from the crest', (_, lon, lat, km) => {
  expect(Math.abs(kmToPyrenees(lon, lat) - km)).toBeLessThan(2);
});

/**
 * Without a place the service fails as if blocked, which leaves the trace to decide.
 */
const answers = (place: object | null, trace = '') =>
  (async (url: string) => {
    const isTrace = String(url).includes('trace');
    if (!isTrace && !place) throw new Error('blocked');
    return new Response(isTrace ? trace : JSON.stringify(place));
  }) as typeof fetch;

// The Spanish place is far from the crest, so its country decides; Montpellier, about 145 km from
// the eastern end, counts by distance.
test.each([
  ['Spain', answers({ country_code: 'es', latitude: '28.1', longitude: '-15.4' }), 'pyrenees'],
  ['Montpellier', answers({ country_code: 'FR', latitude: 43.61, longitude: 3.88 }), 'pyrenees'],
  ['Oslo', answers({ country_code: 'NO', latitude: 59.9, longitude: 10.7 }), 'alps'],
  ['a country alone', answers(null, 'h=x\nloc=AD\n'), 'pyrenees'],
  ['nowhere', answers(null), 'alps'],
])('a first visit from %s', async (_, read, range) => {
  const runtime = fakeRuntime();
  const options = { runtime, service: 'https://places.example', read };
  expect(await regionFromIP(options)).toBe(range);
  // The fallback is not stored.
  const isKept = _ !== 'nowhere';
  expect(runtime.local.read('brelkan.geoRegion') !== null).toBe(isKept);
});
