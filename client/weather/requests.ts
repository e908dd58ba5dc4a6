// Which point is asked for, and how.
import { advanceDay } from '../core/days/vienna-clock.ts';
import { ENS_VARS, FC_VARS, MODELS } from './models.ts';
import { FORECAST_DAYS, PAST_DAYS } from './time-axis.ts';

export interface RoundedPoint {
  readonly lat: number;
  readonly lon: number;
  /** Metres; null leaves the height to the service. */
  readonly ele: number | null;
}

/** To a kilometre and ten metres: nobody sees finer weather, and neighbours share an answer. */
export const roundPoint = (lat: number, lon: number, ele: number): RoundedPoint => ({
  lat: Math.round(100 * lat) / 100,
  lon: Math.round(100 * lon) / 100,
  ele: Number.isFinite(ele) ? 10 * Math.round(ele / 10) : null,
});

export function cacheKey(lat: number, lon: number, ele: number): string {
  const point = roundPoint(lat, lon, ele);
  const height = point.ele === null ? 'dem' : 50 * Math.round(point.ele / 50);
  return `${point.lat.toFixed(2)},${point.lon.toFixed(2)},${height}`;
}

export interface WeatherUrls {
  readonly forecast: string;
  readonly ensemble: string;
}

export interface UrlOptions {
  readonly pastDays?: number;
  readonly forecastDays?: number;
  readonly today: string;
}

/** Addresses below the origins of the two services. */
export function buildUrls(
  lat: number,
  lon: number,
  ele: number,
  { pastDays = PAST_DAYS, forecastDays = FORECAST_DAYS, today }: UrlOptions,
): WeatherUrls {
  const point = roundPoint(lat, lon, ele);
  const first = advanceDay(today, -pastDays);
  // The stamp at the last midnight carries the last day's final hour.
  const close = advanceDay(today, forecastDays);
  const common = [
    `latitude=${point.lat}`,
    `longitude=${point.lon}`,
    ...(point.ele === null ? [] : [`elevation=${point.ele}`]),
    `start_date=${first}`,
    `end_date=${close}`,
    `start_hour=${first}T00:00`,
    `end_hour=${close}T00:00`,
    'timezone=Europe%2FVienna',
  ].join('&');
  const ask = (path: string, models: readonly string[], vars: readonly string[]) =>
    `/v1/${path}?${common}&models=${models.join()}&hourly=${vars.join()}`;
  return {
    forecast: ask(
      'forecast',
      MODELS.map(({ api }) => api),
      Object.values(FC_VARS),
    ),
    ensemble: ask(
      'ensemble',
      MODELS.flatMap(({ ens }) => (ens ? [ens.api] : [])),
      ENS_VARS.map((name) => FC_VARS[name]),
    ),
  };
}
