// Heat that moves between the layers of a column, solved for the end of a step, so that thin layers stay
// calm over long steps.
import { CONFIG, type ModelConfig } from './config.ts';
import { CI, LF } from './formulas.ts';
import { enthalpyOf, type SnowColumn, settleLayer } from './layers.ts';

/** A conductance to a temperature, or without one a flux into the top. */
export interface TopBoundary {
  readonly G: number;
  readonly Tstar: number | null;
}

// Filled anew by each solve: a forecast takes millions of them.
const MOST_LAYERS = 24;
const scratch = () => new Float64Array(MOST_LAYERS);
const resistance = scratch();
const capacity = scratch();
const upper = scratch();
const main = scratch();
const right = scratch();
const solved = scratch();
let stepS = 0;

function conductivityOf(rho: number, { conductivity }: ModelConfig): number {
  const { a, b, c, min } = conductivity;
  return Math.max(min, a + b * rho + c * rho * rho);
}

/** Of the upper half of the top layer. */
export function topConductance({ layers: [top] }: SnowColumn, cfg: ModelConfig): number {
  return top ? (2 * conductivityOf(top.rho, cfg) * top.rho) / top.M : 0;
}

/**
 * Readies a column for a step. The lower layers are solved for the ones above them, so that only the top is left to
 * find: the surface is balanced by several tries, which differ in nothing else.
 */
export function prepareConduction({ layers }: SnowColumn, dt: number, cfg: ModelConfig): void {
  const last = layers.length - 1;
  const { bottom } = cfg;
  stepS = dt;
  for (let i = 0; i <= last; i++) {
    const { M, ml, T, rho } = layers[i];
    resistance[i] = M / rho / (2 * conductivityOf(rho, cfg));
    const C = M * CI + (ml > 0 ? (LF * ml) / cfg.layers.wetBuffer : 0);
    capacity[i] = C;
    main[i] = C;
    right[i] = C * T;
  }
  for (let i = 0; i < last; i++) {
    const flow = dt / (resistance[i] + resistance[i + 1]);
    upper[i] = -flow;
    main[i] += flow;
    main[i + 1] += flow;
  }
  if (bottom.mode === 'ground') {
    const flow = dt / resistance[last];
    main[last] += flow;
    right[last] += flow * bottom.T;
  }
  // The matrix is symmetric: `upper` is its lower diagonal too.
  for (let i = last - 1; i >= 0; i--) {
    const share = upper[i] / main[i + 1];
    main[i] -= share * upper[i];
    right[i] -= share * right[i + 1];
  }
}

/** Answers the top layer's new temperature; the column stays as it is until `takeSolve`. */
export function solveTop({ G, Tstar }: TopBoundary): number {
  const heat = stepS * G;
  solved[0] =
    Tstar === null ? (right[0] + heat) / main[0] : (right[0] + heat * Tstar) / (main[0] + heat);
  return solved[0];
}

/** Puts the last solve into the column that it was made for. A wet layer freezes before it cools. */
export function takeSolve({ layers }: SnowColumn): void {
  for (let i = 0; i < layers.length; i++) {
    if (i > 0) solved[i] = (right[i] - upper[i - 1] * solved[i - 1]) / main[i];
    const layer = layers[i];
    settleLayer(layer, enthalpyOf(layer) + capacity[i] * (solved[i] - layer.T));
  }
}

export function conductStep(
  column: SnowColumn,
  dt: number,
  top: TopBoundary,
  cfg: ModelConfig = CONFIG,
): void {
  prepareConduction(column, dt, cfg);
  solveTop(top);
  takeSolve(column);
}
