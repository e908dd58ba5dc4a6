// What endangers each sample of a route: its own slope, a fall over cliffs below, and slopes above that
// may release on it.
import { aofOf, dceOf } from '../../bulletins/inputs/bulletin-inputs.ts';
import { createRests } from '../../core/yield-tick.ts';
import { CLASS_LIMITS, lnRR, riskClass } from '../../shading/avy-classes.ts';
import { fallLine } from './fall-line.ts';
import type { RouteFeatures, RouteGrid } from './features.ts';

/** Only steeper ground has its fall line followed. */
const MIN_START_DEG = 30;
/** Slopes above are looked for between these distances, in metres. */
const ABOVE_MIN_M = 50;
const ABOVE_M = 500;
/** A slide reaches no farther than under this angle, and climbs no higher than this on its way. */
const AVY_ALPHA_DEG = 27;
const RISE_M = 15;

const TAN_ALPHA = Math.tan((AVY_ALPHA_DEG * Math.PI) / 180);
const RELEASES_FROM = Math.log(CLASS_LIMITS[1]);
const MOST_LINES = 400;
const SLICE_MS = 8;
const SAMPLES_A_LOOK = 8;

export interface HazardJob {
  /** World metres of the samples. */
  readonly xs: Float64Array;
  readonly zs: Float64Array;
  /**
   * Bulletin rows of four numbers, as many for each sample: `dl`, `ce`, `aspMask`, `flags`. A level of 0 ends them.
   */
  readonly rows: Float32Array;
}

/** One value a sample; classes are thirds of the highest. */
export interface RouteHazards {
  readonly on: Float32Array;
  readonly ln: Float32Array;
  readonly msa: Float32Array;
  /** Metres lost over cliffs, 0 for none. */
  readonly below: Float32Array;
  readonly flatEnd: Uint8Array;
  /** The slope above, 0 for none: class, metres away and steepness. */
  readonly under: Float32Array;
  readonly underDist: Float32Array;
  readonly underMsa: Float32Array;
  readonly coarse: boolean;
}

export interface ScanOptions {
  readonly shouldCancel?: () => boolean;
  /** Lets waiting messages be heard. */
  readonly yieldTick?: () => Promise<unknown>;
  readonly nowMs?: () => number;
}

export function routeHazards(
  grid: RouteGrid,
  features: RouteFeatures,
  job: HazardJob,
): RouteHazards {
  const scan = new RouteScan(grid, features, job);
  for (let i = 0; i < job.xs.length; i++) scan.stepSample(i);
  return scan.result;
}

export async function routeHazardsAsync(
  grid: RouteGrid,
  features: RouteFeatures,
  job: HazardJob,
  { shouldCancel, yieldTick, nowMs = () => performance.now() }: ScanOptions = {},
): Promise<RouteHazards | { readonly cancelled: true }> {
  const scan = new RouteScan(grid, features, job);
  const rests = createRests({ ticksMs: nowMs }, yieldTick, SLICE_MS);
  for (let i = 0; i < job.xs.length; i++) {
    if (shouldCancel?.()) return { cancelled: true };
    scan.stepSample(i);
    const isLook = (i + 1) % SAMPLES_A_LOOK === 0;
    if (!yieldTick || !isLook || !rests.isDue()) continue;
    await rests.pause();
    if (shouldCancel?.()) return { cancelled: true };
  }
  return scan.result;
}

interface Release {
  readonly k: number;
  readonly distance: number;
  readonly risk: number;
}

class RouteScan {
  readonly result: RouteHazards;
  readonly #grid: RouteGrid;
  readonly #features: RouteFeatures;
  readonly #job: HazardJob;
  /** The whole grid's risk by bulletin: a route crosses one or two regions. */
  readonly #risks = new Map<string, Float32Array>();

  constructor(grid: RouteGrid, features: RouteFeatures, job: HazardJob) {
    this.#grid = grid;
    this.#features = features;
    this.#job = job;
    const n = job.xs.length;
    const unknown = () => new Float32Array(n).fill(Number.NaN);
    this.result = {
      on: unknown(),
      ln: unknown(),
      msa: unknown(),
      below: new Float32Array(n),
      flatEnd: new Uint8Array(n),
      under: new Float32Array(n),
      underDist: new Float32Array(n),
      underMsa: new Float32Array(n),
      coarse: features.coarse,
    };
  }

  stepSample(i: number): void {
    const { w, h, dx, dz, x0, z0, H } = this.#grid;
    const { xs, zs, rows } = this.#job;
    const column = Math.round((xs[i] - x0) / dx);
    const row = Math.round((zs[i] - z0) / dz);
    const k = row * w + column;
    const isInside = column >= 0 && column < w && row >= 0 && row < h;
    if (!isInside || Number.isNaN(H[k])) return;
    const msa = this.#features.msa[k];
    this.result.msa[i] = msa;
    if (msa >= MIN_START_DEG) {
      const { drop, flatEnd } = fallLine(this.#grid, k, (sample) => H[sample]);
      this.result.below[i] = drop;
      this.result.flatEnd[i] = flatEnd ? 1 : 0;
    }
    const width = rows.length / xs.length;
    const inputs = rows.subarray(width * i, width * (i + 1));
    if (!(inputs[0] > 0)) return;
    const risks = this.#risksFor(inputs);
    this.result.ln[i] = risks[k];
    this.result.on[i] = Math.max(0, riskClass(risks[k])) / 3;
    const above = this.#releaseAbove(k, risks);
    if (!above) return;
    this.result.under[i] = above.risk / 3;
    this.result.underDist[i] = above.distance;
    this.result.underMsa[i] = this.#features.msa[above.k];
  }

  #risksFor(inputs: Float32Array): Float32Array {
    const key = inputs.join();
    let risks = this.#risks.get(key);
    if (!risks) {
      risks = this.#features.msa.map((_, k) => this.#lnAt(k, inputs));
      this.#risks.set(key, risks);
    }
    return risks;
  }

  /** Logarithm of the relative risk of one cell, by its worst row: so has the map. */
  #lnAt(k: number, inputs: Float32Array): number {
    const msa = this.#features.msa[k];
    if (Number.isNaN(msa)) return Number.NaN;
    let worst = Number.NEGATIVE_INFINITY;
    for (let at = 0; inputs[at] > 0; at += 4) {
      const zone = { ce: inputs[at + 1], flags: inputs[at + 3] };
      const aof = aofOf(this.#features.mask[k], inputs[at + 2]);
      worst = Math.max(worst, lnRR(msa, inputs[at], dceOf(zone, this.#grid.H[k]), aof));
    }
    return worst;
  }

  /** The worst slope above that a slide could come from, the nearest of its class. */
  #releaseAbove(k: number, risks: Float32Array): Release | null {
    const { w, h, dx, dz, H } = this.#grid;
    const [column, row] = [k % w, Math.floor(k / w)];
    const [rx, ry] = [Math.ceil(ABOVE_M / dx), Math.ceil(ABOVE_M / dz)];
    const releases: Release[] = [];
    for (let y = Math.max(0, row - ry); y <= Math.min(h - 1, row + ry); y++) {
      for (let x = Math.max(0, column - rx); x <= Math.min(w - 1, column + rx); x++) {
        const from = y * w + x;
        // Rock too steep for a slab releases none, whatever the model makes of its lack of steepness.
        if (!(risks[from] >= RELEASES_FROM) || this.#features.msa[from] < 0) continue;
        const distance = Math.hypot((x - column) * dx, (y - row) * dz);
        if (distance < ABOVE_MIN_M || distance > ABOVE_M) continue;
        if (!(H[from] - H[k] >= TAN_ALPHA * distance)) continue;
        releases.push({ k: from, distance, risk: riskClass(risks[from]) });
      }
    }
    releases.sort((a, b) => b.risk - a.risk || a.distance - b.distance);
    return releases.slice(0, MOST_LINES).find((from) => this.#isClear(from.k, k)) ?? null;
  }

  /** A slide can run from `a` down to `b` without having to climb. */
  #isClear(a: number, b: number): boolean {
    const { w, H } = this.#grid;
    const [ax, ay] = [a % w, Math.floor(a / w)];
    const [bx, by] = [b % w, Math.floor(b / w)];
    const steps = Math.max(Math.abs(bx - ax), Math.abs(by - ay));
    let lowest = H[a];
    for (let i = 1; i < steps; i++) {
      const x = Math.round(ax + ((bx - ax) * i) / steps);
      const y = Math.round(ay + ((by - ay) * i) / steps);
      const z = H[y * w + x];
      if (!(z - lowest <= RISE_M)) return false;
      lowest = Math.min(lowest, z);
    }
    return true;
  }
}
