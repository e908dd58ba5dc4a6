/*
 * Checks the way of the ensemble weather from the request's address, through parsing and the
 * change of height, to the cache and the line that tells its age. Most cases start from
 * `location`, a small answer in the service's shape, and spoil one part of it. The cache gets a
 * mocked reader and a clock that the test moves by hand, so no network or waiting is involved.
 */
import { expect, test, vi } from 'vitest';
import { parseBatch } from './answer.ts';
import { forcingFor } from './at-sample.ts';
import { coverageText, createForcingCache } from './cache.ts';
import { buildUrl, FIELD_ORDER, FIELDS } from './request.ts';

/**
 * More than the six leading hours that the parser fills: a series with seven missing still has
 * values at the end, and is refused for its long gap, not for being empty.
 */
const HOURS = 10;
const yieldTick = async () => {};
const time = Array.from({ length: HOURS }, (_, h) => `2027-01-20T${String(h).padStart(2, '0')}:00`);
/**
 * Null stands for an hour without a value, as in the service's JSON.
 */
const flat = (value: number, holes: readonly number[] = []) =>
  time.map((_, h) => (holes.includes(h) ? null : value));

/** A location whose members each have the same weather. */
function location(members: readonly string[], suffix = '', changes: object = {}) {
  // A member of '' gives the bare field name, which is read as the control run.
  const series = FIELD_ORDER.flatMap((field) =>
    members.map((member) => [`${FIELDS[field]}${member}${suffix}`, flat(50)]),
  );
  // The changes are spread last, so they replace a series only if the key matches in full, suffix
  // included. They can replace `time` as well.
  return {
    latitude: 47,
    longitude: 11,
    elevation: 2000,
    utc_offset_seconds: 3600,
    hourly: { time, ...Object.fromEntries(series), ...changes },
  };
}
const leading = (n: number) => Array.from({ length: n }, (_, h) => h);

test('the request names each point once, and every hour that the snow needs', () => {
  // Coordinates are rounded to two decimals and heights to ten metres: 11.126 becomes 11.13 and
  // 1994 becomes 1990. An unknown height leaves an empty place after the comma, so the heights
  // stay in step with the points.
  const url = buildUrl(
    [
      { lat: 47.004, lon: 11.126, ele: 1994 },
      { lat: 47, lon: 11, ele: Number.NaN },
    ],
    'ifs',
  );
  expect(url).toBe(
    '/v1/ensemble?latitude=47,47&longitude=11.13,11&elevation=1990,&past_days=3&forecast_days=5&timezone=Europe%2FVienna&wind_speed_unit=ms&models=ecmwf_ifs025&hourly=temperature_2m,relative_humidity_2m,wind_speed_10m,precipitation,snowfall,cloud_cover,shortwave_radiation,diffuse_radiation',
  );
  expect(() => buildUrl([], 'mf')).toThrow('no ensemble for mf');
});

test('only members that are whole everywhere count, by the same id at each place', () => {
  const members = ['', '_member01', '_member02', '_member03'];
  const suffix = '_ecmwf_ifs025_ensemble';
  // At the first place m01 lacks six leading hours and is kept, while m02 lacks seven and is
  // dropped. At the second, m03 has a hole at hour 4, after values have begun, and is dropped.
  // Only ctl and m01 are left at both. The second place also has names without the suffix.
  const parsed = parseBatch(
    [
      location(members, suffix, {
        [`temperature_2m_member01${suffix}`]: flat(-5, leading(6)),
        [`snowfall_member01${suffix}`]: flat(1, leading(2)),
        [`temperature_2m_member02${suffix}`]: flat(-5, leading(7)),
      }),
      location(members, '', { cloud_cover_member03: flat(10, [4]) }),
    ],
    'ifs',
  );
  expect(parsed.locations.map(({ ids }) => ids)).toEqual([
    ['ctl', 'm01', 'm03'],
    ['ctl', 'm01', 'm02'],
  ]);
  expect(parsed).toMatchObject({ ids: ['ctl', 'm01'], hours: HOURS, unavailable: null });
  // Local midnight, one hour ahead of UTC, is 23:00 of the day before.
  expect(parsed.t[0]).toBe(Date.UTC(2027, 0, 19, 23));
  // The control run sorts first, so m01 is at index 1. Its missing temperatures take the first
  // known value, -5, but missing snowfall becomes 0, as it is a total.
  const m01 = parsed.locations[0]!.members[1]!;
  expect([m01.T[0], m01.snow[0], m01.snow[5]]).toEqual([-5, 0, 1]);
});

test.each([
  ['by the clock on the wall', 1],
  ['with the offset of today', 2],
])('after the clocks have changed, hours that are written %s are still the same', (_, offsetH) => {
  // From 26 March, read on the 29th in summer time.
  const hours = Array.from({ length: 96 }, (_, h) => Date.UTC(2027, 2, 26, h - offsetH));
  // Summer time begins in Vienna at this instant, 01:00 UTC.
  const changeMs = Date.UTC(2027, 2, 28, 1);
  // With offset 1 the stamps skip an hour at the change, so 96 of them span 96 hours instead of 95
  // and the parser must go by the Vienna clock. With offset 2 they are evenly spaced and the given
  // offset is enough.
  const written = hours.map((ms) => {
    const local = ms + 3_600_000 * (ms < changeMs ? offsetH : 2);
    return new Date(local).toISOString().slice(0, 16);
  });
  const answer = { utc_offset_seconds: 7200, hourly: { time: written } };
  expect(parseBatch(answer, 'ifs').t).toEqual(hours);
});

test.each<[string, unknown, string]>([
  ['a refusal', { error: true, reason: 'too many' }, 'too many'],
  ['no hours', { hourly: { time: [] } }, 'the ensemble answer has no hours'],
  [
    'places on other hours',
    [location(['']), location([''], '', { time: time.toReversed() })],
    'the ensemble answer mixes its hours',
  ],
])('%s is an error', (_, answer, message) => {
  expect(() => parseBatch(answer, 'ifs')).toThrow(message);
});

test('a model without whole members says so', () => {
  // Hour 5 is within the first six, but values came before it, so the hole isn't a leading one.
  // That drops the only member, and the parser reports it without throwing.
  const none = location([''], '', { shortwave_radiation: flat(1, [5]) });
  expect(parseBatch(none, 'icon').unavailable).toBe(
    'ICON-EPS has no complete shortwave_radiation members',
  );
});

test('weather is brought to the height of a place, where all water is snow in cold air', () => {
  const series = (value: number) => Float32Array.of(value, value);
  const member = {
    T: Float32Array.of(-2, 4),
    rh: series(100),
    u10: series(4),
    precip: series(1.5),
    snow: series(0.7),
    cloud: series(130),
    ghi: series(100),
    dhi: series(40),
  };
  // A rise of 200 m cools the air by 1.3 °C, to -3.3 and 2.7. In the cold hour all 1.5 mm is snow;
  // in the mild one the 0.7 cm accounts for 1 mm and the other 0.5 mm is rain.
  const heights = { clusterEle: 2000, sampleEle: 2200, offset: 0 };
  const forcing = forcingFor(member, [0, 1], heights);
  expect(forcing.T[0]).toBeCloseTo(-3.3, 5);
  const near = (values: number[]) => values.map((value) => expect.closeTo(value, 5));
  expect(Array.from(forcing.snow)).toEqual(near([1.5, 1]));
  expect(Array.from(forcing.rain)).toEqual(near([0, 0.5]));
  // 130 percent is held to a full cover.
  expect(forcing.cloud[0]).toBe(1);
  // Full of vapour, and no fuller.
  expect(forcing.ea[0]).toBeCloseTo(611.2 * Math.exp((17.62 * -3.3) / (243.12 - 3.3)), 3);
});

test('an answer serves for half an hour, and then for as long as no newer one comes', async () => {
  let now = 1_000_000;
  const point = [{ lat: 47, lon: 11, ele: 2000 }];
  const answer = { json: location(['']), savedAt: 0, cached: false };
  const read = vi.fn(async () => answer);
  const cache = createForcingCache({ read, yieldTick, clock: { nowMs: () => now } });
  const [first, second] = await Promise.all([cache.get(point, 'ifs'), cache.get(point, 'ifs')]);
  // The second call finds the entry of the first while it is still pending and shares its promise,
  // so only one read is made.
  expect(first).toBe(second);
  expect(first).toMatchObject({ stale: false, fetchedAt: now });
  // One minute past the half hour, so the held answer no longer serves by itself.
  now += 31 * 60_000;
  read.mockRejectedValueOnce(new Error('503'));
  expect(await cache.get(point, 'ifs')).toMatchObject({ stale: true, fetchedAt: 1_000_000 });
  // The device's copy is older than what the page still has.
  read.mockResolvedValueOnce({ ...answer, savedAt: 5, cached: true });
  expect(await cache.get(point, 'ifs')).toMatchObject({ stale: true, fetchedAt: 1_000_000 });
  // The clock has not moved, yet the cache asks again: after a failure or a device's copy the
  // entry doesn't count as fresh.
  expect(await cache.get(point, 'ifs')).toMatchObject({ stale: false, fetchedAt: now });
  expect(read).toHaveBeenCalledTimes(4);

  // A new cache has no earlier answer to fall back on, so the first failure reaches the caller.
  // The next call is then free to ask again, and takes the device's copy, marked as stale.
  const other = createForcingCache({ read, yieldTick, clock: { nowMs: () => now } });
  read.mockRejectedValueOnce(new Error('offline'));
  await expect(other.get(point, 'ifs')).rejects.toThrow('offline');
  read.mockResolvedValueOnce({ ...answer, savedAt: 5, cached: true });
  expect(await other.get(point, 'ifs')).toMatchObject({ saved: true, fetchedAt: 5, stale: true });
});

test('the coverage is told in one line, with the day on which it was read', () => {
  const parsed = parseBatch(location(['', '_member01']), 'ifs');
  // 17:05 UTC is 18:05 in Vienna in winter. Read on the Sunday, the text has to name the date.
  const [friday, sunday] = ['2027-01-22T17:05Z', '2027-01-24T09:00Z'].map(Date.parse);
  expect(coverageText(parsed, friday, sunday)).toBe(
    'IFS ENS: 2 members, 10 h of hourly forcing, fetched 22 Jan 18:05',
  );
});
