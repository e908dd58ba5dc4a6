// The service's answers as series on one axis. Outside data: every entry is checked here, and what is
// missing is NaN from then on.
import {
  ENS_VARS,
  type EnsembleVar,
  FC_VARS,
  type ForecastVar,
  MODELS,
  type ModelId,
  OPTIONAL,
} from './models.ts';
import { addDays, timeX } from './time-axis.ts';

export type Series = readonly number[];

export type ModelSeries = Readonly<Record<ForecastVar, Series>>;

export interface ParsedForecast {
  /** The first day, YYYY-MM-DD. */
  readonly start: string;
  readonly times: readonly string[];
  /** Of each time, on the charts' axis. */
  readonly x: Series;
  readonly days: readonly string[];
  /** Seconds that the local clock is ahead of UTC. */
  readonly offset: number;
  /** Metres and degrees of the point that was answered. */
  readonly elevation: number;
  readonly lat: number;
  readonly lon: number;
  /** Those that answered, in their own order. */
  readonly models: Readonly<Partial<Record<ModelId, ModelSeries>>>;
}

export interface EnsembleRuns {
  readonly n: number;
  /** One series a run, on the forecast's times. */
  readonly members: Readonly<Record<EnsembleVar, readonly Series[]>>;
}

export interface ParsedEnsemble {
  readonly models: Readonly<Partial<Record<ModelId, EnsembleRuns>>>;
  /** Times. */
  readonly n: number;
}

type Hourly = Readonly<Record<string, unknown>> & { readonly time: readonly string[] };

/** No unit of ours comes near. Weather models write 9.97e36 where they have nothing. */
const TOO_LARGE = 1e5;

const finite = (value: unknown): number =>
  typeof value === 'number' && Math.abs(value) < TOO_LARGE ? value : Number.NaN;

function hourlyOf(answer: unknown, without: string): Hourly {
  const { hourly } = (answer ?? {}) as { hourly?: Partial<Hourly> };
  if (!Array.isArray(hourly?.time) || !hourly.time.length) {
    throw new Error(without);
  }
  return hourly as Hourly;
}

/** What is added up by day. */
const SUMMED: ReadonlySet<ForecastVar> = new Set(['precip', 'snow', 'sun']);
/** Hours that a model may end before the answer and still tell of its last day. */
const SPARE_H = 1.5;

/** A model that ends at noon would tell half of a day's snow as the whole: its last day is left out. */
function inWholeDays(name: ForecastVar, values: Series, x: Series): Series {
  const end = x[values.findLastIndex((value) => !Number.isNaN(value))];
  const isCut = SUMMED.has(name) && 24 * (x[x.length - 1] - end) > SPARE_H;
  return isCut ? values.map((value, i) => (x[i] > Math.floor(end) ? Number.NaN : value)) : values;
}

const hasAny = (series: Series) => series.some((value) => !Number.isNaN(value));

export function parseForecast(answer: unknown): ParsedForecast {
  const hourly = hourlyOf(answer, 'the forecast answer has no hours');
  const times = hourly.time.map(String);
  const start = times[0].slice(0, 10);
  const x = times.map((time) => timeX(time, start));
  const count = Math.max(1, Math.ceil(x[x.length - 1] - 1e-9));
  const models: Partial<Record<ModelId, ModelSeries>> = {};
  for (const { id, api } of MODELS) {
    const names = Object.keys(FC_VARS) as ForecastVar[];
    const series = Object.fromEntries(
      names.map((name) => {
        const values = hourly[`${FC_VARS[name]}_${api}`];
        const list = Array.isArray(values) ? values : [];
        const known = times.map((_, i) => finite(list[i]));
        return [name, inWholeDays(name, known, x)];
      }),
    ) as unknown as ModelSeries;
    if (names.some((name) => !OPTIONAL.has(name) && hasAny(series[name]))) models[id] = series;
  }
  const { utc_offset_seconds, elevation, latitude, longitude } = answer as Record<string, unknown>;
  return {
    start,
    times,
    x,
    days: Array.from({ length: count }, (_, day) => addDays(start, day)),
    offset: finite(utc_offset_seconds) || 0,
    elevation: finite(elevation),
    lat: finite(latitude),
    lon: finite(longitude),
    models,
  };
}

export function parseEnsemble(
  answer: unknown,
  { times, x }: Pick<ParsedForecast, 'times' | 'x'>,
): ParsedEnsemble {
  const hourly = hourlyOf(answer, 'the ensemble answer has no hours');
  const places = new Map(hourly.time.map((time, i) => [String(time), i]));
  const from = times.map((time) => places.get(time) ?? -1);
  const keys = Object.keys(hourly);
  const models: Partial<Record<ModelId, EnsembleRuns>> = {};
  for (const { id, ens } of MODELS) {
    if (!ens) continue;
    const members = Object.fromEntries(
      ENS_VARS.map((name) => {
        // The undisturbed run, and the numbered ones.
        const isRun = new RegExp(`^${FC_VARS[name]}(_member\\d+)?_${ens.key}$`);
        const runs = keys.filter((key) => isRun.test(key)).map((key) => hourly[key]);
        const series = runs.map((run) => {
          const values = from.map((i) => finite((run as unknown[])?.[i]));
          return inWholeDays(name, values, x);
        });
        return [name, series.filter(hasAny)];
      }),
    ) as unknown as EnsembleRuns['members'];
    const n = Math.max(...Object.values(members).map((runs) => runs.length));
    if (n > 0) models[id] = { n, members };
  }
  return { models, n: times.length };
}
