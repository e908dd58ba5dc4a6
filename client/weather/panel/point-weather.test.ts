/*
 * Runs the weather of one point against a fake clock, a fake page and a fake service, and checks
 * what the panel is told and how often the service is asked. `evening` builds the scene and loads
 * the point; each test then moves the clock, lets the service fail or hang through `view`, and
 * reads the told lines. A line holds the main run's temperature, that of the ensemble run and our
 * own depth. As the service answers with the day's date, 20 means weather asked for in the evening
 * and 21 that of the next morning. Reading `told` or `asked` also empties it, so each check sees
 * just what came since the one before.
 */
import { expect, test } from 'vitest';
import { addDays, innsbruckToday } from '../../core/days/dates.ts';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { createWeatherSource } from '../weather-source.ts';
import { createPointWeather, type OwnDepth } from './point-weather.ts';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const POINT = { lat: 47, lon: 11, ele: 2000 };

/** At 18:00 in Vienna. The service tells the day's date as its temperature, in the forecast and in its runs. */
function evening() {
  const clock = fakeRuntime(Date.UTC(2027, 0, 20, 17));
  const page = Object.assign(new EventTarget(), { hidden: false });
  // Tests change these fields while the clock stands. `failing` holds the first letters of the
  // addresses that fail: `f` for the forecast, `e` for the ensemble.
  const view = { failing: '', isHanging: false, isSeen: true, depthCm: 100 };
  const told: string[] = [];
  let asked = 0;

  const read = (async (url: string) => {
    asked++;
    // This promise never settles, like a request that was cut off by sleep.
    if (view.isHanging) return new Promise(() => {});
    if (view.failing.includes(url[0]!)) throw new TypeError('Failed to fetch');
    const today = innsbruckToday(clock.nowMs());
    // Five days around today, so that a forecast of the evening still covers the next morning.
    const time = [-2, -1, 0, 1, 2].map((day) => `${addDays(today, day)}T00:00`);
    const value = time.map(() => Number(today.slice(-2)));
    const ending = url.startsWith('e:') ? 'icon_seamless_eps' : 'icon_seamless';
    return Response.json({ hourly: { time, [`temperature_2m_${ending}`]: value } });
  }) as typeof fetch;

  const ours = (): OwnDepth => ({
    key: 'a',
    what: 'this spot',
    depthFor: async (days) => days.map(() => view.depthCm),
  });
  const weather = createPointWeather({
    source: createWeatherSource({ clock, forecast: 'f:', ensemble: 'e:', read }),
    clock,
    page: page as unknown as Document,
    isSeen: () => view.isSeen,
    changed() {
      const { now } = weather;
      if (now.kind !== 'ok') told.push(now.kind);
      else {
        const { fc, ranges, ours } = now;
        const main = fc.models.icon?.temp[0];
        const runs = ranges && 'ens' in ranges && ranges.ens?.models.icon?.members.temp[0]?.[0];
        told.push([main, runs || '–', ours?.[0] ?? '–'].join(' '));
      }
    },
  });
  weather.load(POINT, ours);

  return {
    clock,
    view,
    weather,
    // `splice(0)` hands out the lines and leaves the list empty.
    told: () => told.splice(0),
    asked: () => {
      const count = asked;
      asked = 0;
      return count;
    },
    async wake() {
      page.dispatchEvent(new Event('visibilitychange'));
      for (let turn = 0; turn < 3; turn++) await clock.advance(0); // an answer is many promises long
    },
  };
}

test('in the morning the evening’s weather stays until all of the new one is there', async () => {
  const { clock, view, told, asked, wake } = evening();
  await clock.advance(MINUTE);
  const first = told();
  expect([first[0], first[1], first.at(-1)]).toEqual(['loading', '20 – –', '20 20 100']);

  view.depthCm = 130;
  // From 18:01 to 08:01 on the next day.
  clock.sleep(14 * HOUR);
  await wake();
  // First the old weather is told again because another half hour has begun. Then forecast and
  // ranges come together beside the depth held so far, and last the depth that was read anew.
  expect(told()).toEqual(['20 20 100', '21 21 100', '21 21 130']);
  // Nothing was counted off before, so this covers evening and morning with two requests each.
  expect(asked()).toBe(4);
  // Whoever goes on looking never sees an older one than of half an hour.
  await clock.advance(60 * MINUTE);
  expect(asked()).toBe(4);
  view.isSeen = false;
  await clock.advance(60 * MINUTE);
  expect(asked()).toBe(0);
});

test('without an answer the old weather is painted for the new day, and soon asked for again', async () => {
  const { clock, view, told, wake } = evening();
  await clock.advance(MINUTE);
  told();
  view.failing = 'fe';
  clock.sleep(14 * HOUR);
  await wake();
  expect(told()).toEqual(['20 20 100']);
  view.failing = 'e';
  await clock.advance(2 * MINUTE);
  expect(told().at(-1)).toBe('21 – 100');
  view.failing = '';
  await clock.advance(2 * MINUTE);
  expect(told().at(-1)).toBe('21 21 100');
});

test.each([
  ['first', 0],
  ['next', 1],
])('a sleep in the midst of the %s request holds nothing up', async (_, isSecond) => {
  const { clock, view, told, wake } = evening();
  // Stops just short of the half hour, so that the hanging meets the second request and not the
  // first.
  if (isSecond) await clock.advance(29 * MINUTE);
  view.isHanging = true;
  await clock.advance(2 * MINUTE);
  view.isHanging = false;
  clock.sleep(14 * HOUR);
  await wake();
  expect(told().at(-1)).toBe('21 21 100');
});
