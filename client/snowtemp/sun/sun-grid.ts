// Sun, shade, cloud and moonlight on each place of a line through one local day, decided as in the snow
// model, so that picture and temperatures agree.
import { clamp } from '../../core/clamp.ts';
import { rainOf, snowOf } from '../../weather/snow-or-rain.ts';
import type { EnsembleForcing, MemberSeries } from '../forcing/answer.ts';
import type { PisteSample } from '../line/samples.ts';
import { type Light, shortwaveOnSlope } from '../model/fluxes.ts';
import { clearSkyGhi, sunPos } from '../model/formulas.ts';
import { moonlightAt } from './moonlight.ts';

export const STEP_MIN = 5;
const DAY_MIN = 1440;
/** Share of a clear sky's light that comes from the whole sky. */
const DIFFUSE = 0.15;
const SNOW_ALBEDO = 0.8;
/** W/m² on the slope that are drawn at full strength. */
const REF = 900;
const RAD = Math.PI / 180;

/** By step and sample; a step stands for its middle. */
export interface SunGrid {
  readonly stepMin: number;
  readonly nT: number;
  readonly n: number;
  /** A clear sky's beam on the slope, 0 to 1. */
  readonly direct: Float32Array;
  /** Of the sun, degrees. */
  readonly el: Float32Array;
  /** 0 to 1; NaN where no forecast reaches. */
  readonly cloud: Float32Array;
  readonly moon: Float32Array;
  /** Lit share of the moon by step. */
  readonly moonF: Float32Array;
}

export interface SunGridOptions {
  readonly samples: readonly PisteSample[];
  /** Milliseconds since 1970 of a minute of the local day. */
  msOf(minute: number): number;
  /** 0 to 1, or NaN. */
  cloudAt(cluster: number, ms: number): number;
  readonly stepMin?: number;
}

/** Of a clear sky. One place serves a whole line, as for the moon. */
function sunlightAt(ms: number, place: PisteSample | undefined): Light {
  const { el, az } = place ? sunPos(ms, place.lat, place.lon) : { el: 0, az: 0 };
  const ghi = clearSkyGhi(el);
  return { ghi, dhi: DIFFUSE * ghi, el, az };
}

const directBeam = (light: Light, sample: PisteSample): number =>
  Math.min(1, shortwaveOnSlope(light, sample, SNOW_ALBEDO).direct / REF);

/** A day's grid in the making. */
export interface SunOfDay {
  /** Computes at once what is missing of it. */
  readonly grid: SunGrid;
  readonly isWhole: boolean;
  /** One more step of the day; true once the grid is whole. */
  advance(): boolean;
}

export function sunOfDay({ samples, msOf, cloudAt, stepMin = STEP_MIN }: SunGridOptions): SunOfDay {
  const nT = Math.round(DAY_MIN / stepMin);
  const n = samples.length;
  const middle = samples[n >> 1];
  const [direct, el, cloud, moon] = [0, 0, 0, 0].map(() => new Float32Array(nT * n)) as [
    Float32Array,
    Float32Array,
    Float32Array,
    Float32Array,
  ];
  const moonF = new Float32Array(nT);
  const grid = { stepMin, nT, n, direct, el, cloud, moon, moonF };
  let k = 0;

  function advance(): boolean {
    if (k === nT) return true;
    const ms = msOf((k + 0.5) * stepMin);
    const sunlight = sunlightAt(ms, middle);
    const moonlight = moonlightAt(ms, middle);
    moonF[k] = moonlight.fraction;
    el.fill(sunlight.el / RAD, k * n, (k + 1) * n);
    for (const [s, sample] of samples.entries()) {
      const i = k * n + s;
      direct[i] = directBeam(sunlight, sample);
      moon[i] = moonlight.on(sample);
      const cover = cloudAt(sample.cluster, ms);
      cloud[i] = Number.isFinite(cover) ? clamp(cover, 0, 1) : Number.NaN;
    }
    k++;
    return k === nT;
  }

  return {
    advance,
    get isWhole() {
      return k === nT;
    },
    get grid() {
      while (!advance());
      return grid;
    },
  };
}

export const sunGrid = (options: SunGridOptions): SunGrid => sunOfDay(options).grid;

/** What a forecast's members say together, by weather cluster and hour. */
export interface ClusterWeather {
  /** Their median: percent, °C and m/s. */
  readonly cloud: readonly Float32Array[];
  readonly T: readonly Float32Array[];
  readonly u10: readonly Float32Array[];
  /** Their mean, cm and mm in the hour before: a fall that all of them bring has another hour in each. */
  readonly snow: readonly Float32Array[];
  readonly rain: readonly Float32Array[];
}

/** Of one hour. The members are few enough to be sorted as they come, into `sorted`. */
function medianAt(series: readonly Float32Array[], h: number, sorted: Float32Array): number {
  for (let j = 0; j < series.length; j++) {
    const value = series[j]![h]!;
    let at = j;
    for (; at > 0 && sorted[at - 1]! > value; at--) sorted[at] = sorted[at - 1]!;
    sorted[at] = value;
  }
  return (sorted[(series.length - 1) >> 1]! + sorted[series.length >> 1]!) / 2;
}

const meanAt = (series: readonly Float32Array[], h: number): number =>
  series.reduce((sum, values) => sum + values[h]!, 0) / series.length;

const TOGETHER = { cloud: medianAt, T: medianAt, u10: medianAt, snow: meanAt, rain: meanAt };

/** What a member brings to the place itself. */
function seriesOf(member: MemberSeries, field: keyof ClusterWeather): Float32Array {
  if (field !== 'snow' && field !== 'rain') return member[field];
  const { T, precip, snow } = member;
  const fallOf = field === 'snow' ? snowOf : rainOf;
  return snow.map((toldCm, h) => fallOf({ toldCm, waterMm: precip[h]!, airC: T[h]! }));
}

/** Lets the page live before each series, up to a millisecond. */
export async function clusterWeather(
  { locations, hours }: Pick<EnsembleForcing, 'locations' | 'hours'>,
  yieldTick: () => Promise<unknown>,
): Promise<ClusterWeather> {
  const weather: Record<keyof ClusterWeather, Float32Array[]> = {
    cloud: [],
    T: [],
    u10: [],
    snow: [],
    rain: [],
  };
  for (const { members } of locations) {
    const sorted = new Float32Array(members.length);
    for (const field of Object.keys(weather) as (keyof ClusterWeather)[]) {
      await yieldTick();
      const series = members.map((member) => seriesOf(member, field));
      const together = new Float32Array(hours);
      for (let h = 0; h < hours; h++) together[h] = TOGETHER[field](series, h, sorted);
      weather[field].push(together);
    }
  }
  return weather;
}

/** An hourly series between two of its hours. */
export function atPos(values: ArrayLike<number>, pos: number): number {
  const i = Math.min(values.length - 2, Math.floor(pos));
  return values[i]! + (values[i + 1]! - values[i]!) * (pos - i);
}
