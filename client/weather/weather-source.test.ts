import { expect, onTestFinished, test, vi } from 'vitest';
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
  await clock.advance(27 * 60_000);
  await weather.weatherFor(47, 11, 2000);
  expect(asked).toHaveLength(2);
  clock.sleep(2 * 60_000);
  await weather.weatherFor(47, 11, 2000);
  expect(asked).toHaveLength(4);
});

test('a forecast does not wait for its ensembles, and what failed is asked for again', async () => {
  let isWell = true;
  const { asked, weather } = source((url) =>
    url.startsWith('e:') || !isWell ? new Response('', { status: 500 }) : Response.json(ANSWER),
  );
  const { ens, fc } = await weather.weatherFor(47, 11, 2000);
  expect(Object.keys(fc.models)).toEqual(['icon']);
  await expect(ens).rejects.toThrow('HTTP 500');
  await expect((await weather.weatherFor(47, 11, 2000)).ens).rejects.toMatchObject({ status: 500 });
  expect(asked).toHaveLength(3);
  isWell = false;
  await expect(weather.weatherFor(46, 11, 2000)).rejects.toThrow('HTTP 500');
  await expect(weather.weatherFor(46, 11, 2000)).rejects.toThrow('HTTP 500');
  expect(asked).toHaveLength(7);
});

test.each([
  ['may take its time', [8, 8, 8], 'here'],
  ['has failed once it falls silent', [8, 13], 'TimeoutError'],
])('on a slow link the service %s', async (_, pausesS, end) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const read = (async (_url: string, { signal }: RequestInit) => {
    const body = new ReadableStream({
      async start(stream) {
        signal?.addEventListener('abort', () => stream.error(signal.reason));
        const send = (text: string) => signal?.aborted || stream.enqueue(Buffer.from(text));
        for (const pauseS of pausesS) {
          await new Promise((done) => setTimeout(done, 1000 * pauseS));
          send(' ');
        }
        send(JSON.stringify(ANSWER));
        if (!signal?.aborted) stream.close();
      },
    });
    return new Response(body);
  }) as typeof fetch;
  const clock = fakeRuntime();
  const weather = createWeatherSource({ clock, forecast: 'f:', ensemble: 'e:', read });
  const asked = weather.weatherFor(47, 11, 2000).then(
    () => 'here',
    ({ name }: Error) => name,
  );
  await vi.advanceTimersByTimeAsync(30_000);
  expect(await asked).toBe(end);
});
