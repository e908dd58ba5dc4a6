// The heights that a route is searched on.
import { measureSlopes } from './core/slopes.ts';

/** World metres: x east, z south. */
export type XZ = readonly [x: number, z: number];

/** Rows run from north to south; sample (c, r) has the index r * w + c. */
export interface RouteGrid {
  readonly w: number;
  readonly h: number;
  /** The north-west sample, and the metres between columns and between rows. */
  readonly x0: number;
  readonly z0: number;
  readonly dx: number;
  readonly dz: number;
  /** Metres; NaN where there is no data, which no route crosses. */
  readonly H: Float32Array;
  /** Degrees, and 1 on a crest: both only where `slopeMask` allows. */
  slope?: Float32Array;
  crest?: Uint8Array;
  slopeMask?: Uint8Array | null;
  /** Metres of new snow. */
  powder?: ArrayLike<number>;
  /** A factor on the cost of each sample; below 1 it counts as 1. */
  risk?: ArrayLike<number>;
  /** Only samples that hold 1 may be entered. */
  allow?: Uint8Array;
}

const CREST_REACH_M = 20;

/** Columns, rows and diagonal steps to either side of a crest. */
export function crestReach({ dx, dz }: RouteGrid): [kx: number, kz: number, kd: number] {
  const steps = (metres: number) => Math.max(1, Math.round(CREST_REACH_M / metres));
  return [steps(dx), steps(dz), steps(Math.sqrt(dx * dx + dz * dz))];
}

/** Whoever changes the grid's `allow` afterwards measures again. */
export function addSlope(g: RouteGrid, mask?: Uint8Array | null): RouteGrid {
  const { w, h, dx, dz, H } = g;
  const slope = new Float32Array(w * h);
  const crest = new Uint8Array(w * h);
  const [kx, kz, kd] = crestReach(g);
  measureSlopes(H, w, h, dx, dz, kx, kz, kd, mask ?? new Uint8Array(0), slope, crest);
  return Object.assign(g, { slope, crest, slopeMask: mask ?? null });
}

/** The nearest sample; -1 outside the grid and where there is no data. */
export function nearestIndex({ w, h, x0, z0, dx, dz, H }: RouteGrid, x: number, z: number): number {
  const c = Math.round((x - x0) / dx);
  const r = Math.round((z - z0) / dz);
  if (!(c >= 0 && c < w && r >= 0 && r < h)) return -1;
  const i = r * w + c;
  return Number.isNaN(H[i]) ? -1 : i;
}

export function xzOf({ w, x0, z0, dx, dz }: RouteGrid, i: number): XZ {
  return [x0 + (i % w) * dx, z0 + Math.floor(i / w) * dz];
}
