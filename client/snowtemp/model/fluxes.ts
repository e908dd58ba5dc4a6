// What the air and the sun do to the surface of the snow. Fluxes into the surface are positive.
import { clamp } from '../../core/clamp.ts';
import { CONFIG, type ModelConfig } from './config.ts';
import { CP, esatIce, G, glowOf, horizonAt, KAPPA, KELVIN, LS, RD } from './formulas.ts';

/** Where a column stands. */
export interface Site {
  /** Degrees. */
  readonly lat: number;
  readonly lon: number;
  readonly ele: number;
  readonly slope: number;
  /** Where the slope looks, clockwise from north. */
  readonly aspect: number;
  /** Share of the sky that flat ground sees there. */
  readonly svf: number;
  /** Heights of the terrain around, from the north clockwise. */
  readonly horizon: ArrayLike<number>;
}

/** On flat ground, from a sun at `el` and `az`. */
export interface Light {
  readonly ghi: number;
  readonly dhi: number;
  readonly el: number;
  readonly az: number;
}

export interface SlopeLight {
  readonly direct: number;
  readonly diffuse: number;
  /** From the snow around. */
  readonly reflected: number;
  readonly total: number;
  /** What the surface keeps. */
  readonly net: number;
}

const DARK: SlopeLight = { direct: 0, diffuse: 0, reflected: 0, total: 0, net: 0 };
/** Light that only grazes a slope does not reach it. */
const GRAZING = 1e-9;

/** Share of the sky that the tilted surface sees. */
export const skyShare = ({ svf, slope }: Pick<Site, 'svf' | 'slope'>): number =>
  (svf * (1 + Math.cos(slope))) / 2;

/** Cosine of the angle at which light falls on a slope; 0 when the slope or the terrain hides it. */
export function incidence(
  el: number,
  az: number,
  { slope, aspect, horizon }: Pick<Site, 'slope' | 'aspect' | 'horizon'>,
): number {
  const cosine =
    Math.sin(el) * Math.cos(slope) + Math.cos(el) * Math.sin(slope) * Math.cos(az - aspect);
  return cosine > GRAZING && horizonAt(horizon, az) < el ? cosine : 0;
}

export function shortwaveOnSlope(
  { ghi, dhi, el, az }: Light,
  site: Omit<Site, 'lat' | 'lon' | 'ele'>,
  albedo: number,
  cfg: ModelConfig = CONFIG,
): SlopeLight {
  if (!(el > 0 && ghi > 0)) return DARK;
  const { dniMax, minSunEl, reflect } = cfg.terrain;
  const beam = el < minSunEl ? 0 : Math.min(dniMax, Math.max(0, ghi - dhi) / Math.sin(el));
  const sky = skyShare(site);
  const direct = beam && beam * incidence(el, az, site);
  const diffuse = Math.min(dhi, ghi) * sky;
  const reflected = albedo * ghi * (1 - sky) * reflect;
  const total = direct + diffuse + reflected;
  return { direct, diffuse, reflected, total, net: (1 - albedo) * total };
}

export interface Air {
  readonly Ta: number;
  /** Vapour pressure. */
  readonly ea: number;
  /** Wind at 10 m, m/s. */
  readonly u10: number;
  readonly p: number;
}

export interface Turbulence {
  /** Sensible and latent heat. */
  H: number;
  LE: number;
  /** By the surface's temperature. */
  dH: number;
  dLE: number;
}

/** Of the wind over the snow, up to two heights. The surface is looked at millions of times in a forecast. */
const profile = { cfg: null as ModelConfig | null, air: 0.1, wind: 0.1 };

function readProfile(cfg: ModelConfig): typeof profile {
  if (profile.cfg !== cfg) {
    profile.cfg = cfg;
    profile.air = Math.log(cfg.turbulence.zRef / cfg.roughness);
    profile.wind = Math.log(cfg.turbulence.zWind / cfg.roughness);
  }
  return profile;
}

/** Bulk transfer, damped or helped by the air's layering (J.-F. Louis). */
function turbulentFluxes(
  { Ts, Ta, ea, u10, p }: Air & { readonly Ts: number },
  cfg: ModelConfig = CONFIG,
  into: Turbulence = { H: 0, LE: 0, dH: 0, dLE: 0 },
): Turbulence {
  const { zRef, minWind, fMin, fMax, stableA, unstableA } = cfg.turbulence;
  const density = p / (RD * (Ta + KELVIN));
  const { air, wind } = readProfile(cfg);
  const u = Math.max(minWind, (u10 * air) / wind);
  const richardson = (G * zRef * (Ta - Ts)) / ((0.5 * (Ta + Ts) + KELVIN) * u * u);
  const stability =
    richardson > 0
      ? Math.max(fMin, 1 / (1 + stableA * richardson) ** 2)
      : Math.min(fMax, Math.sqrt(1 - unstableA * richardson));
  const transfer = density * (KAPPA / air) ** 2 * stability * u;

  const icy = Math.min(Ts, 0);
  const es = esatIce(icy);
  const qs = (0.622 * es) / (p - 0.378 * es);
  const qa = (0.622 * ea) / (p - 0.378 * ea);
  const dqs = (qs * 22.46 * 272.62) / (272.62 + icy) ** 2;
  into.H = transfer * CP * (Ta - Ts);
  into.LE = transfer * LS * (qa - qs);
  into.dH = -transfer * CP;
  into.dLE = -transfer * LS * dqs;
  return into;
}

export interface Atmosphere extends Air {
  /** Shortwave that the surface keeps, and longwave that comes in. */
  readonly swNet: number;
  readonly lwIn: number;
}

export interface SkinFlux {
  /** Net flux from the atmosphere, and how fast it falls as the surface warms. */
  R: number;
  B: number;
}

// Filled anew for each look at the surface: a forecast takes millions of them.
const near = { Ts: 0.1, Ta: 0.1, ea: 0.1, u10: 0.1, p: 0.1 };
const turbulence: Turbulence = { H: 0.1, LE: 0.1, dH: 0.1, dLE: 0.1 };

export function skinBalance(
  Ts: number,
  atm: Atmosphere,
  cfg: ModelConfig = CONFIG,
  into: SkinFlux = { R: 0, B: 0 },
): SkinFlux {
  near.Ts = Ts;
  near.Ta = atm.Ta;
  near.ea = atm.ea;
  near.u10 = atm.u10;
  near.p = atm.p;
  const { H, LE, dH, dLE } = turbulentFluxes(near, cfg, turbulence);
  const kelvin = Ts + KELVIN;
  const glow = cfg.emissivity * glowOf(kelvin);
  into.R = atm.swNet + cfg.emissivity * atm.lwIn - glow + H + LE;
  into.B = (4 * glow) / kelvin - dH - dLE;
  return into;
}

/** The surface's temperature over snow at `T1` that is reached through the conductance `kc`. */
export function solveSkin(
  T1: number,
  atm: Atmosphere,
  kc: number,
  cfg: ModelConfig = CONFIG,
): number {
  let Ts = T1;
  for (let i = 0; i < 10; i++) {
    const { R, B } = skinBalance(Ts, atm, cfg);
    const next = clamp(Ts + (R - kc * (Ts - T1)) / (B + kc), -70, 25);
    const moved = Math.abs(next - Ts);
    Ts = next;
    if (moved < 1e-4) break;
  }
  return Ts;
}
