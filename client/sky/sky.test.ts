/*
 * Checks the sky from the forecast file to the uniforms, with small handmade forecasts and fixed
 * winter days. The first three tests call parseSky and weatherAt directly; the others go through
 * createSkyBg and read the uniforms after update has written them. Each of those makes its own
 * sky, because a sky remembers what it last showed and the calls within a test build on that.
 */
import { Color } from 'three';
import { expect, test } from 'vitest';
import { viennaInstant } from '../core/days/vienna-clock.ts';
import { createSkyBg } from './sky-background.ts';
import { parseSky, weatherAt } from './sky-weather.ts';

/**
 * Midnight in Vienna on 20 January, as winter time there is UTC+1, so the first digit belongs to
 * minute 0 of that day.
 */
const T0 = '2027-01-19T23:00:00Z';
const T0_MS = Date.parse(T0);
const HOUR_MS = 3_600_000;
const INNSBRUCK = { lat: 47.27, lon: 11.39 };

const point = (cc: string, lm: string, hi: string, wx: string, place = INNSBRUCK) => ({
  ...place,
  cc,
  lm,
  hi,
  wx,
});
const fileOf = (...pts: unknown[]) => ({ schema: 'velmora.sky.v1', t0: T0, hours: 3, pts });
const CLEAR = point('000', '000', '000', '000');

// The single hour also has its digits cut to one, so that the point is whole and the hours alone
// make parseSky refuse.
test.each([
  ['another schema', { ...fileOf(CLEAR), schema: 'velmora.sky.v2' }],
  ['a time without its zone', { ...fileOf(CLEAR), t0: '2027-01-20T00:00:00' }],
  ['a single hour', { ...fileOf(point('0', '0', '0', '0')), hours: 1 }],
  ['only broken points', fileOf(point('00', '000', '000', '000'), null, { ...CLEAR, lat: '47' })],
  ['no file', null],
])('%s is no forecast of the sky', (_, file) => {
  expect(parseSky(file)).toBeNull();
});

// Halfway from 3 to 6 is 4.5 ninths, a cover of 0.5, all of it high. The last hour blends digits 1
// and 2 with a share of 1, which keeps the reading inside the text. At 0.6 the nearer hour is
// digit 1, snow. The letter z counts as 74 and a blank as -16, which clamp01 brings to 1 and 0.
test.each([
  ['high clouds between two hours', point('369', '000', '369', '000'), 0.5, [0.5, 1, 0]],
  ['the last hour', point('009', '009', '000', '000'), 2, [1, 0, 0]],
  ['fog', point('222', '000', '222', '111'), 0, [0.9, 0, 0]],
  ['snow from the nearer hour', point('000', '000', '000', '033'), 0.6, [0.85, 0, 0.6]],
  ['a storm', point('000', '000', '000', '444'), 1, [1, 0, 1]],
  ['characters that are no digits', point('zzz', '   ', 'zzz', '000'), 1, [1, 1, 0]],
])('the weather of %s', (_, of, hour, [cover, thin, wet]) => {
  const found = weatherAt(parseSky(fileOf(of)), T0_MS + hour * HOUR_MS, 47, 11);
  expect(found?.cover).toBeCloseTo(cover, 6);
  expect(found).toMatchObject({ thin, wet });
});

test('the nearest point counts most, and hours beside the file have no weather', () => {
  const east = point('999', '999', '000', '000', { lat: 47.27, lon: 12.39 });
  const sky = parseSky(fileOf(CLEAR, east));
  const cover = (lon: number, ms = T0_MS) => weatherAt(sky, ms, 47.27, lon)?.cover;
  expect(cover(11.89)).toBeCloseTo(0.5, 6);
  // The clear point is 0.21 degrees away, the other 0.79. Weights fall with the cube of the
  // distance, so the other has about 0.019 of the clear one's and the cover is about 0.018.
  expect(cover(11.6)).toBeLessThan(0.05);
  expect([cover(11, T0_MS - 1), cover(11, T0_MS + 2 * HOUR_MS + 1)]).toEqual([
    undefined,
    undefined,
  ]);
});

const make = () => createSkyBg({ haze: new Color(), zenith: new Color(), level: 'full' });
const at = (minutes: number, date = '2027-01-20') => ({ date, minutes, ...INNSBRUCK });

test('noon is blue, the west glows after sunset, and a moonless night has stars', () => {
  const sky = make();
  const { uniforms: u } = sky;
  const shown = (minutes: number, date?: string) => {
    sky.update(at(minutes, date));
    const { r, g, b } = u.skyLow.value;
    return { isWarm: r > b && r > g, blue: u.skyTop.value.b, stars: u.skyStars.value };
  };
  expect(shown(720)).toMatchObject({ isWarm: false, stars: 0 });
  expect(u.skyTop.value.b).toBeGreaterThan(0.7);
  // To the south.
  expect(u.skySun.value.z).toBeGreaterThan(0.8);
  expect(shown(17 * 60)).toMatchObject({ isWarm: true, stars: 0 });
  // New moon was on the 7th.
  const night = shown(23 * 60, '2027-01-07');
  expect(night.stars).toBe(1);
  expect(night.blue).toBeLessThan(0.04);
  // Under the full moon of the 22nd fewer are left.
  const { stars, blue } = shown(23 * 60, '2027-01-22');
  expect(stars).toBeLessThan(0.8);
  expect(blue).toBeGreaterThan(0.1);
});

test('it is worked out anew only for another minute, place or forecast', () => {
  const sky = make();
  const clouds = fileOf(point('999', '999', '000', '444'));
  expect([sky.update(at(60)), sky.update(at(60.2)), sky.update(at(61))]).toEqual([
    true,
    false,
    true,
  ]);
  expect(sky.uniforms.skyCover.value).toBe(0);
  sky.set(clouds);
  expect([sky.update(at(61)), sky.uniforms.skyCover.value]).toEqual([true, 1]);
  // Whatever has no forecast follows the sun alone.
  sky.set({ error: 'not found' });
  // parseSky turns that answer into null, and paintSky then takes a clear sky.
  expect([sky.update(at(61)), sky.uniforms.skyCover.value]).toEqual([true, 0]);
  expect(viennaInstant('2027-01-20', 0)).toBe(T0_MS);
});

test('steps that nobody sees change nothing, but the last one to nothing does', () => {
  const sky = make();
  // Each call is compared with the value kept: 0.0005 to 0.0009 and 0.5 to 0.5009 are within
  // K_STEP and are refused. setK uses no this, so map can call it bare.
  expect([0.0005, 0.0009, 0.5, 0.5009, 0].map(sky.setK)).toEqual([true, false, true, false, true]);
  expect([sky.setPixel(46, 700), sky.setPixel(46, 700)]).toEqual([true, false]);
  expect([sky.setLevel('full'), sky.setLevel('low'), sky.defines]).toEqual([
    false,
    true,
    { SKY_OCT: 0 },
  ]);
});
