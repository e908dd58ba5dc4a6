// The layers of a column of snow. A layer's heat is told by its enthalpy against ice at 0 °C, so that
// melting, freezing and mixing conserve it.
import { clamp } from '../../core/clamp.ts';
import { CONFIG, type ModelConfig } from './config.ts';
import { CI, CW, LF } from './formulas.ts';

export interface SnowLayer {
  /** Ice and water. */
  M: number;
  /** Water alone: 0 in a layer below 0 °C. */
  ml: number;
  T: number;
  rho: number;
}

export interface SnowColumn {
  /** From the top down. */
  readonly layers: SnowLayer[];
  /** Of the surface. */
  Ts: number;
  /** Water that has left through the bottom. */
  runoff: number;
}

/** How much rain may press a layer beyond what compaction tends to. */
const SOAKED = 150;

/** J/m². */
export function enthalpyOf({ M, ml, T }: SnowLayer): number {
  return ml > 0 ? LF * ml + M * CW * Math.max(0, T) : M * CI * T;
}

export function settleLayer(layer: SnowLayer, enthalpy: number): void {
  const { M } = layer;
  const melting = LF * M;
  layer.ml = clamp(enthalpy / LF, 0, M);
  if (enthalpy < 0) layer.T = enthalpy / (M * CI);
  else layer.T = enthalpy > melting ? (enthalpy - melting) / (M * CW) : 0;
}

export interface ColumnStart {
  readonly T0?: number;
  readonly rho0?: number;
  /** Share of the mass. */
  readonly liquid?: number;
}

export function newColumn(
  cfg: ModelConfig = CONFIG,
  { T0 = -3, rho0 = cfg.layers.rho0, liquid = 0 }: ColumnStart = {},
): SnowColumn {
  const T = Math.min(0, T0);
  const layers = cfg.layers.masses.map((M): SnowLayer => {
    // Whole numbers would be held in another way at first, and what is compiled for them thrown away.
    const layer = Object.assign({ M: 0.1, ml: 0.1, T: 0.1, rho: 0.1 }, { M, ml: 0, T, rho: rho0 });
    if (liquid > 0) settleLayer(layer, LF * liquid * M);
    return layer;
  });
  return Object.assign({ layers, Ts: 0.1, runoff: 0.1 }, { Ts: T, runoff: 0 });
}

export const columnH = ({ layers }: SnowColumn): number =>
  layers.reduce((sum, layer) => sum + enthalpyOf(layer), 0);

export const columnMass = ({ layers }: SnowColumn): number =>
  layers.reduce((sum, { M }) => sum + M, 0);

function addToTop({ layers: [top] }: SnowColumn, mass: number, enthalpy: number, rho: number) {
  if (!top) return;
  const total = enthalpyOf(top) + enthalpy;
  const volume = top.M / top.rho + mass / rho;
  top.M += mass;
  top.rho = top.M / volume;
  settleLayer(top, total);
}

/** By N. Hedstrom and J. Pomeroy. */
const freshSnowDensity = (Tair: number): number =>
  67.92 + 51.25 * Math.exp(Math.min(Tair, 0) / 2.59);

export function addSnowfall(column: SnowColumn, mass: number, Tair: number): void {
  if (!(mass > 0)) return;
  addToTop(column, mass, mass * CI * Math.min(Tair, 0), freshSnowDensity(Tair));
}

/** It fills the pores of the top layer. */
export function addRain(
  { layers: [top] }: SnowColumn,
  mass: number | undefined,
  T: number,
  cfg: ModelConfig = CONFIG,
): void {
  if (!top || !mass || !(mass > 0)) return;
  const total = enthalpyOf(top) + mass * (LF + CW * Math.max(T, 0));
  const volume = top.M / top.rho;
  top.M += mass;
  top.rho = Math.min(cfg.layers.rhoMax + SOAKED, top.M / volume);
  settleLayer(top, total);
}

function technicalSnowDensity(Twb: number, cfg: ModelConfig = CONFIG): number {
  const { rhoCold, rhoWarm, twbColdRho, twbWarmRho } = cfg.snowmaking;
  const warmth = clamp((Twb - twbColdRho) / (twbWarmRho - twbColdRho), 0, 1);
  return rhoCold + (rhoWarm - rhoCold) * warmth;
}

/** From snow guns, at a wet-bulb temperature. */
export function addTechnicalSnow(
  column: SnowColumn,
  mass: number,
  Twb: number,
  cfg: ModelConfig = CONFIG,
): void {
  if (!(mass > 0)) return;
  const { liqWarm, liqFrom } = cfg.snowmaking;
  const water = liqWarm * clamp((Twb - liqFrom) / -liqFrom, 0, 1);
  const enthalpy = mass * ((1 - water) * CI * Math.min(Twb, 0) + water * LF);
  addToTop(column, mass, enthalpy, technicalSnowDensity(Twb, cfg));
}
