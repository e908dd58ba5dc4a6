/*
 * Checks the weather arithmetic from the service's answer to what a day is said to bring. Most
 * tests build an hourly answer, parse it to series on a common axis of days, and sum those up by
 * day or hand them to dayGlance; others call a single function with plain numbers. Stamps start at
 * a midnight, and an accumulated value belongs to the hour before its stamp. So a whole number of
 * days needs one stamp more than it has hours: 25, 49, 73 or 169.
 */
import { expect, test } from 'vitest';
import { niceScale } from '../look/round-steps.ts';
import { parseEnsemble, parseForecast } from './answers.ts';
import { changeColor } from './change-colour.ts';
import { dayGlance, sunSpread, windWord } from './day-glance.ts';
import { extendDepth, projectDepth } from './depth-projection.ts';
import { pisteCells, sampleLine } from './piste-cells.ts';
import { buildUrls, cacheKey, roundPoint } from './requests.ts';
import {
  dailyBands,
  dailyHours,
  dailyMeans,
  dailySums,
  meanDirection,
  totalBetween,
  valueAt,
} from './series.ts';
import { timeX } from './time-axis.ts';

/** Hourly stamps from the first midnight, as the service writes them. */
const stamps = (hours: number, start = '2027-01-18') =>
  Array.from({ length: hours }, (_, hour) =>
    new Date(Date.parse(`${start}T00:00Z`) + hour * 3_600_000).toISOString().slice(0, 16),
  );

/**
 * A single number is repeated for each hour. A list goes in as it is, even when shorter than the
 * list of times, so `[null]` is a series that tells nothing.
 */
const hourly = (hours: number, series: Record<string, number | (number | null)[]>) => ({
  utc_offset_seconds: 3600,
  elevation: 2350,
  hourly: {
    time: stamps(hours),
    ...Object.fromEntries(
      Object.entries(series).map(([name, value]) => [
        name,
        typeof value === 'number' ? new Array(hours).fill(value) : value,
      ]),
    ),
  },
});

test('a point is asked for to a kilometre and ten metres, and kept by fifty', () => {
  expect(cacheKey(47.2683, 11.3932, 2347)).toBe('47.27,11.39,2350');
  expect(cacheKey(47.2683, -0.004, Number.NaN)).toBe('47.27,0.00,dem');
  expect(roundPoint(47, -0.125, 12)).toEqual({ lat: 47, lon: -0.12, ele: 10 });
  const { forecast, ensemble } = buildUrls(47.2683, -0.004, 2347, { today: '2027-01-20' });
  expect(forecast).toContain('latitude=47.27&longitude=0&elevation=2350&start_date=2027-01-18');
  // The window runs from two days before today to the midnight after its seventh day. That last
  // stamp is needed because it carries the final hour's snow and water.
  expect(forecast).toContain(
    'end_hour=2027-01-25T00:00&timezone=Europe%2FVienna&models=ecmwf_ifs025,',
  );
  expect(ensemble).toMatch(/models=ecmwf_ifs025,icon_seamless,gfs025&hourly=temperature_2m,/);
  expect(buildUrls(47, 11, Number.NaN, { today: '2027-01-20' }).forecast).not.toContain(
    'elevation',
  );
});

test('a day of 23 or 25 hours moves no other day', () => {
  // Clocks go forward on 28 March 2027. Counted in elapsed hours, this noon would lie at 59 / 24 =
  // 2.46; by date and wall clock it is 2 + 12 / 24.
  expect(timeX('2027-03-29T12:00', '2027-03-27')).toBe(2.5);
  expect(timeX('2027-10-31T02:30', '2027-10-30')).toBeCloseTo(1 + 2.5 / 24);
});

test('a closed week has seven days, and only models that answered', () => {
  // Neither a snow depth alone nor a temperature of 9.97e36 counts as an answer, while a single -3
  // after a null does.
  const answer = hourly(169, {
    snowfall_icon_seamless: 1,
    temperature_2m_gfs_seamless: [null, -3],
    snow_depth_meteofrance_seamless: 1,
    temperature_2m_ecmwf_ifs025: 9.97e36,
  });
  const forecast = parseForecast(answer);
  expect([forecast.days.length, forecast.days[6]]).toEqual([7, '2027-01-24']);
  expect(Object.keys(forecast.models)).toEqual(['icon', 'gfs']);
  const { snow } = forecast.models.icon ?? {};
  // The stamp at x = 0 falls to day -1 and is dropped, and the one at x = 1 still belongs to day
  // 0, which makes 24 hours a day.
  expect(dailySums(snow ?? [], forecast.x, 7)).toEqual(new Array(7).fill(24));
  expect(dailyHours(snow ?? [], forecast.x, 7).map(Math.round)).toEqual(new Array(7).fill(24));
  expect(() => parseForecast({ hourly: { time: [] } })).toThrow('the forecast answer has no hours');
});

test('an answer that ends an hour early leaves its last day open', () => {
  const { x, days, models } = parseForecast(hourly(48, { snowfall_icon_seamless: 1 }));
  // The second day has the stamps 25 to 47 alone, which is 23 hours.
  expect(dailyHours(models.icon?.snow ?? [], x, 2).map(Math.round)).toEqual([24, 23]);
  const [first, last] = dayGlance(
    { ...parseForecast(hourly(48, { snowfall_icon_seamless: 1 })) },
    null,
  );
  expect([days.length, first.complete, last.complete, last.snow]).toEqual([2, true, false, 23]);
});

test('the half day with which one model ends counts for none', () => {
  const until = (hours: number) => Array.from({ length: 73 }, (_, i) => (i <= hours ? 1 : null));
  const answer = hourly(73, {
    snowfall_icon_seamless: 1,
    snowfall_gfs_seamless: until(71),
    snowfall_meteofrance_seamless: until(55),
    temperature_2m_meteofrance_seamless: until(55),
  });
  const { x, models } = parseForecast(answer);
  const sums = Object.values(models).map(({ snow }) => dailySums(snow, x, 3));
  // 23 hours of the third day are still summed, but the 7 hours up to stamp 55 are not. dailySums
  // itself would answer 7 for them, so parseForecast must have blanked them already. Temperatures
  // are no totals and stay.
  expect(sums).toEqual([
    [24, 24, 24],
    [24, 24, 23],
    [24, 24, Number.NaN],
  ]);
  expect(models.mf?.temp[55]).toBe(1);
});

test('a model that ends in a night before a storm does not tell of a calm day', () => {
  // Values end at 07:00 on the second day, the one day that the argument 1 below leaves in the
  // result.
  const night = (value: number) => Array.from({ length: 49 }, (_, i) => (i <= 31 ? value : null));
  const answer = hourly(49, {
    precipitation_icon_seamless: 1,
    wind_speed_10m_icon_seamless: 50,
    temperature_2m_icon_seamless: 2,
    cloud_cover_icon_seamless: 100,
    precipitation_meteofrance_seamless: night(1),
    wind_speed_10m_meteofrance_seamless: night(10),
    temperature_2m_meteofrance_seamless: night(-8),
    cloud_cover_meteofrance_seamless: night(0),
  });
  const forecast = parseForecast(answer);
  const { mf } = forecast.models;
  const unknown = { wind: Number.NaN, tmax: Number.NaN, cloud: Number.NaN, word: '', kind: '' };
  expect(dayGlance(forecast, null, 1)).toMatchObject([
    { wind: 50, tmax: 2, cloud: 100, word: 'stormy' },
  ]);
  expect(dayGlance({ ...forecast, models: { mf } }, null, 1)).toMatchObject([unknown]);
});

test('the strongest wind is told with the direction that it has, not with that of the hours before', () => {
  const front = (before: number, after: number) =>
    Array.from({ length: 25 }, (_, hour) => (hour < 14 ? before : after));
  const forecast = parseForecast(
    hourly(25, {
      wind_speed_10m_icon_seamless: front(40, 60),
      wind_direction_10m_icon_seamless: front(180, 315),
    }),
  );
  const [day] = dayGlance(forecast, null);
  // A mean of all 25 directions weighted by speed would be about 259 degrees, a wind that never
  // blew.
  expect([day!.wind, Math.round(day!.dir)]).toEqual([60, 315]);
});

test('runs of an ensemble lie on the times of the forecast', () => {
  const forecast = parseForecast(hourly(49, { snowfall_icon_seamless: 1 }));
  const runs = Object.fromEntries(
    Array.from({ length: 11 }, (_, run) => [
      run
        ? `snowfall_member${String(run).padStart(2, '0')}_icon_seamless_eps`
        : 'snowfall_icon_seamless_eps',
      run,
    ]),
  );
  const answer = hourly(25, { ...runs, snowfall_member50_icon_seamless_eps: [null] });
  const { models } = parseEnsemble(answer, forecast);
  expect([Object.keys(models), models.icon?.n]).toEqual([['icon'], 11]);
  const { p10, p90 } = dailyBands(models.icon?.members.snow ?? [], forecast.x, 2);
  // Run k brings k cm an hour, so the first day's totals are 0, 24 and so on up to 240, and the
  // percentiles fall on the second lowest and second highest. The runs end after that day, which
  // leaves the next one NaN rather than 0.
  expect([p10[0], p90[0], p90[1]]).toEqual([24, 216, Number.NaN]);
});

test('values between stamps, at them and beside gaps', () => {
  const [values, x] = [
    [1, Number.NaN, 3, 5],
    [0, 1 / 24, 2 / 24, 3 / 24],
  ];
  const at = (hour: number, accumulated = false) => valueAt(values, x, hour / 24, accumulated);
  // At hour 1 the gap itself is read. At 1.5 its neighbour 3 stands in, 2.5 lies halfway between 3
  // and 5, and past the end the last value holds.
  expect([at(0), at(1), at(1.5), at(2.5), at(9)]).toEqual([1, Number.NaN, 3, 4, 5]);
  // Accumulated values are not interpolated: hour 2 closes the hour stamped 2, 2.5 lies in the one
  // stamped 3, and nothing covers hour 4.
  expect([at(2, true), at(2.5, true), at(4, true)]).toEqual([3, 5, Number.NaN]);
  expect(dailyMeans([10, 20], [0.5, 1], 1)).toEqual([10]);
  // The first hour of a day is none of the day before, however fractions are rounded.
  expect(totalBetween([5], [2 + 1 / 24], 1, 2)).toBeNaN();
  expect(meanDirection([90, 270])).toBeNaN();
  // The sum of vectors points north, where a plain mean would say 180. Rounding may give 360,
  // hence the remainder.
  expect(Math.round(meanDirection([350, 10])) % 360).toBe(0);
});

// Columns are the greatest value, the least top, the wished number of steps, then top and step.
// The number is no strict limit: 20.4 with 4 gets five steps of 5.
test.each([
  [20.4, 1, 4, 25, 5],
  [20.4, 1, 3, 30, 10],
  [47, 20, 3, 60, 20],
  [101, 20, 3, 150, 50],
  [0, 4, 4, 4, 1],
])('a scale over %d ends well', (max, floor, count, top, step) => {
  expect(niceScale(max, floor, count)).toEqual({ top, step });
});

test.each([
  [0.004, 'rgb(203,213,225)'],
  [0.08, 'rgb(59,130,246)'],
  [-0.025, 'rgb(252,188,99)'],
  [2, 'rgb(255,64,129)'],
])('a change of %d m has its colour', (metres, colour) => {
  expect(changeColor(metres)).toBe(colour);
});

/** One model, the same every hour, over one closed day. */
function glance(series: Record<string, number | (number | null)[]>) {
  const named = Object.entries(series).map(([name, value]) => [`${name}_icon_seamless`, value]);
  return dayGlance(parseForecast(hourly(25, Object.fromEntries(named))), null)[0];
}

// At 1 °C the service's word holds, and 3.6 cm use up 3.6 / 0.7 = 5.1 mm, so none of the 5 mm is
// rain. At 0.5 °C, still cold, 2 mm make 1.4 cm in spite of the 0.2 told.
test.each([
  ['snow', { precipitation: 5 / 24, snowfall: 3.6 / 24, temperature_2m: 1 }, 'snow'],
  ['warm water', { precipitation: 5 / 24, snowfall: 0, temperature_2m: 3 }, 'rain'],
  ['cold water', { precipitation: 2 / 24, snowfall: 0.2 / 24, temperature_2m: 0.5 }, 'snow'],
  ['few clouds', { cloud_cover: 24 }, 'sun'],
  ['clouds', { cloud_cover: 60 }, 'cloudy'],
  ['a closed sky', { cloud_cover: 88 }, 'overcast'],
  ['nothing known', { temperature_2m: 3 }, ''],
])('a day with %s', (_, series, kind) => {
  expect(glance(series).kind).toBe(kind);
});

/** What a day with 36 mm of water brings to a height, by a model, by one without a 0 °C line, and by eleven runs. */
function storm(heightM: number, lineM: number, airC: number, toldCm: number, runsC = airC) {
  const by = (ending: string, share = 1, temperature = airC) => ({
    [`precipitation_${ending}`]: (share * 36) / 24,
    [`snowfall_${ending}`]: (share * toldCm) / 24,
    [`temperature_2m_${ending}`]: temperature,
  });
  const line = { freezing_level_height_icon_seamless: lineM };
  const answer = hourly(25, { ...by('icon_seamless'), ...by('ecmwf_ifs025'), ...line });
  const forecast = parseForecast({ ...answer, elevation: heightM });
  // Shares of the water run from 0.5 to 1.5. Of eleven sorted values the 90th percentile is the
  // tenth, share 1.4: 36 mm × 0.7 × 1.4 = 35 cm.
  const runs = Array.from({ length: 11 }, (_, i) =>
    by(`member${10 + i}_icon_seamless_eps`, 0.5 + i / 10, runsC),
  );
  // The others keep to their own water.
  const dry = { precipitation_member10_icon_seamless_eps: [null] };
  const ensemble = parseEnsemble(hourly(25, Object.assign({}, ...runs, dry)), forecast);
  const { snow, rain, kind, likely } = dayGlance(forecast, ensemble)[0]!;
  return [kind, ...[snow, rain, likely!.p90].map(Math.round)];
}

// Given are height, 0 °C line, air, told snow and the runs' own air; expected are kind, snow, rain
// and the runs' p90. Cold air turns 36 mm into 25 cm, but over 300 m of warm air below the line
// rules that out, as in the cold valley with 1600 m. There the line must also reach the model and
// the runs that tell none. Runs colder than the forecast are not bound by it. With only 200 m of
// warm air, told snow lasts even at 4 °C.
test.each([
  ['a summit over a rainy valley has its snow', [2900, 2300, -4, 0], ['snow', 25, 0, 35]],
  ['so it has where nobody tells the 0 °C line', [2900, Number.NaN, -4, 0], ['snow', 25, 0, 35]],
  ['snow that is told stays as it is', [2900, 2300, -4, 40], ['snow', 40, 0, 56]],
  ['a cold valley under warm air has rain', [700, 2300, -1, 0], ['rain', 0, 36, 0]],
  ['so has a summit in warm air', [2900, 3400, 3, 0], ['rain', 0, 36, 0]],
  ['colder runs have snow there', [2900, 3400, 3, 0, -1], ['rain', 0, 36, 35]],
  ['a village below a snowy model has rain', [700, 1500, 5, 25], ['rain', 0, 36, 0]],
  ['flakes last through thin warm air', [1500, 1700, 4, 25], ['snow', 25, 0, 35]],
] as const)('%s', (_, [heightM, lineM, airC, toldCm, runsC], told) => {
  expect(storm(heightM, lineM, airC, toldCm, runsC)).toEqual(told);
});

test('a model that tells no snow adds none, and its water is rain in warm air alone', () => {
  const day = (temperature_2m: number) => glance({ precipitation: 5 / 24, temperature_2m });
  // Snow stays NaN because Math.max passes it on, yet cold air still takes all the water away from
  // the rain.
  expect(day(-4)).toMatchObject({ snow: Number.NaN, rain: 0, kind: 'snow' });
  expect(day(3)).toMatchObject({ snow: Number.NaN, rain: expect.closeTo(5), kind: 'rain' });
});

test('wind in words', () => {
  expect([windWord(10, 36), windWord(Number.NaN, 80), windWord(Number.NaN, Number.NaN)]).toEqual([
    'breezy',
    'stormy',
    '',
  ]);
});

test('a likely range of sun needs ten runs', () => {
  const x = stamps(25).map((_, hour) => hour / 24);
  const runs = (n: number) => new Array(n).fill(x.map(() => 1800));
  const spread = (n: number) =>
    sunSpread(
      {
        models: {
          icon: { n, members: { temp: [], precip: [], snow: [], wind: [], sun: runs(n) } },
        },
      },
      x,
      0,
    );
  // 24 stamps of 1800 seconds make 12 hours. Nine runs still report their number.
  expect([spread(9).all, spread(9).models[0].n, spread(10).all?.p50]).toEqual([null, 9, 12]);
});

test("another model's water changes our fresh snow, and never our settling", () => {
  const start = { start: 1 };
  // Our own 10 cm of fresh snow give way to the other model's 2: 110 - 10 + 2.
  expect(projectDepth([100, 110], [0, 10], [0, 2], undefined, start)).toEqual([100, 102]);
  expect(projectDepth([100, 100], [0, 0.5], [0, 4], [0, -3], start)).toEqual([100, 103.5]);
  expect(projectDepth([100, 100], [0, 0.5], [0, 4], [0, 3], start)).toEqual([100, 100]);
  expect(projectDepth([100, 90], [0, 5], [0, 9], undefined, start)).toEqual([100, 90]);
  expect(projectDepth([100, 110], [0, 9], [0, 0], undefined, { start: 0 })).toEqual([100, 110]);
  const gap = Number.NaN;
  const water = [0, 20, 30];
  expect(extendDepth([50, 70, gap], water, [-5, -5, 7], start)).toEqual([50, 70, 70]);
  // At 0 degrees the 30 of water add 30 cm to the last known depth; at 7 degrees, one line up,
  // they add none.
  expect(extendDepth([50, 70, gap], water, [-5, -5, 0], start)).toEqual([50, 70, 100]);
  expect(projectDepth([50, 70, 70], [0, 20, 0], water, [-5, -5, 7], start)).toEqual([50, 70, 70]);
  // Rain on a published day, or snow that settled as fast, and a snowfall on the next.
  expect(extendDepth([50, 50, gap], water, [-5, 5, -5], start)).toEqual([50, 50, 80]);
  expect(projectDepth([50, 50, 50], [0, 20, 0], water, [-5, -5, -5], start)).toEqual([50, 50, 80]);
  // 108 + 10 less 1, so settling goes on past the published days. Without water the depth stays
  // unknown.
  expect(extendDepth([100, 110, 108, gap, gap], [0, 10, 0, 10, gap], undefined, start)).toEqual([
    100,
    110,
    108,
    117,
    gap,
  ]);
});

test('runs are sampled along their length, a point a square', () => {
  const metre = 1 / 111_320;
  const line = { lon: [0, 0], lat: [0, 100 * metre] };
  // A point every 30 m, and the end as well, however near the last one.
  expect(sampleLine(line).map(([, lat]) => Math.round(lat / metre))).toEqual([0, 30, 60, 90, 100]);
  const long = { lon: [0, 0], lat: [0, 36_000 * metre] };
  // The same run twice adds no squares. At 30 m apart, 36 km would give 1,201 points, but 500 is
  // the most expected here.
  expect([pisteCells([line, line]).length, pisteCells([long]).length]).toEqual([4, 500]);
});
