// The forecast models that the panel compares, and what it asks of them. Their order is that of the
// requests, of every record and of the charts.

export type ModelId = 'ifs' | 'icon' | 'gfs' | 'mf';

export interface WeatherModel {
  readonly id: ModelId;
  /** Its name in the forecast request. */
  readonly api: string;
  readonly label: string;
  readonly who: string;
  readonly short: string;
  /** The same in every chart. */
  readonly color: string;
  /** The same model run many times with small changes. */
  readonly ens: {
    readonly api: string;
    /** Ends its keys in the answer. */
    readonly key: string;
    readonly label: string;
    /** Runs by plan; an answer may hold others. */
    readonly members: number;
  } | null;
}

export const MODELS: readonly WeatherModel[] = [
  {
    id: 'ifs',
    api: 'ecmwf_ifs025',
    label: 'ECMWF IFS',
    who: 'European centre',
    short: 'ECMWF',
    color: '#4c8dff',
    ens: {
      api: 'ecmwf_ifs025',
      key: 'ecmwf_ifs025_ensemble',
      label: 'IFS ENS',
      members: 51,
    },
  },
  {
    id: 'icon',
    api: 'icon_seamless',
    label: 'ICON',
    who: 'German weather service',
    short: 'ICON',
    color: '#ffa31a',
    ens: { api: 'icon_seamless', key: 'icon_seamless_eps', label: 'ICON-EPS', members: 40 },
  },
  {
    id: 'gfs',
    api: 'gfs_seamless',
    label: 'GFS',
    who: 'US weather service',
    short: 'GFS',
    color: '#f0509a',
    ens: { api: 'gfs025', key: 'ncep_gefs025', label: 'GEFS', members: 31 },
  },
  {
    id: 'mf',
    api: 'meteofrance_seamless',
    label: 'Météo-France',
    who: 'AROME / ARPEGE',
    short: 'Météo-France',
    color: '#4fe39a',
    ens: null,
  },
];

export const MODEL_BY_ID = Object.fromEntries(MODELS.map((model) => [model.id, model])) as Readonly<
  Record<ModelId, WeatherModel>
>;

/**
 * By our names: degrees Celsius, millimetres of water, centimetres of snow, kilometres an hour twice,
 * degrees that the wind comes from, percent, seconds, and metres twice.
 */
export const FC_VARS = {
  temp: 'temperature_2m',
  precip: 'precipitation',
  snow: 'snowfall',
  wind: 'wind_speed_10m',
  gust: 'wind_gusts_10m',
  dir: 'wind_direction_10m',
  cloud: 'cloud_cover',
  sun: 'sunshine_duration',
  fzl: 'freezing_level_height',
  sdepth: 'snow_depth',
} as const;

export type ForecastVar = keyof typeof FC_VARS;

export const ENS_VARS = ['temp', 'precip', 'snow', 'wind', 'sun'] as const satisfies ForecastVar[];
export type EnsembleVar = (typeof ENS_VARS)[number];

/** Some models leave these empty: they do not tell whether a model answered. */
export const OPTIONAL: ReadonlySet<ForecastVar> = new Set(['fzl', 'dir', 'sdepth']);
