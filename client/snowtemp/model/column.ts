// A column of snow through one step of weather: new snow, heat, melt, draining water and settling; and
// under a groomer's tiller.
import { prepareConduction, solveTop, takeSolve, topConductance } from './conduction.ts';
import { CONFIG, type ModelConfig } from './config.ts';
import { type Atmosphere, type SkinFlux, skinBalance } from './fluxes.ts';
import { LF } from './formulas.ts';
import {
  addRain,
  addSnowfall,
  enthalpyOf,
  type SnowColumn,
  type SnowLayer,
  settleLayer,
} from './layers.ts';

/** Of one step. */
export interface Precipitation {
  readonly snow: number;
  readonly rain: number;
  readonly Tair: number;
}

export interface ColumnStep {
  /** Of the surface, never above 0 °C. */
  readonly Ts: number;
  /** Melted at the surface, and run out through the bottom. */
  readonly melt: number;
  readonly runoff: number;
  /** Heat into the top, melt included. */
  readonly fluxIn: number;
}

const SKIN_TRIES = 4;
const SKIN_CLOSE_K = 0.02;
/** Less mass than this does not move. */
const SPECK = 1e-9;
/** A layer never drains away. */
const LEFT = 1e-6;

function moveMass(from: SnowLayer, to: SnowLayer, mass: number): void {
  const share = mass / from.M;
  const enthalpy = enthalpyOf(to) + share * enthalpyOf(from);
  const volume = to.M / to.rho + mass / from.rho;
  from.M -= mass;
  from.ml -= share * from.ml;
  to.M += mass;
  to.rho = to.M / volume;
  settleLayer(to, enthalpy);
}

/** Keeps the layers near their nominal masses; the last one takes what is left over. */
function regrid({ layers }: SnowColumn, { layers: grid }: ModelConfig): void {
  const { masses, regridHigh, regridLow } = grid;
  for (let i = 0; i < layers.length - 1; i++) {
    const layer = layers[i];
    if (layer.M > regridHigh * masses[i]) moveMass(layer, layers[i + 1], layer.M - masses[i]);
  }
  for (let i = 0; i < layers.length - 1; i++) {
    const layer = layers[i];
    if (layer.M >= regridLow * masses[i]) continue;
    const below = layers[i + 1];
    const mass = Math.min(masses[i] - layer.M, below.M - masses[i + 1] / 2);
    if (mass > SPECK) moveMass(below, layer, mass);
  }
}

/**
 * Water beyond what the grains hold runs down; cold layers freeze it again. It comes and goes at a layer's own density:
 * snow that a day's melt has run through conducts heat as before. Heat that a layer has no ice left for melts the next
 * one: in the thin rest of a layer it would count for thousands of degrees.
 */
function percolate({ layers }: SnowColumn, cfg: ModelConfig): number {
  let water = 0;
  let heat = 0;
  for (let i = 0; i < layers.length; i++) {
    const layer = layers[i];
    if (water > 0 || heat > 0 || layer.T > 0) {
      const enthalpy = enthalpyOf(layer) + water * LF + heat;
      layer.M += water;
      heat = Math.max(0, enthalpy - LF * layer.M);
      settleLayer(layer, enthalpy - heat);
    }
    const excess = layer.ml - cfg.layers.irreducible * layer.M;
    water = excess > SPECK ? Math.min(excess, layer.M - LEFT) : 0;
    if (water > 0) {
      const enthalpy = enthalpyOf(layer) - water * LF;
      layer.M -= water;
      settleLayer(layer, enthalpy);
    }
  }
  return water;
}

function compact({ layers }: SnowColumn, dt: number, { layers: snow }: ModelConfig): void {
  const dry = -Math.expm1(-dt / snow.tauDry);
  const wet = -Math.expm1(-dt / snow.tauWet);
  for (const layer of layers) {
    layer.rho += (snow.rhoMax - layer.rho) * (layer.ml > 0 ? wet : dry);
  }
}

/** Mixes the top layers; mass and heat stay. */
export function groom({ layers }: SnowColumn, cfg: ModelConfig = CONFIG): void {
  const { nLayers, rhoAfter } = cfg.grooming;
  const tilled = layers.slice(0, nLayers);
  let [mass, volume, enthalpy] = [0, 0, 0];
  for (const layer of tilled) {
    mass += layer.M;
    volume += layer.M / layer.rho;
    enthalpy += enthalpyOf(layer);
  }
  for (const layer of tilled) {
    layer.rho = Math.max(rhoAfter, mass / volume);
    settleLayer(layer, (enthalpy * layer.M) / mass);
  }
}

// Filled anew by each step.
const skin: SkinFlux = { R: 0.1, B: 0.1 };
const above = { G: 0.1, Tstar: 0.1 };

export function stepColumn(
  column: SnowColumn,
  atm: Atmosphere,
  { snow, rain, Tair }: Precipitation,
  dt: number,
  cfg: ModelConfig = CONFIG,
): ColumnStep {
  addSnowfall(column, snow, Tair);
  addRain(column, rain, Tair, cfg);
  regrid(column, cfg);

  const kc = topConductance(column, cfg);
  prepareConduction(column, dt, cfg);
  let Ts = Math.min(0, column.Ts);
  let fluxIn = 0;
  for (let i = 0; i < SKIN_TRIES; i++) {
    const { R, B } = skinBalance(Ts, atm, cfg, skin);
    above.G = (kc * B) / (B + kc);
    above.Tstar = (R + B * Ts) / B;
    const Ttop = solveTop(above);
    const next = (R + B * Ts + kc * Ttop) / (B + kc);
    const moved = Math.abs(next - Ts);
    Ts = next;
    fluxIn = above.G * (above.Tstar - Ttop);
    if (moved < SKIN_CLOSE_K) break;
  }

  let melt = 0;
  if (Ts > 0) {
    // The surface holds at the melting point: what heat it cannot pass down melts it.
    Ts = 0;
    above.G = kc;
    above.Tstar = 0;
    const conducted = -kc * solveTop(above);
    const melting = Math.max(0, skinBalance(0, atm, cfg).R - conducted);
    takeSolve(column);
    const [top] = column.layers;
    settleLayer(top, enthalpyOf(top) + melting * dt);
    melt = (melting * dt) / LF;
    fluxIn = conducted + melting;
  } else takeSolve(column);

  const runoff = percolate(column, cfg);
  column.runoff += runoff;
  compact(column, dt, cfg);
  column.Ts = Ts;
  return { Ts, melt, runoff, fluxIn };
}
