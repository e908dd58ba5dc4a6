/*
 * Builds a made-up day of 51 runs, sends it through `clusterWeather` and `weatherBlocks`, and
 * checks the sky and snow of the eight blocks.
 */
import { expect, test } from 'vitest';
import { clusterWeather } from '../sun/sun-grid.ts';
import { blockSky, weatherBlocks } from './weather-row.ts';

/**
 * Block 7 starts at hour 21 and sums hours 22 to 24, so index 24 has to exist.
 */
const HOURS = 25;
const flat = (value: number) => new Float32Array(HOURS).fill(value);

/** A day under cloud; `fall` says what run `i` brings in hour `h`, in cm of snow and mm of water. */
async function dayOf(fall: (i: number, h: number) => readonly number[], airC = 2) {
  const members = Array.from({ length: 51 }, (_, i) => {
    const hours = Array.from({ length: HOURS }, (_, h) => fall(i, h));
    const [snow, precip] = [0, 1].map((at) => Float32Array.from(hours, (each) => each[at]!));
    return { cloud: flat(95), T: flat(airC), u10: flat(2), snow, precip };
  });
  const locations = [{ members } as never];
  const weather = await clusterWeather({ locations, hours: HOURS }, async () => {});
  return weatherBlocks(weather, 0, (minute) => minute / 60).map((block) => ({
    sky: blockSky(block!),
    snow: block!.snow,
  }));
}

test('snow that each run brings at another hour is told whole', async () => {
  // Snow falls in hours 1 to 15, which are blocks 0 to 4. At most 4 of the 51 runs share an hour,
  // so a median by hour would be zero.
  const day = await dayOf((i, h) => (h === 1 + (i % 15) ? [9, 9 / 0.7] : [0, 0]));
  expect(day.map(({ sky }) => sky)).toEqual([...Array(5).fill('snow'), ...Array(3).fill('cloudy')]);
  expect(day.reduce((sum, { snow }) => sum + snow, 0)).toBeCloseTo(9, 3);
});

test('water that is told as rain is snow in cold air', async () => {
  // Three hours of 1 mm, at 0.7 cm per mm, make 2.1 cm.
  expect((await dayOf(() => [0, 1], -4))[4]).toEqual({ sky: 'snow', snow: expect.closeTo(2.1) });
});

test.each([
  ['rain', 'rain', () => [0, 3]],
  ['sleet', 'mix', () => [0.7, 2]],
  ['a few runs with snow', 'cloudy', (i: number) => (i < 5 ? [1, 1 / 0.7] : [0, 0])],
] as const)('%s is drawn as %s', async (_, sky, fall) => {
  // Block 4 sums hours 13 to 15. Five runs with 3 cm each average 15 / 51, about 0.29 cm, which is
  // below `SNOWY`.
  expect((await dayOf(fall))[4]!.sky).toBe(sky);
});
