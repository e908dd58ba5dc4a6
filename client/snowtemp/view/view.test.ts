/*
 * Runs lines from their ground and weather to the sun and snow that a view shows, with made-up
 * terrain, forecasts and workers. Time is a fake clock that the tests move by hand, so waits of
 * seconds or days pass at once and leftover timers can be counted. Where the order of arrival
 * matters, answers are held back as open promises and landed one by one. The last tests check
 * plain calculations: hours and days across clock changes, the temperature axis and the band.
 */
import { expect, test, vi } from 'vitest';
import { viennaMinutes } from '../../core/days/vienna-clock.ts';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { METRES_PER_DEGREE } from '../../geo/frame.ts';
import { axisTicks, compoundBand, tempAxis } from '../figure/temperatures.ts';
import type { ForcingAnswer } from '../forcing/cache.ts';
import { buildPlan, type Ground, type PisteGeometry } from '../line/plan.ts';
import { stepOf, sunAt } from '../sun/sun-colour.ts';
import { stretchWeights } from '../sun/sun-weights.ts';
import { SUNLIT } from '../sun/sun-words.ts';
import { forecastDays, hourPosition } from './hours.ts';
import { createLineGround } from './line-ground.ts';
import { createLineView } from './line-view.ts';
import { createLineWeather, type LineAnswer } from './line-weather.ts';
import { createModelRun } from './model-run.ts';
import { createResults } from './results.ts';
import { type PisteTempSnapshot, trackLine } from './tracked-line.ts';

const HOUR_MS = 3_600_000;
/**
 * Gives way for a microtask only, so the readings need no time on the fake clock.
 */
const yieldTick = async () => {};
/**
 * A real EventTarget, so that a test can dispatch visibilitychange on it.
 */
const seenPage = () => Object.assign(new EventTarget(), { hidden: false }) as unknown as Document;
/**
 * Runs south along one meridian, so a latitude alone names a place on it. Between the segments
 * 0.001° is left out, about 110 m.
 */
const ROUTE: PisteGeometry = {
  kind: 'route',
  segments: [
    { lon: [11, 11], lat: [47.02, 47.01] },
    { lon: [11, 11], lat: [47.009, 47] },
  ],
};
/**
 * Climbs from 2,000 m at 47° to 2,400 m at 47.02°. The slope of 20° is a set value and does not
 * follow from these heights.
 */
const SLOPE: Ground = {
  heightAt: (_, lat) => 2000 + (lat - 47) * 20_000,
  aspectAt: () => 180,
  slopeAt: () => 20,
};
const plainPlan = (ground: Ground = SLOPE) =>
  buildPlan(ROUTE, ground, { yieldTick, ticksMs: () => 0 });

test('a line is read at places that have ground, and breaks where it has none', async () => {
  const plan = await plainPlan({
    ...SLOPE,
    // A hole of 0.0015° of latitude, about 170 m, inside the first segment.
    heightAt: (lon, lat) => (lat > 47.014 && lat < 47.0155 ? Number.NaN : SLOPE.heightAt(lon, lat)),
  });
  expect(plan.coverage).toBeLessThan(1);
  expect(plan.samples.length).toBeLessThanOrEqual(40);
  expect(plan.missing).toHaveLength(1);
  // One break for the hole, and one for the gap between the two segments.
  expect(plan.samples.filter(({ breakBefore }) => breakBefore)).toHaveLength(2);
  // The ground gives its aspect in degrees, the sample in radians: 180° has become pi.
  expect(plan.samples[0]).toMatchObject({ aspect: Math.PI, cluster: 0, seg: 0 });
});

test('the steepest place counts also where no snow is computed', async () => {
  const plain = await plainPlan();
  // A point of the track that no sample stands on. Only such a point shows that the steepest place
  // is sought along the whole track.
  const between = plain.track.pts.find(({ s }) => plain.samples.every((each) => each.s !== s))!;
  const plan = await plainPlan({
    ...SLOPE,
    slopeAt: (_, lat) => (lat === between.lat ? 38 : 20),
  });
  expect(plan.steepest.s).toBe(between.s);
});

test('a mountain 6 km away takes the sun', async () => {
  // At 47° north 0.079° of longitude are about 6 km: 0.079 × 111 km × 0.68. The wall stands in the
  // east, which is direction 6 of the horizon.
  const wall: Ground = { heightAt: (lon) => (lon > 11.079 ? 3500 : 2000) };
  const { samples } = await plainPlan(wall);
  // Atan of 1,500 m over 6 km.
  expect(samples[0]!.horizon[6]).toBeCloseTo(0.24, 1);
});

test('ground that is late is waited for, and a line without any says so', async () => {
  const clock = fakeRuntime();
  let height = Number.NaN;
  let far = Number.NaN;
  const changed = vi.fn();
  const ground = createLineGround({
    geometry: ROUTE,
    // Two heights that arrive separately: one for the strip within 0.01° of the line, one for
    // everything beyond. Both start as NaN, which is ground that has not come.
    ground: () => ({ heightAt: (lon) => (Math.abs(lon - 11) < 0.01 ? height : far) }),
    clock,
    yieldTick,
    changed,
  });
  ground.read();
  await clock.advance(15_000);
  // Late ground is no error: there is neither a plan nor a reason yet.
  expect([ground.plan, ground.error]).toEqual([null, '']);
  height = 2000;
  await clock.advance(2000);
  // The far ground is still NaN here, and counts as an open horizon.
  expect(ground.plan?.samples[0]?.horizon[6]).toBe(0);
  // A ridge in the east comes later, and shades the line then.
  far = 3000;
  await clock.advance(60_000);
  expect(ground.plan?.samples[0]?.horizon[6]).toBeGreaterThan(0.1);
  // Once for the first plan, once for the plan with the ridge; the waiting itself is not told.
  expect(changed).toHaveBeenCalledTimes(2);
  ground.stop();
  expect(clock.waiting()).toBe(0);

  height = Number.NaN;
  ground.read();
  const none = createLineGround({
    geometry: { kind: 'route', segments: [] },
    ground: () => SLOPE,
    clock,
    yieldTick,
    changed,
  });
  none.read();
  // No time passes: a route without segments fails at once, where late ground would be waited for.
  await clock.advance(0);
  expect(none.error).toBe('there is no line to read');
});

/** Of one run that has half a sky of cloud at each place. */
function forecastFrom(startMs: number, places: readonly unknown[], stale = false): ForcingAnswer {
  // Cloud is in percent; the grid has it as a share, so 50 comes out as 0.5.
  const series = Float32Array.of(50, 50);
  const members = [
    { id: 'ctl', cloud: series, T: series, u10: series, snow: series, precip: series },
  ];
  // One location for each place asked about, so their number later tells which ground a forecast
  // belongs to.
  const parsed = {
    t: [startMs, startMs + HOUR_MS],
    hours: 2,
    offset: 0,
    ids: ['ctl'],
    locations: places.map(() => ({ members })),
  };
  return { stale, parsed } as unknown as ForcingAnswer;
}

/**
 * Holds only what the line's weather reads. With empty ids it is an answer without usable members.
 */
const answer = (stale = false, ids = ['ctl']) =>
  ({
    stale,
    key: 'k',
    fetchedAt: 1,
    parsed: { unavailable: null, ids },
  }) as unknown as LineAnswer;

test('weather is asked for again until a fresh answer has come', async () => {
  const clock = fakeRuntime();
  const ask = vi.fn<() => Promise<LineAnswer>>();
  let online = () => {};
  const weather = createLineWeather({
    ask,
    clock,
    page: seenPage(),
    whenOnline(callback) {
      online = callback;
      return () => {};
    },
    changed: () => {},
  });
  // The error has no words of its own, so the reason is made from its status.
  ask.mockRejectedValueOnce(Object.assign(new Error('503'), { status: 503 }));
  weather.read();
  await clock.advance(0);
  expect([weather.state, weather.reason]).toEqual([
    'error',
    'the service is not answering properly',
  ]);
  ask.mockResolvedValueOnce(answer(true));
  // The first wait is 15 s. The stale answer that comes then is used, but has the next read set
  // for 30 s later.
  await clock.advance(15_000);
  expect([weather.state, weather.answer?.stale]).toEqual(['ok', true]);
  ask.mockRejectedValueOnce(new Error('x'));
  // Being online again starts a retry here because the answer in use is stale. It also sets the
  // count of failures back to 0.
  online();
  await clock.advance(0);
  // What was there stays in use.
  expect([weather.state, weather.answer?.stale]).toEqual(['error', true]);
  ask.mockResolvedValueOnce(answer());
  // 15 s are enough only because of that reset: with two failures still counted, the wait would be
  // 60 s.
  await clock.advance(15_000);
  expect(weather.answer?.stale).toBe(false);
  ask.mockResolvedValueOnce(answer(false, []));
  weather.retry();
  await clock.advance(0);
  // Unlike a failed read, an answer without members takes the earlier one out of use.
  expect([weather.state, weather.answer]).toEqual(['nospread', null]);
  weather.stop();
  expect(clock.waiting()).toBe(0);
});

test('a line that is open for days has the weather of now, and the last one until that has come', async () => {
  const clock = fakeRuntime();
  const page = seenPage();
  // Alike in content, so only toBe can tell them apart.
  const [friday, sunday] = [answer(), answer()];
  const ask = vi.fn(async () => friday);
  const parts = { ask, clock, page, whenOnline: () => () => {}, changed: () => {} };
  const weather = createLineWeather(parts);
  weather.read();
  await clock.advance(2 * HOUR_MS);
  // Starts the three hours anew. The first read would have grown old at hour 3, yet at hour 4
  // there have been just two requests.
  weather.retry();
  await clock.advance(2 * HOUR_MS);
  expect(ask).toHaveBeenCalledTimes(2);
  clock.sleep(40 * HOUR_MS);
  let land = (_: LineAnswer) => {};
  // Stays open until land is called, so the state during the read can be looked at.
  ask.mockReturnValueOnce(
    new Promise((resolve) => {
      land = resolve;
    }),
  );
  page.dispatchEvent(new Event('visibilitychange'));
  // The state stays 'ok' during the third read: only an idle line changes to 'loading'.
  expect([ask.mock.calls.length, weather.state, weather.answer]).toEqual([3, 'ok', friday]);
  land(sunday);
  await clock.advance(0);
  expect(weather.answer).toBe(sunday);
  weather.stop();
});

test('other ground comes into use with the weather of its own places', async () => {
  const clock = fakeRuntime();
  let relief = 0;
  const land: (() => void)[] = [];
  const forcing = {
    clear: () => {},
    get: (points: readonly unknown[]) =>
      new Promise<ForcingAnswer>((resolve) => {
        // 23:00 UTC is midnight in Vienna, so the forecast begins with the very day that is shown.
        land.push(() => resolve(forecastFrom(Date.UTC(2027, 0, 19, 23), points)));
      }),
  };
  const view = createLineView(
    ROUTE,
    {
      when: () => ({ date: '2027-01-20', minutes: 0 }),
      source: () => ({
        // At first the ground is flat, and the world ends beside the line.
        heightAt: (lon, lat) =>
          relief || Math.abs(lon - 11) < 0.01 ? 2000 + (lat - 47) * relief : Number.NaN,
      }),
    },
    { clock, page: seenPage(), yieldTick, forcing, whenOnline: () => () => {} } as never,
    { changed: () => {}, moved: () => {} },
  );
  /** With all the pauses that its reading takes. */
  const landNext = async () => {
    land.shift()!();
    // Reading ground and weather gives way several times, and one turn of the clock would not
    // reach the end. Ten are an ample bound, not an exact count.
    for (let pause = 0; pause < 10; pause++) await clock.advance(0);
  };
  await clock.advance(0);
  await landNext();
  const places = () => [
    view.ground.plan!.clusters.length,
    view.weather.answer!.parsed.locations.length,
  ];
  const [before] = places();
  // From now on there are heights everywhere, climbing by 1,000 m from 47° to 47.02°, so the
  // places fall into more clusters.
  relief = 50_000;
  await clock.advance(5000);
  // The new ground has already asked for its forecast, which landNext lands below. Until then the
  // old ground and its weather stay together; a mix would give clusters without a location.
  expect(places()).toEqual([before, before]);
  await landNext();
  const [after, asked] = places();
  expect(after).toBeGreaterThan(before!);
  expect(asked).toBe(after);
  expect(view.sunOf('2027-01-20')?.grid.cloud[0]).toBe(0.5);
  view.dispose();
});

// The last column lists the skies told in turn. A forecast that fails, or is too old for the day,
// is told as 'loading' and then 'error'; without a service there is one telling.
test.each([
  ['does not come', { get: () => Promise.reject(new Error('offline')) }, ['loading', 'error']],
  [
    'is a copy of last week',
    {
      get: async (places: readonly unknown[]) =>
        forecastFrom(Date.UTC(2027, 0, 13, 9), places, true),
    },
    ['loading', 'error'],
  ],
  ['is not offered by the site', null, ['absent']],
])(
  'a followed route has its sun from the terrain alone where a forecast %s',
  async (_, forcing, skies) => {
    const clock = fakeRuntime();
    let date = '2027-01-20';
    let turnPage = () => {};
    const told: unknown[] = [];
    // Keeps the cloud's state where there is a grid, and the text where there is none.
    const hear = ({ samples, sun }: PisteTempSnapshot) =>
      told.push([sun.status, samples.length > 0, sun.grid ? sun.cloud : sun.text]);
    const route = trackLine(
      ROUTE,
      {
        when: () => ({ date, minutes: 600 }),
        source: () => SLOPE,
        onWhen(callback) {
          turnPage = callback;
          return () => {};
        },
      },
      { clock, page: seenPage(), yieldTick, forcing, whenOnline: () => () => {} } as never,
      hear,
    );
    await clock.advance(0);
    date = '2027-03-01';
    // The clock is not moved between this and the check, so the listener has to be told within the
    // same call.
    turnPage();
    expect(told).toEqual([
      ...skies.map((sky) => ['ok', true, sky]),
      ['unavailable', true, 'There is no sun picture for this day'],
    ]);
    route.dispose();
    expect(clock.waiting()).toBe(0);
  },
);

test('a long tour has the sun of each slope, under the forecast that its temperatures ask for', async () => {
  const clock = fakeRuntime();
  // Ridges from west to east, 800 m apart; their sides have up to 38°.
  const turns = (lat: number) => ((lat - 47) * METRES_PER_DEGREE * 2 * Math.PI) / 800;
  // The fall towards the north: the height's derivative with its sign turned. Its greatest value
  // is 100 × 2π / 800 = 0.785, and the atan of that is 38°. Above 0 a side faces north, below 0
  // south.
  const fallOf = (lat: number) => (100 * 2 * Math.PI * Math.sin(turns(lat))) / 800;
  const slopeAt = (_: number, lat: number) => (Math.atan(Math.abs(fallOf(lat))) * 180) / Math.PI;
  const ridges: Ground = {
    heightAt: (_, lat) => 2000 + 100 * Math.cos(turns(lat)),
    aspectAt: (_, lat) => (fallOf(lat) > 0 ? 0 : 180),
    slopeAt,
  };
  const asked: unknown[] = [];
  const forcing = {
    get(places: unknown) {
      asked.push(places);
      return Promise.reject(new Error('offline'));
    },
  };
  // 1,500 points, 10 m apart, make about 15 km. With 150 samples they are some 100 m apart, and a
  // ridge side of 400 m has several; with 40 there would be about one for each side.
  const lats = Array.from({ length: 1500 }, (_, i) => 47 + (10 * i) / METRES_PER_DEGREE);
  const lons = lats.map(() => 11);
  const line: PisteGeometry = { kind: 'route', segments: [{ lon: lons, lat: lats }] };
  const api = { when: () => ({ date: '2027-01-20', minutes: 735 }), source: () => ridges };
  const parts = {
    clock,
    page: seenPage(),
    yieldTick,
    forcing,
    whenOnline: () => () => {},
  } as never;
  const tour = trackLine(line, api, parts, () => {});
  const figure = createLineView(line, api, parts, { changed: () => {}, moved: () => {} });
  await clock.advance(0);
  const { samples, sun } = tour.snapshot();
  const { a, b, t } = stretchWeights(samples, lons, lats);
  const steep = lats.flatMap((lat, i) => (slopeAt(11, lat) > 30 ? [i] : []));
  const wrong = steep.filter((i) => {
    const seen = sunAt(sun.grid!, stepOf(sun.grid!, 735), a[i]!, b[i]!, t[i]!);
    // Both comparisons bind tighter than !==, so this sets "is lit" against "faces south". At
    // minute 735, a quarter past noon, the two should agree on steep ground.
    return seen!.d > SUNLIT !== fallOf(lats[i]!) < 0;
  });
  // Some misses are allowed, as places near a crest or a valley blend the samples of both sides.
  expect(wrong.length / steep.length).toBeLessThan(0.15);
  expect(figure.ground.plan!.samples.length).toBeLessThanOrEqual(40);
  // The finer samples must not change the places asked about, so that both views can share a
  // forecast.
  expect(asked[0]).toEqual(asked[1]);
  tour.dispose();
  figure.dispose();
});

test('the hour of an open line goes on with the clock', async () => {
  const clock = fakeRuntime();
  const hours: number[] = [];
  const route = trackLine(
    ROUTE,
    {
      when: () => ({ date: '2027-01-20', minutes: viennaMinutes(clock.nowMs()) }),
      source: () => SLOPE,
    },
    { clock, page: seenPage(), yieldTick, forcing: null, whenOnline: () => () => {} } as never,
    ({ when }) => hours.push(when.minutes),
  );
  await clock.advance(10 * 60_000);
  // The fake clock starts at 10:00 in Vienna. The line is told at the start and then at each step
  // of five minutes.
  expect(hours).toEqual([600, 605, 610]);
  route.dispose();
});

test('snow is filed under its own weather, and a newer forecast is computed after the running one', async () => {
  const plan = await plainPlan();
  const parsed = { t: [0], hours: 1, offset: 0, ids: [], locations: [] };
  const forecast = (fetchedAt: number) =>
    ({ key: 'k', fetchedAt, parsed }) as unknown as ForcingAnswer;
  let given = { plan, answer: forecast(1) };
  const land: (() => void)[] = [];
  const compute = {
    warm: () => true,
    run: vi.fn(({ scenario }: { scenario: string }) => ({
      promise: new Promise<never>((resolve) => {
        land.push(() => resolve({ of: scenario } as never));
      }),
      // Does nothing, so the promise of a cancelled case stays in the queue and has to be landed
      // like the others.
      cancel: () => {},
    })),
  };
  const results = createResults();
  const run = createModelRun({
    compute,
    results,
    yieldTick,
    given: () => given,
    changed: () => {},
  });
  const settle = async () => {
    // A few microtask turns, enough for the run to keep a result and start the next case.
    for (let turn = 0; turn < 6; turn++) await Promise.resolve();
  };
  const next = async () => {
    land.shift()!();
    await settle();
  };
  run.update();
  await settle();
  await next();
  given = { plan, answer: forecast(2) };
  // Returns at once, as a run is busy. The loop of that run finds the newer forecast when the next
  // case lands.
  run.update();
  await next();
  // Five landings: first the cancelled 'snowmaking' of the old forecast, which nobody awaits, then
  // the four cases of the new one.
  for (let i = 0; i < 5; i++) await next();
  expect(compute.run.mock.calls.map(([{ scenario }]) => scenario)).toEqual([
    'weather',
    'groomed',
    'snowmaking',
    'weather',
    'groomed',
    'snowmaking',
    'both',
  ]);
  // The four cases are kept under the newest key, so nothing is left to compute.
  run.update();
  expect(compute.run).toHaveBeenCalledTimes(7);
});

test('a run that fails is begun again only under newer weather', async () => {
  const plan = await plainPlan();
  const parsed = { t: [0], hours: 1, offset: 0, ids: [], locations: [] };
  let fetchedAt = 1;
  const given = () => ({
    plan,
    answer: { key: 'k', fetchedAt, parsed } as unknown as ForcingAnswer,
  });
  const compute = {
    warm: () => true,
    run: vi.fn(() => {
      // The weather changes during the first run, so its failure is followed by one more attempt.
      // That one fails too, now under an unchanged key, and the loop ends.
      fetchedAt = 2; // meanwhile
      const promise = Promise.reject(new Error('broken'));
      // The case started ahead is never awaited after a failure. Without this handler its
      // rejection would count as unhandled and fail the test run.
      promise.catch(() => {});
      return { promise, cancel: () => {} };
    }),
  };
  const run = createModelRun({
    compute,
    results: createResults(),
    yieldTick,
    given,
    changed: () => {},
  });
  run.update();
  await fakeRuntime().advance(0);
  // Two cases at once for each weather.
  expect([run.error, compute.run.mock.calls.length]).toEqual(['broken', 4]);
});

test('hours and days follow the clock on the wall', () => {
  // Hour 0 is midnight of 20 January in Vienna, and hour 46, the last, is 22:00 on the 21st. Hence
  // the second day ends at minute 1320, while the full first day reaches 23:55.
  const t = Array.from({ length: 47 }, (_, h) => Date.UTC(2027, 0, 19, 23 + h));
  expect(hourPosition(t, '2027-01-20', 90)).toBe(1.5);
  expect(hourPosition(t, '2027-01-22', 0)).toBeNaN();
  expect(forecastDays(t, () => true)).toEqual([
    { date: '2027-01-20', lo: 0, hi: 1435 },
    { date: '2027-01-21', lo: 0, hi: 1320 },
  ]);
});

// The position counts hours that have really passed. Two full days are 48; on Sunday 10:00 comes 9
// hours after midnight in spring and 11 in autumn.
test.each([
  // Sunday has 23 hours, or 25.
  ['spring', Date.UTC(2027, 2, 25, 23), '2027-03-28', 48 + 9, '2027-03-29', 1435],
  ['autumn', Date.UTC(2027, 9, 28, 22), '2027-10-31', 48 + 11, '2027-11-01', 1320],
])('after the clocks change in %s, 10:00 is still 10:00', (_, startMs, sunday, pos, last, hi) => {
  const t = Array.from({ length: 96 }, (_, h) => startMs + h * HOUR_MS);
  expect(hourPosition(t, sunday, 600)).toBe(pos);
  // In spring the 96th hour is already midnight of a fifth day, which is not listed for that
  // single hour. In autumn it is 22:00 of the fourth day, so that day ends at 1320.
  const days = forecastDays(t, () => true);
  expect([days.length, days.at(-1)]).toEqual([4, { date: last, lo: 0, hi }]);
});

// Both ends go outwards to a multiple of the step: -7.2 to -10 and -1.1 to 0. In the second row
// only -10 and 10 have labels.
test.each([
  [[-7.2, -1.1], { lo: -10, hi: 0, step: 5 }, [-10, -5, 0]],
  [[-12.3, 4.1], { lo: -20, hi: 10, step: 10 }, [-10, 10]],
  [[1.2, 3.4], { lo: 0, hi: 4, step: 2 }, [0, 2, 4]],
])('temperatures of %j stand on a calm axis', (values, axis, labels) => {
  const found = tempAxis(values)!;
  expect(found).toEqual(axis);
  const labelled = axisTicks(found).filter(({ isLabelled }) => isLabelled);
  expect(labelled.map(({ value }) => value)).toEqual(labels);
});

test('the band covers every case that is done, the line plain weather alone', () => {
  // The same value at both hours, so the place between them has no influence on the result.
  const flat = (p10: number, p50: number, p90: number) => {
    const all = (value: number) => Float32Array.of(value, value);
    return { p10: all(p10), p50: all(p50), p90: all(p90), n: 9 };
  };
  const cases = { weather: flat(-4, -3, -2), groomed: flat(-6, -5, -4), both: undefined };
  // The lowest p10 is from 'groomed' and the highest p90 from 'weather'. The p50 is -3 and not -5,
  // as it is taken from 'weather' alone; the undefined case is passed over.
  expect(compoundBand(cases, 1, 2, 0.5)).toEqual({ p10: [-6], p50: [-3], p90: [-2] });
});
