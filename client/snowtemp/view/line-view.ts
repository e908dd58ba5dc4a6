// One line under the page's day and hour: its ground, its weather, and the sun on it. The sun needs the ground
// alone and is there first.
import { viennaInstant } from '../../core/days/vienna-clock.ts';
import { whileSeen } from '../../core/while-seen.ts';
import { type CoveredDay, dayOf } from '../../weather/clock/covered-days.ts';
import type { PisteGeometry } from '../line/plan.ts';
import {
  atPos,
  clusterWeather,
  type SunGridOptions,
  type SunOfDay,
  sunOfDay,
} from '../sun/sun-grid.ts';
import type { PisteTempApi, PisteTempParts } from './api.ts';
import { forecastDays, hourPosition, plainDays } from './hours.ts';
import { createLineGround, type LineGround } from './line-ground.ts';
import { createLineWeather, type LineWeather } from './line-weather.ts';

/** The model that every line is computed with. */
const MODEL = 'ifs';
const HOUR_MS = 3_600_000;
/** A step of the clocks that show the hour. */
const STEP_MS = 300_000;

export type LineStatus = 'loading' | 'terrain' | 'ready' | 'error';

export interface LineView {
  readonly geometry: PisteGeometry;
  /** Newer ground comes into use with the weather of its own places. */
  readonly ground: Pick<LineGround, 'plan' | 'error'>;
  readonly weather: Pick<LineWeather, 'state' | 'reason' | 'answer' | 'retry'>;
  readonly status: LineStatus;
  /** That the shown day may be one of. */
  days(): readonly CoveredDay[];
  /** The shown day, when it is covered. */
  day(): CoveredDay | undefined;
  /** Place of a minute on the forecast's hours, or NaN. */
  posOf(date: string, minutes: number): number;
  sunOf(date: string): SunOfDay | null;
  /** The same line is asked for again. True when it starts over. */
  retry(): boolean;
  dispose(): void;
}

export function createLineView(
  geometry: PisteGeometry,
  api: PisteTempApi,
  parts: PisteTempParts,
  /** `moved`: the day or the hour alone, be it that time goes by. */
  { changed, moved }: { changed(): void; moved(): void },
  mostSamples?: number,
): LineView {
  const { clock, page, forcing } = parts;
  const life = new AbortController();
  const hasDate = (iso: string) => api.hasDate?.(iso) ?? true;
  let sun: { readonly of: readonly unknown[]; readonly day: SunOfDay } | null = null;

  const ground = createLineGround({
    geometry,
    ground: api.source,
    clock,
    yieldTick: parts.yieldTick,
    mostSamples,
    changed() {
      if (ground.plan) weather.read();
      if (!weather.answer) changed();
    },
  });
  const weather = createLineWeather({
    ask:
      forcing &&
      (async () => {
        const plan = ground.plan!;
        const answer = await forcing.get(plan.clusters, MODEL);
        const { date, minutes } = api.when();
        // The device's copies may be weeks old. The terrain alone tells the sun of a day that they lack.
        if (answer.stale && date && Number.isNaN(hourPosition(answer.parsed.t, date, minutes))) {
          throw Object.assign(new Error('the saved forecast has other days'), {
            words: 'no connection',
          });
        }
        const expected = await clusterWeather(answer.parsed, parts.yieldTick);
        return { ...answer, plan, expected };
      }),
    clock,
    page,
    whenOnline: (callback) =>
      parts.whenOnline(() => {
        if (ground.plan) callback();
      }),
    changed,
  });

  const parsed = () => weather.answer?.parsed ?? null;
  const planInUse = () => weather.answer?.plan ?? ground.plan;

  /** Without a forecast the sky is clear. */
  function cloudAt(): SunGridOptions['cloudAt'] {
    const { answer } = weather;
    if (!answer) return () => 0;
    const { t } = answer.parsed;
    const { cloud } = answer.expected;
    return (cluster, ms) => {
      const pos = (ms - t[0]!) / HOUR_MS;
      return pos >= 0 && pos <= t.length - 1 ? atPos(cloud[cluster]!, pos) / 100 : Number.NaN;
    };
  }

  const view: LineView = {
    geometry,
    weather,
    ground: {
      get plan() {
        return planInUse();
      },
      get error() {
        return ground.error;
      },
    },

    get status() {
      if (ground.error) return 'error';
      if (!ground.plan) return 'loading';
      return weather.answer ? 'ready' : 'terrain';
    },

    days() {
      if (!ground.plan) return [];
      const forecast = parsed();
      return forecast ? forecastDays(forecast.t, hasDate) : plainDays(clock.nowMs(), hasDate);
    },
    day: () => dayOf(view.days(), api.when().date),

    posOf(date, minutes) {
      const forecast = parsed();
      return forecast ? hourPosition(forecast.t, date, minutes) : Number.NaN;
    },

    sunOf(date) {
      const plan = planInUse();
      if (!plan) return null;
      const of = [date, plan, weather.answer];
      if (!sun || of.some((each, i) => each !== sun!.of[i])) {
        const msOf = (minute: number) => viennaInstant(date, minute);
        sun = { of, day: sunOfDay({ samples: plan.samples, msOf, cloudAt: cloudAt() }) };
      }
      return sun.day;
    },

    retry() {
      if (ground.error) {
        ground.read();
        changed();
        return true;
      }
      if (weather.state === 'error') weather.retry();
      return false;
    },

    dispose() {
      life.abort();
      stopListening?.();
      ground.stop();
      weather.stop();
    },
  };
  const stopListening = api.onWhen?.(moved);
  whileSeen(STEP_MS, moved, { clock, page, signal: life.signal });
  ground.read();
  return view;
}
