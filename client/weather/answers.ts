// The service's answers as series on one axis. Outside data: every entry is checked here, and what is
// missing is NaN from then on.
import { advanceDay } from '../core/days/vienna-clock.ts';
import { median } from '../core/quantile.ts';
import {
  ENS_VARS,
  type EnsembleVar,
  FC_VARS,
  type ForecastVar,
  MODELS,
  type ModelId,
  OPTIONAL,
} from './models.ts';
import { rainOf, snowOf } from './snow-or-rain.ts';
import { timeX } from './time-axis.ts';

export type Series = readonly number[];

/** `rain` is the water that does not fall as snow, in millimetres. */
export type ModelSeries = Readonly<Record<ForecastVar | 'rain', Series>>;

/** Over a place, by the middle of the models; NaN where none tells it. */
interface Air {
  /** Metres up to the 0 °C line. */
  readonly warmM: Series;
  /** Degrees Celsius at the place. */
  readonly temp: Series;
}

export interface ParsedForecast {
  /** The first day, YYYY-MM-DD. */
  readonly start: string;
  readonly times: readonly string[];
  /** Of each time, on the charts' axis. */
  readonly x: Series;
  readonly days: readonly string[];
  /** Seconds that the local clock is ahead of UTC. */
  readonly offset: number;
  readonly air: Air;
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
/** Metres in which the air gets a degree colder. */
const LAPSE_M = 154;

/** A model that ends at noon would tell half of a day's snow as the whole: its last day is left out. */
function inWholeDays(name: ForecastVar, values: Series, x: Series): Series {
  const end = x[values.findLastIndex((value) => !Number.isNaN(value))];
  const isCut = SUMMED.has(name) && 24 * (x[x.length - 1] - end) > SPARE_H;
  return isCut ? values.map((value, i) => (x[i] > Math.floor(end) ? Number.NaN : value)) : values;
}

type Told<Name extends ForecastVar> = Readonly<Record<Name, Series>>;

/** What the service tells of one run, whose names end alike; `from` says where our hours stand in its lists. */
function toldBy<Name extends ForecastVar>(
  hourly: Hourly,
  ending: string,
  names: readonly Name[],
  x: Series,
  from: readonly number[] = [...x.keys()],
): Told<Name> {
  const series = names.map((name) => {
    const list = hourly[FC_VARS[name] + ending];
    const known = from.map((i) => finite(Array.isArray(list) ? list[i] : null));
    return [name, inWholeDays(name, known, x)];
  });
  return Object.fromEntries(series);
}

/** With the snow and the rain of the place's own height. */
function atPlace<Run extends Told<EnsembleVar>>(run: Run, air: Air) {
  const { temp, precip, snow } = run;
  const hours = snow.map((toldCm, i) => ({
    toldCm,
    waterMm: precip[i],
    airC: temp[i],
    // A run that is colder than the others has its 0 °C line lower.
    warmM: air.warmM[i] + Math.min(0, LAPSE_M * (temp[i] - air.temp[i]) || 0),
  }));
  return { ...run, snow: hours.map(snowOf), rain: hours.map(rainOf) };
}

const hasAny = (series: Series) => series.some((value) => !Number.isNaN(value));

export function parseForecast(answer: unknown): ParsedForecast {
  const hourly = hourlyOf(answer, 'the forecast answer has no hours');
  const times = hourly.time.map(String);
  const start = times[0].slice(0, 10);
  const x = times.map((time) => timeX(time, start));
  const count = Math.max(1, Math.ceil(x[x.length - 1] - 1e-9));
  const names = Object.keys(FC_VARS) as ForecastVar[];
  const told = MODELS.flatMap(({ id, api }) => {
    const run = toldBy(hourly, `_${api}`, names, x);
    return names.some((name) => !OPTIONAL.has(name) && hasAny(run[name])) ? [{ id, run }] : [];
  });
  const { utc_offset_seconds, elevation } = answer as Record<string, unknown>;
  const heightM = finite(elevation);
  const middle = (name: ForecastVar) =>
    times.map((_, i) => median(told.map(({ run }) => run[name][i])));
  const air = { warmM: middle('fzl').map((lineM) => lineM - heightM), temp: middle('temp') };
  return {
    start,
    times,
    x,
    days: Array.from({ length: count }, (_, day) => advanceDay(start, day)),
    offset: finite(utc_offset_seconds) || 0,
    air,
    models: Object.fromEntries(told.map(({ id, run }) => [id, atPlace(run, air)])),
  };
}

export function parseEnsemble(
  answer: unknown,
  { times, x, air }: Pick<ParsedForecast, 'times' | 'x' | 'air'>,
): ParsedEnsemble {
  const hourly = hourlyOf(answer, 'the ensemble answer has no hours');
  const places = new Map(hourly.time.map((time, i) => [String(time), i]));
  const from = times.map((time) => places.get(time) ?? -1);
  const variables = ENS_VARS.map((name) => FC_VARS[name]).join('|');
  const models: Partial<Record<ModelId, EnsembleRuns>> = {};
  for (const { id, ens } of MODELS) {
    if (!ens) continue;
    // The undisturbed run, and the numbered ones.
    const isRun = new RegExp(`^(?:${variables})((?:_member\\d+)?_${ens.key})$`);
    const endings = new Set(Object.keys(hourly).flatMap((key) => isRun.exec(key)?.[1] ?? []));
    const runs = Array.from(endings, (ending) =>
      atPlace(toldBy(hourly, ending, ENS_VARS, x, from), air),
    );
    const members = Object.fromEntries(
      ENS_VARS.map((name) => [name, runs.map((run) => run[name]).filter(hasAny)]),
    ) as unknown as EnsembleRuns['members'];
    const n = Math.max(...Object.values(members).map((series) => series.length));
    if (n > 0) models[id] = { n, members };
  }
  return { models };
}
