// The best start by moonlight in the next night of full moon. The terrain alone decides: that night mostly lies
// beyond the forecast.
import { fmtDate, weekday } from '../../core/days/dates.ts';
import { nextFullMoon } from '../../core/days/moon.ts';
import { advanceDay, hhmm, viennaDay, viennaInstant } from '../../core/days/vienna-clock.ts';
import { t } from '../../core/language/i18n.ts';
import type { PisteSample } from '../line/samples.ts';
import { bestStart, type Descent } from './best-start.ts';
import { moonlightAt } from './moonlight.ts';
import { STEP_MIN, type SunGrid } from './sun-grid.ts';

const MINUTE_MS = 60_000;
const HOUR_MS = 3_600_000;
const DAY_MIN = 1440;
/** From 16:00 to 10:00, and the latest start after 14 hours. */
const FROM_MIN = 960;
const SPAN_MIN = 1080;
const LAST_START_MIN = 840;
const MORNING_MS = 10 * HOUR_MS;
/** Degrees; the sun is down throughout. */
const SUNK = -30;

export interface FullMoonNight {
  readonly fullMs: number;
  /** Of its evening. */
  readonly date: string;
  readonly startMs: number;
  readonly endMs: number;
}

/** The running night counts until it ends. */
export function fullMoonNight(nowMs: number): FullMoonNight | null {
  let fullMs = nextFullMoon(nowMs - 24 * HOUR_MS);
  for (let tries = 0; tries < 3 && fullMs !== undefined; tries++) {
    // A moon that is full in the morning belongs to the evening before.
    const date = viennaDay(fullMs - MORNING_MS);
    const startMs = viennaInstant(date, FROM_MIN);
    const endMs = startMs + SPAN_MIN * MINUTE_MS;
    if (endMs > nowMs) return { fullMs, date, startMs, endMs };
    fullMs = nextFullMoon(fullMs + 24 * HOUR_MS);
  }
  return null;
}

type Yield = () => Promise<unknown>;

/** A grid whose first minute is `startMs`. */
async function moonNightGrid(
  samples: readonly PisteSample[],
  startMs: number,
  {
    stepMin = STEP_MIN,
    minutes = SPAN_MIN,
    batch = 12,
    yieldFn,
  }: { stepMin?: number; minutes?: number; batch?: number; yieldFn?: Yield | undefined } = {},
): Promise<SunGrid> {
  const n = samples.length;
  const nT = Math.round(minutes / stepMin);
  const moon = new Float32Array(nT * n);
  const moonF = new Float32Array(nT);
  for (let k = 0; k < nT; k++) {
    if (yieldFn && k && k % batch === 0) await yieldFn();
    const moonlight = moonlightAt(startMs + (k + 0.5) * stepMin * MINUTE_MS, samples[0]);
    moonF[k] = moonlight.fraction;
    for (const [s, sample] of samples.entries()) moon[k * n + s] = moonlight.on(sample);
  }
  return {
    stepMin,
    nT,
    n,
    direct: new Float32Array(nT * n),
    el: new Float32Array(nT * n).fill(SUNK),
    cloud: new Float32Array(nT * n).fill(Number.NaN),
    moon,
    moonF,
  };
}

export interface MoonStart {
  readonly date: string;
  readonly fullMs: number;
  /** After midnight at the start of `date`, beyond 1440 in the morning; null when no moonlight falls. */
  readonly minutes: number | null;
  /** Moonlit share of the descent. */
  readonly frac: number;
}

export async function moonBest(
  samples: readonly PisteSample[],
  descent: Descent,
  nowMs: number,
  yieldFn?: Yield,
): Promise<MoonStart | null> {
  const night = fullMoonNight(nowMs);
  if (!night || !samples.length || !descent.wt.length) return null;
  const grid = await moonNightGrid(samples, night.startMs, { yieldFn });
  const { best } = bestStart(grid, descent, { hi: LAST_START_MIN, moon: true });
  return {
    date: night.date,
    fullMs: night.fullMs,
    minutes: best && FROM_MIN + best.minutes,
    frac: best?.frac ?? 0,
  };
}

export function moonChipText({ date, minutes }: MoonStart): string {
  const day = fmtDate(date);
  if (minutes === null) return t('full moon {day}: no moonlight on route', { day });
  const morning = minutes >= DAY_MIN ? ` ${weekday(advanceDay(date, 1))}` : '';
  return t('full moon {day}: start {time}', { day, time: `${hhmm(minutes)}${morning}` });
}

/** The start on the calendar. */
export function moonStartTarget(
  start: MoonStart | null,
): { readonly date: string; readonly minutes: number } | null {
  if (!start || start.minutes === null) return null;
  const minutes = Math.round(start.minutes);
  return {
    date: minutes >= DAY_MIN ? advanceDay(start.date, 1) : start.date,
    minutes: minutes % DAY_MIN,
  };
}
