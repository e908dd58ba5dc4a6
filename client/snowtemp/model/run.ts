// One place through a whole forecast, and the likely range over all of a forecast's members.
import { clamp } from '../../core/clamp.ts';
import { bands } from '../../weather/series.ts';
import { groom, stepColumn } from './column.ts';
import { CONFIG, type ModelConfig, type Scenario } from './config.ts';
import { type Site, shortwaveOnSlope, skyShare } from './fluxes.ts';
import {
  clearSkyGhi,
  esat,
  glowOf,
  KELVIN,
  longwaveDown,
  pressureAt,
  sunPos,
  wetBulb,
} from './formulas.ts';
import { addTechnicalSnow, newColumn } from './layers.ts';

type Hourly = ArrayLike<number>;

/** A member's weather at a place. Each entry belongs to the hour that ends at `t`. */
export interface SampleForcing {
  /** Milliseconds since 1970. */
  readonly t: Hourly;
  /** At the hour's end: air, vapour pressure, wind at 10 m, and cloud from 0 to 1. */
  readonly T: Hourly;
  readonly ea: Hourly;
  readonly u10: Hourly;
  readonly cloud: Hourly;
  /** Totals of the hour. */
  readonly snow: Hourly;
  readonly rain: Hourly;
  /** Means of the hour, on flat ground. */
  readonly ghi: Hourly;
  readonly dhi: Hourly;
  /** Seconds of local time before UTC. */
  readonly offset?: number;
}

const HOUR_MS = 3_600_000;
const HOUR_S = 3600;
const START_HOURS = 24;
const COLDEST_START = -15;
/** W/m² below which an hour is dark. */
const DIM = 1;

/** The sun over a forecast's window, the same for every member and scenario. */
interface SunTable {
  /** In the middle of each sub-step. */
  readonly el: Float64Array;
  readonly az: Float64Array;
  readonly clear: Float64Array;
  /** Mean of each hour's `clear`. */
  readonly clearMean: Float64Array;
}

const MOST_TABLES = 200;
const sunTables = new Map<string, SunTable>();

function sunTable({ lat, lon }: Site, t: Hourly, steps: number): SunTable {
  const key = [lat.toFixed(4), lon.toFixed(4), t[0], t.length, steps].join();
  const held = sunTables.get(key);
  if (held) return held;
  const table: SunTable = {
    el: new Float64Array(t.length * steps),
    az: new Float64Array(t.length * steps),
    clear: new Float64Array(t.length * steps),
    clearMean: new Float64Array(t.length),
  };
  for (let i = 0; i < table.el.length; i++) {
    const h = Math.floor(i / steps);
    const { el, az } = sunPos(t[h] - HOUR_MS + (((i % steps) + 0.5) * HOUR_MS) / steps, lat, lon);
    table.el[i] = el;
    table.az[i] = az;
    table.clear[i] = clearSkyGhi(el);
    table.clearMean[h] += table.clear[i] / steps;
  }
  if (sunTables.size > MOST_TABLES) sunTables.delete(sunTables.keys().next().value as string);
  sunTables.set(key, table);
  return table;
}

/** The mean of the first day's air. */
function startTemperature({ T }: SampleForcing): number {
  let [sum, n] = [0, 0];
  for (let h = 0; h < Math.min(START_HOURS, T.length); h++) {
    if (!Number.isFinite(T[h])) continue;
    sum += T[h];
    n++;
  }
  return n ? clamp(sum / n, COLDEST_START, 0) : -3;
}

/** The snow's surface temperature at each hour's end. */
export function runColumn(
  site: Site,
  forcing: SampleForcing,
  scenario: Pick<Scenario, 'groom' | 'technical'>,
  cfg: ModelConfig = CONFIG,
): Float32Array {
  const { t, T, ea, u10, cloud, snow, rain, ghi, dhi, offset = HOUR_S } = forcing;
  const { stepsPerHour: steps, albedo, snowmaking, grooming, terrain } = cfg;
  const dt = HOUR_S / steps;
  const p = pressureAt(site.ele);
  const sky = skyShare(site);
  const sun = sunTable(site, t, steps);
  const column = newColumn(cfg, { T0: startTemperature(forcing) });
  const [top] = column.layers;
  const skin = new Float32Array(t.length);
  // Filled anew for each step.
  const fall = { snow: 0.1, rain: 0.1, Tair: 0.1 };
  const light = { ghi: 0.1, dhi: 0.1, el: 0.1, az: 0.1 };
  const air = { swNet: 0.1, lwIn: 0.1, Ta: 0.1, ea: 0.1, u10: 0.1, p };

  for (let h = 0; h < t.length; h++) {
    const localHour = new Date(t[h] - HOUR_MS + offset * 1000).getUTCHours();
    if (scenario.technical && snowmaking.hoursLocal.includes(localHour)) {
      const twb = wetBulb(T[h], clamp((100 * ea[h]) / esat(T[h]), 5, 100));
      if (twb < snowmaking.twbMax) addTechnicalSnow(column, snowmaking.rateMmH, twb, cfg);
    }
    if (scenario.groom && localHour === grooming.hourLocal) groom(column, cfg);

    const clearMean = sun.clearMean[h];
    const clearness = clearMean > DIM ? Math.min(terrain.kcMax, ghi[h] / clearMean) : 0;
    const diffuse = ghi[h] > DIM ? clamp(dhi[h] / ghi[h], 0, 1) : 1;
    const before = Math.max(0, h - 1);
    fall.snow = snow[h] / steps;
    fall.rain = rain[h] / steps;
    for (let k = 0; k < steps; k++) {
      const share = (k + 0.5) / steps;
      const i = h * steps + k;
      const Ta = T[before] + (T[h] - T[before]) * share;
      const vapour = ea[before] + (ea[h] - ea[before]) * share;
      const wind = u10[before] + (u10[h] - u10[before]) * share;
      const cover = cloud[before] + (cloud[h] - cloud[before]) * share;
      const global = clearness * sun.clear[i];
      light.ghi = global;
      light.dhi = diffuse * global;
      light.el = sun.el[i];
      light.az = sun.az[i];
      air.swNet = shortwaveOnSlope(light, site, top.ml > 0 ? albedo.wet : albedo.dry, cfg).net;
      const around = glowOf(Ta + terrain.dT + KELVIN);
      const fromSky = longwaveDown({ T: Ta, ea: vapour, cloud: cover }, cfg);
      air.lwIn = sky * fromSky + (1 - sky) * around;
      fall.Tair = air.Ta = Ta;
      air.ea = vapour;
      air.u10 = wind;
      stepColumn(column, air, fall, dt, cfg);
    }
    skin[h] = column.Ts;
  }
  return skin;
}

export interface MemberBands {
  readonly p10: Float32Array;
  readonly p50: Float32Array;
  readonly p90: Float32Array;
  /** Members that hold any value. */
  readonly n: number;
}

/** Over the members at each of `n` hours. Too few of them give a middle, but no range. */
export function memberBands(
  members: readonly Float32Array[],
  n: number,
  cfg: ModelConfig = CONFIG,
): MemberBands {
  const counted = members.filter((values) => values.some(Number.isFinite));
  const range = (): Float32Array => new Float32Array(n).fill(Number.NaN);
  const [p10, p50, p90] = [range(), range(), range()];
  for (let h = 0; h < n; h++) {
    const band = bands(counted.map((values) => values[h]));
    p50[h] = band.p50;
    if (band.n < cfg.ensemble.minMembers) continue;
    p10[h] = band.p10;
    p90[h] = band.p90;
  }
  return { p10, p50, p90, n: counted.length };
}
