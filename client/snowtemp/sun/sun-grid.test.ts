/*
 * Builds a day grid for three made-up places and checks sun, moon and cloud at chosen minutes,
 * then reads an hourly series between its hours and takes medians across forecast members. The
 * tests share only constants. Sun and moon come from the real formulas, so the date in
 * `MIDNIGHT_MS` decides their expected values.
 */
import { expect, test } from 'vitest';
import type { PisteSample } from '../line/samples.ts';
import { atPos, clusterWeather, sunGrid } from './sun-grid.ts';

const open: PisteSample = {
  lat: 47,
  lon: 11,
  ele: 2000,
  slope: 0.5,
  aspect: Math.PI,
  svf: 1,
  horizon: new Float32Array(24),
  x: 0,
  s: 0,
  seg: 0,
  breakBefore: false,
  cluster: 0,
};
const MIDNIGHT_MS = Date.UTC(2027, 0, 21, 23);

test('each place has its own sun, moon and cloud through the day', () => {
  const valley = { ...open, horizon: new Float32Array(24).fill(0.7) };
  const grid = sunGrid({
    samples: [open, valley, { ...open, aspect: 0, slope: 1 }],
    msOf: (minute) => MIDNIGHT_MS + 60_000 * minute,
    // A step is asked at its middle: step 600 asks at minute 602.5 and gets 0.5, step 750 asks at
    // 752.5, past noon, and gets NaN.
    cloudAt: (_, ms) => (ms < MIDNIGHT_MS + 43_200_000 ? 0.5 : Number.NaN),
  });
  // Each step holds three places in a row, so minute 750 is step 150 and starts at index 450.
  const at = (minute: number, values: Float32Array) =>
    Array.from(values.subarray(3 * (minute / 5), 3 * (minute / 5) + 3));
  expect(at(750, grid.direct)).toEqual([expect.closeTo(0.7, 1), 0, 0]);
  expect(at(750, grid.el)[0]).toBeCloseTo(23, 0);
  expect([at(600, grid.cloud)[0], at(750, grid.cloud)[0]]).toEqual([0.5, Number.NaN]);
  // The day before the full moon.
  expect(grid.moonF[0]).toBeGreaterThan(0.95);
  expect(at(0, grid.moon)[0]).toBe(grid.moonF[0]);
  expect(at(750, grid.moon)).toEqual([0, 0, 0]);
});

test('a series is read between its hours, the last one too', () => {
  expect([atPos([1, 3, 7], 0.5), atPos([1, 3, 7], 2)]).toEqual([2, 7]);
});

test.each([
  [[7, -2, 4], 4],
  [[7, -2, 4, 5], 4.5],
])('the middle of the members %j is %d', async (values, middle) => {
  const members = values.map((value) => {
    const series = Float32Array.of(0, value);
    return { cloud: series, T: series, u10: series, snow: series, precip: series } as never;
  });
  const locations = [{ members } as never];
  const { T } = await clusterWeather({ locations, hours: 2 }, async () => {});
  expect(T).toEqual([Float32Array.of(0, middle)]);
});
