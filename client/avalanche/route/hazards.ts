// What endangers each sample of a route: its own slope, a fall over cliffs below, and slopes above that
// may release on it.
import { createRests } from '../../core/yield-tick.ts';
import { AVY_CLASSES, CLASS_LIMITS, riskClass } from '../../shading/avy-classes.ts';
import { fallLine } from './fall-line.ts';
import type { RouteFeatures, RouteGrid } from './features.ts';
import { GroundRisk, type PlacedRegions } from './ground-risk.ts';

/** Only steeper ground has its fall line followed. */
const MIN_START_DEG = 30;
/** Slopes above are looked for between these distances, in metres. */
const ABOVE_MIN_M = 50;
export const ABOVE_M = 500;
/** A slide reaches no farther than under this angle, and climbs no higher than this on its way. */
const AVY_ALPHA_DEG = 27;
const RISE_M = 15;

const TAN_ALPHA = Math.tan((AVY_ALPHA_DEG * Math.PI) / 180);
const RELEASES_FROM = Math.log(CLASS_LIMITS[1]);
const HIGHEST = AVY_CLASSES.length - 1;
const SLICE_MS = 8;
const SAMPLES_A_LOOK = 8;

export interface HazardJob {
  /** World metres of the samples. */
  readonly xs: Float64Array;
  readonly zs: Float64Array;
  readonly regions: PlacedRegions;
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
  /** Some of this goes by our own estimate. */
  isEstimated: boolean;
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

/** A cell beside another one: columns east and rows south of it. */
interface CellAround {
  readonly east: number;
  readonly south: number;
  readonly distance: number;
}

interface Release extends CellAround {
  readonly k: number;
  readonly risk: number;
}

class RouteScan {
  readonly result: RouteHazards;
  readonly #grid: RouteGrid;
  readonly #features: RouteFeatures;
  readonly #job: HazardJob;
  readonly #ground: GroundRisk;
  readonly #around: readonly CellAround[];

  constructor(grid: RouteGrid, features: RouteFeatures, job: HazardJob) {
    this.#grid = grid;
    this.#features = features;
    this.#job = job;
    this.#ground = new GroundRisk(grid, features, job.regions);
    this.#around = cellsAround(grid);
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
      isEstimated: false,
    };
  }

  stepSample(i: number): void {
    const { w, h, dx, dz, x0, z0, H } = this.#grid;
    const { xs, zs } = this.#job;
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
    const region = this.#ground.regionAt(k);
    const risks = this.#ground.seenFrom(region);
    if (this.#ground.isRated(region)) {
      this.result.ln[i] = risks[k];
      this.result.on[i] = Math.max(0, riskClass(risks[k])) / 3;
      this.result.isEstimated ||= this.#ground.isEstimated(region);
    }
    const above = this.#releaseAbove(k, risks);
    if (!above) return;
    this.result.under[i] = above.risk / 3;
    this.result.underDist[i] = above.distance;
    this.result.underMsa[i] = this.#features.msa[above.k];
    this.result.isEstimated ||= this.#ground.isEstimated(this.#ground.regionAt(above.k));
  }

  /** The worst slope above that a slide could come from, the nearest of its class. */
  #releaseAbove(k: number, risks: Float32Array): Release | null {
    const { w, h, H } = this.#grid;
    const [column, row] = [k % w, Math.floor(k / w)];
    let worst: Release | null = null;
    for (const cell of this.#around) {
      const [x, y] = [column + cell.east, row + cell.south];
      if (x < 0 || x >= w || y < 0 || y >= h) continue;
      const from = y * w + x;
      // Rock too steep for a slab releases none, whatever the model makes of its lack of steepness.
      if (!(risks[from] >= RELEASES_FROM) || this.#features.msa[from] < 0) continue;
      if (!(H[from] - H[k] >= TAN_ALPHA * cell.distance)) continue;
      const risk = riskClass(risks[from]);
      if (risk <= (worst?.risk ?? 0) || !this.#isClear(from, k)) continue;
      worst = { ...cell, k: from, risk };
      if (risk === HIGHEST) break;
    }
    return worst;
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

/** As far as slopes above are looked for, the nearest first. */
function cellsAround({ dx, dz }: RouteGrid): readonly CellAround[] {
  const [rx, ry] = [Math.ceil(ABOVE_M / dx), Math.ceil(ABOVE_M / dz)];
  const cells: CellAround[] = [];
  for (let south = -ry; south <= ry; south++) {
    for (let east = -rx; east <= rx; east++) {
      const distance = Math.hypot(east * dx, south * dz);
      if (distance >= ABOVE_MIN_M && distance <= ABOVE_M) cells.push({ east, south, distance });
    }
  }
  return cells.sort((a, b) => a.distance - b.distance);
}
