import { expect, test } from 'vitest';
import { fakeRuntime } from '../core/fake-runtime.ts';
import { createWeatherSource } from './weather-source.ts';

const ANSWER = {
  hourly: { time: ['2027-01-20T00:00', '2027-01-20T01:00'], cloud_cover_icon_seamless: [1, 2] },
};

function source(answer: (url: string) => Response) {
  const clock = fakeRuntime();
  const asked: string[] = [];
  const read = (async (url: string) => {
    asked.push(url);
    return answer(url);
  }) as typeof fetch;
  const weather = createWeatherSource({ clock, forecast: 'f:', ensemble: 'e:', read });
  return { clock, asked, weather };
}

test('neighbours and the next half hour share one pair of requests', async () => {
  const { clock, asked, weather } = source(() => Response.json(ANSWER));
  await Promise.all([weather.weatherFor(47.001, 11, 2000), weather.weatherFor(47.002, 11, 2010)]);
  await clock.advance(29 * 60_000);
  await weather.weatherFor(47, 11, 2000);
  expect(asked).toHaveLength(2);
  await clock.advance(2 * 60_000);
  await weather.weatherFor(47, 11, 2000);
  expect(asked).toHaveLength(4);
});

test('without its ensembles a forecast still counts; without a forecast nothing is kept', async () => {
  let isWell = true;
  const { asked, weather } = source((url) =>
    url.startsWith('e:') || !isWell ? new Response('', { status: 500 }) : Response.json(ANSWER),
  );
  const { ens, ensError, fc } = await weather.weatherFor(47, 11, 2000);
  expect([ens, ensError, Object.keys(fc.models)]).toEqual([null, 'HTTP 500', ['icon']]);
  isWell = false;
  await expect(weather.weatherFor(46, 11, 2000)).rejects.toThrow('HTTP 500');
  await expect(weather.weatherFor(46, 11, 2000)).rejects.toThrow('HTTP 500');
  expect(asked).toHaveLength(6);
});

test.each([
  [() => Promise.reject(new TypeError('Failed to fetch')), 'the service cannot be reached'],
  [() => Promise.reject(new DOMException('', 'TimeoutError')), 'no answer within 12 seconds'],
  [async () => new Response('<html>'), 'the answer cannot be read'],
])('a reader is told in plain words why there is no weather', async (read, reason) => {
  const weather = createWeatherSource({
    clock: fakeRuntime(),
    forecast: 'f:',
    ensemble: 'e:',
    read,
  });
  await expect(weather.weatherFor(47, 11, 2000)).rejects.toThrow(reason);
});
