// Air, light and horizon as the snow model sees them. Units as in `config.ts`.
import { clamp } from '../../core/clamp.ts';
import { sunPosition } from '../../core/days/sun-position.ts';
import { CONFIG, type ModelConfig } from './config.ts';

const SIGMA = 5.670374e-8;
/** Specific heats of ice and water, J/kg/K. */
export const CI = 2102;
export const CW = 4186;
/** Latent heats of fusion and sublimation, J/kg. */
export const LF = 3.34e5;
export const LS = 2.834e6;
/** Of air: specific heat, and the gas constant when dry. */
export const CP = 1005;
export const RD = 287.05;
export const G = 9.81;
export const KAPPA = 0.4;
export const KELVIN = 273.15;

const RAD = Math.PI / 180;

/** What a body of that temperature glows with, W/m². Not as a power: that takes longer than all else here. */
export function glowOf(kelvin: number): number {
  const square = kelvin * kelvin;
  return SIGMA * square * square;
}

/** Global irradiance of a clear sky on flat ground (B. Haurwitz). */
export function clearSkyGhi(el: number): number {
  const sine = Math.sin(el);
  return sine > 0.01 ? 1098 * sine * Math.exp(-0.059 / sine) : 0;
}

/** Saturation vapour pressure over water (Magnus). */
export const esat = (T: number): number => 611.2 * Math.exp((17.62 * T) / (243.12 + T));

export const esatIce = (T: number): number => 611.2 * Math.exp((22.46 * T) / (272.62 + T));

/** From relative humidity in percent (R. Stull, at sea level). */
export function wetBulb(T: number, rh: number): number {
  if (rh >= 99.5) return T;
  const r = clamp(rh, 5, 100);
  return (
    T * Math.atan(0.151977 * Math.sqrt(r + 8.313659)) +
    Math.atan(T + r) -
    Math.atan(r - 1.676331) +
    0.00391838 * r ** 1.5 * Math.atan(0.023101 * r) -
    4.686035
  );
}

/** Of the standard atmosphere. */
export const pressureAt = (ele: number): number => 101_325 * (1 - 2.25577e-5 * ele) ** 5.25588;

/** Height of the terrain toward `az`, from a table of bearings that starts in the north and runs clockwise. */
export function horizonAt(hz: ArrayLike<number>, az: number): number {
  const turns = az / (2 * Math.PI);
  const at = (turns - Math.floor(turns)) * hz.length;
  const i = Math.floor(at) % hz.length;
  const t = at - Math.floor(at);
  return hz[i] * (1 - t) + hz[(i + 1) % hz.length] * t;
}

/** From the sky: clear by W. Brutsaert, with `cloud` (0 to 1) by T. Konzelmann. */
export function longwaveDown(
  air: { readonly T: number; readonly ea: number; readonly cloud: number },
  cfg: ModelConfig = CONFIG,
): number {
  const kelvin = air.T + KELVIN;
  const clear = 1.24 * (Math.max(air.ea, 1) / 100 / kelvin) ** (1 / 7);
  const cover = clamp(air.cloud, 0, 1) ** cfg.sky.cloudPow;
  return (clear * (1 - cover) + cfg.sky.cloudLW * cover) * glowOf(kelvin);
}

export interface SunAngles {
  readonly el: number;
  /** Clockwise from north. */
  readonly az: number;
}

export function sunPos(ms: number, lat: number, lon: number): SunAngles {
  const { el, az } = sunPosition(ms, lat, lon);
  return { el: el * RAD, az: az * RAD };
}
