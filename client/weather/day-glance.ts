// A day in one look: the middle of the models, so that none of them can swing it.
import { median, sortedFinite } from '../core/quantile.ts';
import type { ParsedEnsemble, ParsedForecast, Series } from './answers.ts';
import { MODELS, type ModelId } from './models.ts';
import { type Band, bands, dailySums, meanDirection, totalBetween } from './series.ts';

const WET_MM = 1.5;
const RAIN_MM = 0.5;
/** Hours in which people ski. */
const FROM_H = 7;
const TO_H = 17;
/** Runs from which a likely range says something. */
const LEAST_RUNS = 10;
const HAIR_H = 1e-6;

export type WindWord = 'calm' | 'breezy' | 'windy' | 'stormy' | '';
export type SkyKind = 'snow' | 'rain' | 'mix' | 'sun' | 'partly' | 'cloudy' | 'overcast' | '';

/** Medians over the models unless said otherwise; NaN for nothing known. */
export interface DayGlance {
  /** On the axis. */
  readonly d: number;
  readonly iso: string;
  /** Centimetres, with the least and the most that a model says. */
  readonly snow: number;
  readonly lo: number;
  readonly hi: number;
  /** Millimetres of water, as rain and in all. */
  readonly rain: number;
  readonly precip: number;
  readonly likely: Band | null;
  readonly tmin: number;
  readonly tmax: number;
  /** The strongest while people ski, km/h, and degrees that it comes from. */
  readonly wind: number;
  readonly gust: number;
  readonly word: WindWord;
  readonly dir: number;
  /** Percent, while people ski. */
  readonly cloud: number;
  readonly kind: SkyKind;
  /** Of the day's 24, that the answer covers. */
  readonly hours: number;
  readonly complete: boolean;
  /** Hours. */
  readonly sun: number;
}

/** Gusts count by themselves: they stop lifts. */
export function windWord(wind: number, gust: number): WindWord {
  if (Number.isNaN(wind) && Number.isNaN(gust)) return '';
  const [w, g] = [wind || 0, gust || 0];
  if (w >= 45 || g >= 80) return 'stormy';
  if (w >= 25 || g >= 55) return 'windy';
  return w >= 12 || g >= 35 ? 'breezy' : 'calm';
}

/** The whole day, its last midnight left out, or the skiing hours with both ends. */
function extremes(values: Series, x: Series, d: number, isSkiing = false): [number, number] {
  const [from, to] = isSkiing ? [FROM_H, TO_H + HAIR_H] : [0, 24 - HAIR_H];
  const inside = values.filter((value, i) => {
    const hour = 24 * (x[i] - d);
    return !Number.isNaN(value) && hour >= from - HAIR_H && hour <= to;
  });
  return inside.length ? [Math.min(...inside), Math.max(...inside)] : [Number.NaN, Number.NaN];
}

function skyKind(precip: number, rain: number, cloud: number): SkyKind {
  if (precip >= WET_MM) {
    const share = rain / precip;
    if (share < 0.3 || !(rain >= RAIN_MM)) return 'snow';
    return share > 0.7 ? 'rain' : 'mix';
  }
  if (Number.isNaN(cloud)) return '';
  if (cloud < 25) return 'sun';
  if (cloud < 60) return 'partly';
  return cloud < 88 ? 'cloudy' : 'overcast';
}

/** Of one day, over all these runs together. */
export function likelySnow(runs: readonly Series[], x: Series, d: number): Band | null {
  const range = bands(runs.map((run) => totalBetween(run, x, d, d + 1)));
  return range.n < LEAST_RUNS ? null : range;
}

export function dayGlance(
  { days, x, models }: ParsedForecast,
  ensemble: ParsedEnsemble | null,
  from = 0,
): DayGlance[] {
  const answered = Object.values(models).map((series) => ({
    series,
    snow: dailySums(series.snow, x, days.length),
    precip: dailySums(series.precip, x, days.length),
    rain: dailySums(series.rain, x, days.length),
  }));
  const endX = x[x.length - 1] ?? 0;
  const runs = Object.values(ensemble?.models ?? {}).flatMap(({ members }) => members.snow);
  return days.slice(Math.max(0, from)).map((iso, i): DayGlance => {
    const d = Math.max(0, from) + i;
    // One that ends within the day has no water for it: its few hours tell neither the day's wind nor its sky.
    const all = answered.filter(
      ({ precip }) => !Number.isNaN(precip[d]) || precip.every(Number.isNaN),
    );
    const snows = sortedFinite(all.map(({ snow }) => snow[d]));
    const snow = median(snows);
    const [lo, hi] = [snows[0] ?? Number.NaN, snows.at(-1) ?? Number.NaN];
    const rain = median(all.map((each) => each.rain[d]));
    const precip = median(all.map((each) => each.precip[d]));
    const temps = all.map(({ series }) => extremes(series.temp, x, d));
    const winds = all.map(({ series }) => {
      const [, wind] = extremes(series.wind, x, d, true);
      const [, gust] = extremes(series.gust, x, d, true);
      return { wind, gust: Number.isNaN(wind) ? gust : Math.max(gust, wind) };
    });
    const skiing = x.flatMap((at, hour) => {
      const h = Math.round(24 * (at - d));
      return h >= FROM_H && h <= TO_H ? [hour] : [];
    });
    const cloud = median(
      all.map(({ series }) => {
        const known = skiing.map((hour) => series.cloud[hour]).filter(Number.isFinite);
        return known.reduce((sum, value) => sum + value, 0) / (known.length || Number.NaN);
      }),
    );
    // Each model's strongest hour: where the wind turns, the mean of all hours is a direction that it never had.
    const strongest = all.flatMap(({ series: { wind, dir } }) => {
      const hour = skiing.filter((i) => wind[i] >= 0).sort((a, b) => wind[b] - wind[a])[0];
      return hour === undefined ? [] : [{ from: dir[hour], speed: wind[hour] }];
    });
    const [wind, gust] = [median(winds.map((w) => w.wind)), median(winds.map((w) => w.gust))];
    const hours = Math.min(24, Math.max(0, 24 * (endX - d)));
    return {
      d,
      iso,
      snow,
      lo,
      hi,
      rain,
      precip,
      likely: likelySnow(runs, x, d),
      tmin: median(temps.map(([low]) => low)),
      tmax: median(temps.map(([, high]) => high)),
      wind,
      gust,
      word: windWord(wind, gust),
      dir: meanDirection(
        strongest.map(({ from }) => from),
        strongest.map(({ speed }) => speed),
      ),
      cloud,
      kind: skyKind(precip, rain, cloud),
      hours,
      complete: hours >= 24 - HAIR_H,
      sun: median(all.map(({ series }) => totalBetween(series.sun, x, d, d + 1) / 3600)),
    };
  });
}

export interface SunSpread {
  readonly models: readonly (Band & { readonly id: ModelId })[];
  readonly all: Band | null;
}

/** Hours of sun of one day over the runs of each ensemble, and of all together. */
export function sunSpread(ensemble: ParsedEnsemble, x: Series, d: number): SunSpread {
  const pool: number[] = [];
  const models = MODELS.flatMap(({ id }) => {
    const runs = ensemble.models[id]?.members.sun ?? [];
    const hours = runs.map((run) => totalBetween(run, x, d, d + 1) / 3600);
    pool.push(...hours);
    const range = bands(hours);
    return range.n ? [{ id, ...range }] : [];
  });
  const all = bands(pool);
  return { models, all: all.n < LEAST_RUNS ? null : all };
}
