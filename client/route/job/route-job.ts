// One stretch of a tour: from the terrain's tiles to a line that can be drawn.
import type { PathResult, RouteFinder, SearchStats, SlicedOptions } from '../search/finder.ts';
import type { RouteGrid, XZ } from '../search/route-grid.ts';
import { LATTICE, type SearchBox } from '../terrain/lattice.ts';
import { type GetTile, sampleGrid10, sampleGrid30 } from '../terrain/sample-grid.ts';
import { type AvoidedRoute, avoidLayer } from './avoid-layer.ts';
import { shunLakes } from './lakes.ts';

/** Where the ground of a search lies, and which tiles know it. Metres. */
export interface TerrainPlan {
  readonly box: SearchBox;
  /** World metres of the north-west point. */
  readonly x0: number;
  readonly z0: number;
  readonly dx: number;
  readonly dz: number;
  readonly qkeys: readonly string[];
  readonly cells: readonly string[];
  /** Spacing of the terrain that answered for each tile. */
  readonly qres?: ReadonlyMap<string, number>;
  readonly cres?: ReadonlyMap<string, number>;
}

/** Plain data, which crosses to a worker. */
export interface RouteSearchJob extends TerrainPlan {
  readonly a: XZ;
  readonly b: XZ;
  /** The paint that the route follows; null for a free search. */
  readonly line: readonly XZ[] | null;
  readonly radii: readonly number[] | null;
  readonly avoid?: AvoidedRoute;
  /** "skin", "boot" or "ski", and how much it shuns steep ground. */
  readonly prof: string;
  readonly risk: number;
  readonly maxExpand: number;
}

/** Milliseconds, summed over all attempts. */
export interface RouteTimings {
  grid: number;
  slope: number;
  corridor: number;
  search: number;
  tidy: number;
  avoid?: number;
  expanded: number;
  /** The paint was left in the end. */
  retry: boolean;
  /** A search grew too large. */
  cut: boolean;
  /** Samples of the last attempt. */
  n: number;
}

/** The lattice limits what a route can resolve, `src` what its heights could. */
export type RouteSearchAnswer =
  | { pts: Float64Array | null; res: string; src: string | null; t: RouteTimings; engine?: string }
  /** Nothing so fine here, or too much to search: to be planned again on the coarse lattice. */
  | { nofine: true; res: string; t: RouteTimings }
  | { error: string; res: string; t: RouteTimings }
  | { cancelled: true; t: RouteTimings };

/** With its lattice, and the spacing of the terrain that answered. */
export type TerrainGrid = RouteGrid & { readonly res: string; readonly src: string | null };

export type GridAnswer =
  { g: TerrainGrid } | { nofine: true; res: string } | { error: string; res: string };

/** A crop that saves less than this is not worth a second attempt. */
const WORTH_CROPPING = 0.85;

export function buildGrid(job: TerrainPlan, qget: GetTile, cget: GetTile): GridAnswer {
  const { box, x0, z0, dx, dz, qres, cres } = job;
  const res = LATTICE[box.kind];
  const spacings =
    qres && cres ? ([(k: string) => qres.get(k), (k: string) => cres.get(k)] as const) : [];
  const grid = { w: box.w, h: box.h, x0, z0, dx, dz, res };
  if (box.kind === 10) {
    const { H, fine, src } = sampleGrid10(box, qget, cget, ...spacings);
    return fine ? { g: { ...grid, H, src } } : { nofine: true, res };
  }
  const { H, any, src } = sampleGrid30(box, cget, spacings[1]);
  return any ? { g: { ...grid, H, src } } : { error: 'there is no terrain model here', res };
}

/** The job on the ground around its paint alone; null where that saves little. */
export function cropCorridorJob(job: RouteSearchJob): RouteSearchJob | null {
  const { box, x0, z0, dx, dz, a, b, line, radii } = job;
  if (!line?.length) return null;
  const points = [a, b, ...line];
  const widest = (radii ?? []).reduce((most, radius) => Math.max(most, radius), 0);
  const border = widest + 4 * Math.max(dx, dz);
  const span = (axis: 0 | 1, origin: number, step: number, count: number) => {
    const values = points.map((point) => point[axis]);
    const first = Math.floor((Math.min(...values) - border - origin) / step);
    const last = Math.ceil((Math.max(...values) + border - origin) / step);
    return [Math.max(0, first), Math.min(count - 1, last)] as const;
  };
  const [c0, c1] = span(0, x0, dx, box.w);
  const [r0, r1] = span(1, z0, dz, box.h);
  const w = c1 - c0 + 1;
  const h = r1 - r0 + 1;
  if (w <= 0 || h <= 0 || w * h >= WORTH_CROPPING * box.w * box.h) return null;
  const cropped = { gx0: box.gx0 + c0, gx1: box.gx0 + c1, gn0: box.gn1 - r1, gn1: box.gn1 - r0 };
  return {
    ...job,
    x0: x0 + c0 * dx,
    z0: z0 + r0 * dz,
    box: { kind: box.kind, ...cropped, w, h },
  };
}

/** 1 where the paint lets the route go; both ends lie within. */
function corridorMask(
  F: Pick<RouteFinder, 'corridor'>,
  g: RouteGrid,
  { a, b, line, radii }: RouteSearchJob,
): Uint8Array {
  const widths = radii ?? [];
  return F.corridor(g, [a, ...(line ?? []), b], [widths[0]!, ...widths, widths.at(-1)!]);
}

const CANCELLED = Symbol('cancelled');

/** A cancel is heard between the steps, and between the slices of each search. */
export async function routeJob(
  F: RouteFinder,
  job: RouteSearchJob,
  qget: GetTile,
  cget: GetTile,
  opts: Pick<SlicedOptions, 'shouldCancel' | 'yieldTick' | 'slicePops'> = {},
): Promise<RouteSearchAnswer> {
  const t: RouteTimings = {
    grid: 0,
    slope: 0,
    corridor: 0,
    search: 0,
    tidy: 0,
    expanded: 0,
    retry: false,
    cut: false,
    n: 0,
  };
  const profile = F.profile(job.prof, { risk: job.risk });

  function timed<T>(part: 'grid' | 'slope' | 'corridor' | 'tidy' | 'avoid', work: () => T): T {
    const start = performance.now();
    const result = work();
    t[part] = (t[part] ?? 0) + performance.now() - start;
    return result;
  }

  async function listen(): Promise<void> {
    await opts.yieldTick?.();
    if (opts.shouldCancel?.()) throw CANCELLED;
  }

  async function search(g: RouteGrid): Promise<PathResult | null> {
    const stats: SearchStats = {};
    const limits = { ...opts, maxExpand: job.maxExpand, stats };
    const start = performance.now();
    const path = await F.findPathAsync(g, job.a, job.b, profile, limits);
    t.search += performance.now() - start;
    t.expanded += stats.expanded ?? 0;
    t.cut ||= stats.cut ?? false;
    if (path && 'cancelled' in path) throw CANCELLED;
    return path;
  }

  async function attempt(on: RouteSearchJob): Promise<[GridAnswer, PathResult | null]> {
    t.n = on.box.w * on.box.h;
    const built = timed('grid', () => buildGrid(on, qget, cget));
    if (!('g' in built)) return [built, null];
    const { g } = built;
    const { line, avoid } = on;
    await listen();
    if (line?.length) g.allow = timed('corridor', () => corridorMask(F, g, on));
    timed('slope', () => F.addSlope(g, g.allow));
    await listen();
    const costs = avoid && timed('avoid', () => avoidLayer(g, avoid));
    g.risk = timed('grid', () => shunLakes(g, costs));
    return [built, await search(g)];
  }

  try {
    await listen();
    const cropped = cropCorridorJob(job);
    let [built, path] = await attempt(cropped ?? job);
    // Fine terrain beyond the crop may hold a way that the crop missed.
    if (!path && cropped) [built, path] = await attempt(job);
    if (!('g' in built)) return { ...built, t };
    const { g } = built;
    if (!path && job.line?.length) {
      t.retry = true;
      g.allow = undefined;
      timed('slope', () => F.addSlope(g));
      path = await search(g);
    }
    const { res, src } = g;
    if (!path)
      return t.cut && job.box.kind === 10 ? { nofine: true, res, t } : { pts: null, res, src, t };
    const { pts } = path;
    return { pts: timed('tidy', () => Float64Array.from(F.tidy(g, pts).flat())), res, src, t };
  } catch (error) {
    if (error !== CANCELLED) throw error;
    return { cancelled: true, t };
  }
}
