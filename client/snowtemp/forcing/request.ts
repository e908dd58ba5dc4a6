// What a line asks of the ensemble service: the weather of a few points by every run of one model.
import { MODEL_BY_ID, type ModelId, type WeatherModel } from '../../weather/models.ts';
import { roundPoint } from '../../weather/requests.ts';

export interface WeatherPoint {
  /** Degrees. */
  readonly lat: number;
  readonly lon: number;
  /** Metres; NaN leaves the height to the service. */
  readonly ele: number;
}

/** Points of one request. */
export const BATCH = 12;

/** By our names: °C, %, m/s, mm and cm in the hour before, %, and W/m² over the hour before. */
export const FIELDS = {
  T: 'temperature_2m',
  rh: 'relative_humidity_2m',
  u10: 'wind_speed_10m',
  precip: 'precipitation',
  snow: 'snowfall',
  cloud: 'cloud_cover',
  ghi: 'shortwave_radiation',
  dhi: 'diffuse_radiation',
} as const;

export type Field = keyof typeof FIELDS;
export const FIELD_ORDER = Object.keys(FIELDS) as readonly Field[];

export function ensembleOf(modelId: string): NonNullable<WeatherModel['ens']> {
  const { ens } = (Object.hasOwn(MODEL_BY_ID, modelId) && MODEL_BY_ID[modelId as ModelId]) || {};
  if (!ens) throw new Error(`no ensemble for ${modelId}`);
  return ens;
}

/** Below the service's origin. The past days let the snow settle before the hours that are shown. */
export function buildUrl(
  points: readonly WeatherPoint[],
  modelId: string,
  { pastDays = 3, forecastDays = 5 } = {},
): string {
  const { api } = ensembleOf(modelId);
  const rounded = points.map(({ lat, lon, ele }) => roundPoint(lat, lon, ele));
  const query = [
    `latitude=${rounded.map(({ lat }) => lat).join()}`,
    `longitude=${rounded.map(({ lon }) => lon).join()}`,
    `elevation=${rounded.map(({ ele }) => ele ?? '').join()}`,
    `past_days=${pastDays}`,
    `forecast_days=${forecastDays}`,
    'timezone=Europe%2FVienna',
    'wind_speed_unit=ms',
    `models=${api}`,
    `hourly=${Object.values(FIELDS).join()}`,
  ];
  return `/v1/ensemble?${query.join('&')}`;
}
