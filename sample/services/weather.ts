// The weather of the sample's own snow: four models that differ a little, and their ensembles. Numbers
// follow from day, hour and run alone, so that every answer repeats.
import {
  advanceDay,
  hhmm,
  viennaDay,
  viennaInstant,
  viennaMinutes,
} from '../../client/core/days/vienna-clock.ts';
import { clearSkyGhi, sunPos } from '../../client/snowtemp/model/formulas.ts';
import { newSnowCm } from '../snow/weather.ts';
import type { StandIn } from './stand-ins.ts';

const HOUR_MS = 3_600_000;
const DAY_H = 24;
/** Centimetres of snow a millimetre of water, and metres a degree. */
const SNOW_CM = 0.9;
const LAPSE_M = 154;
/** Only towns are asked for without a height. */
const TOWN_M = 800;
/** The models' own ground lies so much lower than the heights that people ask for. */
const BELOW_M = 800;

/** Between -1 and 1, the same for the same numbers. */
function noise(...seeds: readonly number[]): number {
  const mixed = seeds.reduce((sum, seed, i) => sum + seed * (12.9898 + 65.233 * i), 0);
  const value = Math.sin(mixed) * 43758.5453;
  return 2 * (value - Math.floor(value)) - 1;
}

/** The same, without jumps from hour to hour. */
function smoothNoise(hour: number, ...seeds: readonly number[]): number {
  const span = 6;
  const at = Math.floor(hour / span);
  const k = hour / span - at;
  const ease = k * k * (3 - 2 * k);
  return noise(at, ...seeds) * (1 - ease) + noise(at + 1, ...seeds) * ease;
}

/** `hour` counts from 1970, by the clock on the wall; `run` tells models and their members apart. */
export function weatherAt(hour: number, heightM: number, run: number) {
  const day = Math.floor(hour / DAY_H);
  const time = hour % DAY_H;
  const spread = 1 + 0.25 * noise(day, run);
  // Storms last from the evening before to the afternoon.
  const fall = newSnowCm(day, 2500) * Math.max(0, Math.sin(((time + 5) / 22) * Math.PI)) * spread;
  const isStormy = fall > 1;
  const freezingM = 1300 + 500 * smoothNoise(hour / 4, 3) + 120 * noise(day, run, 5) - 9 * fall;
  const sunny = Math.max(0, Math.sin(((time - 6) / 12) * Math.PI));
  const temp = (freezingM - heightM) / LAPSE_M + (isStormy ? 0 : 3.5 * sunny - 1.5);
  const precip = Math.max(0, fall * (0.085 + 0.03 * smoothNoise(hour, run, 7)));
  const cloud = isStormy
    ? 96
    : Math.max(0, Math.min(100, 38 + 55 * smoothNoise(hour / 3, run, 11)));
  const wind = Math.max(2, 9 + 0.9 * fall + 9 * smoothNoise(hour, run, 13) + heightM / 500);
  return {
    temperature_2m: temp,
    precipitation: precip,
    snowfall: temp < 0.5 ? precip * SNOW_CM : 0,
    wind_speed_10m: wind,
    wind_gusts_10m: wind * (1.7 + 0.3 * smoothNoise(hour, run, 17)),
    wind_direction_10m: (290 + 70 * smoothNoise(hour / 5, 19) + 12 * noise(day, run) + 360) % 360,
    cloud_cover: cloud,
    freezing_level_height: heightM + LAPSE_M * temp,
    snow_depth: Math.max(0, 0.4 + heightM / 1500 + 0.15 * noise(run, 23)),
  };
}

/** Below this light on flat ground, in watts a square metre, the sun is too low to count as shining. */
const SUN_UP = 50;

/** Light and sun in the hour that ends at an instant, and how humid the air is. */
function airAt(ms: number, lat: number, lon: number, cloud: number) {
  const clear = clearSkyGhi(sunPos(ms - HOUR_MS / 2, lat, lon).el);
  const share = 1 - 0.72 * (cloud / 100) ** 3;
  return {
    shortwave_radiation: clear * share,
    diffuse_radiation: clear * (0.13 + 0.15 * (cloud / 100)),
    sunshine_duration: clear > SUN_UP ? 36 * (100 - cloud) : 0,
    relative_humidity_2m: 45 + 0.5 * cloud,
  };
}

type Variable = keyof ReturnType<typeof weatherAt> | keyof ReturnType<typeof airAt>;

/** What the service does not have of a model. */
const WITHOUT: Readonly<Record<string, readonly Variable[]>> = {
  ecmwf_ifs025: ['freezing_level_height'],
  meteofrance_seamless: ['freezing_level_height', 'snow_depth'],
};

/** How an ensemble's model is called in its answer. */
const ENSEMBLES: Readonly<Record<string, string>> = {
  ecmwf_ifs025: 'ecmwf_ifs025_ensemble',
  icon_seamless: 'icon_seamless_eps',
  gfs025: 'ncep_gefs025',
};
const RUNS = 20;

const listOf = ({ searchParams }: URL, key: string) => (searchParams.get(key) ?? '').split(',');

const round = (value: number) => Math.round(10 * value) / 10;

/** By the clock on the wall in Vienna: in spring an hour is missing, in autumn one comes twice. */
const localTime = (ms: number) => `${viennaDay(ms)}T${hhmm(viennaMinutes(ms))}`;
const wallMs = (ms: number) => Date.parse(`${localTime(ms)}Z`);

function hoursFrom(fromMs: number, toMs: number): number[] {
  const count = Math.min(400, (toMs - fromMs) / HOUR_MS + 1) || 0;
  return Array.from({ length: count }, (_, i) => fromMs + i * HOUR_MS);
}

/** From midnight to midnight. */
function wholeDays({ searchParams }: URL): number[] {
  const midnight = (key: string) => viennaInstant(searchParams.get(key) ?? '', 0);
  return hoursFrom(midnight('start_date'), midnight('end_date'));
}

/** Without the last midnight. */
function daysAround(today: string, { searchParams }: URL): number[] {
  const midnight = (days: number) => viennaInstant(advanceDay(today, days), 0);
  const [past, ahead] = ['past_days', 'forecast_days'].map((key) => Number(searchParams.get(key)));
  return hoursFrom(midnight(-past), midnight(ahead) - HOUR_MS);
}

type Run = readonly [ending: string, run: number, api: string];

function answer(url: URL, stamps: readonly number[], runs: readonly Run[]): Response {
  const names = listOf(url, 'hourly') as Variable[];
  const windUnits = url.searchParams.get('wind_speed_unit') === 'ms' ? 3.6 : 1;
  const hours = stamps.map((ms) => wallMs(ms) / HOUR_MS);
  // Whoever asks is in the midst of the third day.
  const nowMs = stamps[2.5 * DAY_H] ?? 0;
  const [lats, lons, heights] = ['latitude', 'longitude', 'elevation'].map((key) =>
    listOf(url, key),
  );

  const places = lats.map((latText, place) => {
    const [lat, lon] = [Number(latText), Number(lons[place])];
    const heightM = Number(heights[place] || TOWN_M);
    const hourly: Record<string, unknown> = { time: stamps.map(localTime) };
    for (const [ending, run, api] of runs) {
      const all = hours.map((hour, i) => {
        const weather = weatherAt(hour, heightM, run);
        const wind = weather.wind_speed_10m / windUnits;
        const air = airAt(stamps[i], lat, lon, weather.cloud_cover);
        // Only temperatures are brought to the height: whether it snows is decided over the model's ground.
        const { snowfall } = weatherAt(hour, heightM - BELOW_M, run);
        return { ...weather, ...air, wind_speed_10m: wind, snowfall };
      });
      for (const name of names) {
        const isMissing = WITHOUT[api]?.includes(name);
        // Members are numbered between the quantity and the model.
        const key = [name, ending].filter(Boolean).join('_');
        hourly[key] = all.map((each) => (isMissing ? null : round(each[name])));
      }
    }
    return {
      latitude: lat,
      longitude: lon,
      elevation: heightM,
      utc_offset_seconds: (wallMs(nowMs) - nowMs) / 1000,
      hourly,
    };
  });
  return Response.json(places.length > 1 ? places : places[0]);
}

export const forecast: StandIn = {
  name: 'weather',
  isAsked: ({ pathname }) => pathname === '/v1/forecast',
  answer: async (url) =>
    answer(
      url,
      wholeDays(url),
      listOf(url, 'models').map((api, i) => [api, i, api]),
    ),
};

/** An answer of one model does not name it. */
function membersOf(url: URL): Run[] {
  const models = listOf(url, 'models');
  return models.flatMap((api, i) =>
    Array.from({ length: RUNS }, (_, member): Run => {
      const key = models.length > 1 ? (ENSEMBLES[api] ?? api) : '';
      const number = member ? `member${String(member).padStart(2, '0')}` : '';
      return [[number, key].filter(Boolean).join('_'), 100 * (i + 1) + member, api];
    }),
  );
}

export const ensemble = (nowMs: () => number): StandIn => ({
  name: 'ensemble',
  isAsked: ({ pathname }) => pathname === '/v1/ensemble',
  async answer(url) {
    const isAroundToday = url.searchParams.has('past_days');
    const stamps = isAroundToday ? daysAround(viennaDay(nowMs()), url) : wholeDays(url);
    return answer(url, stamps, membersOf(url));
  },
});
