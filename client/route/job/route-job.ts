// One stretch of a tour: from the terrain's tiles to a line that can be drawn.
import type { PathResult, RouteFinder, SearchStats, SlicedOptions } from '../search/finder.ts';
import type { RouteGrid, XZ } from '../search/route-grid.ts';
import { LATTICE, type SearchBox } from '../terrain/lattice.ts';
import {
  type GetCell,
  type GetQuarter,
  sampleGrid10,
  sampleGrid30,
} from '../terrain/sample-grid.ts';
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

interface Band {
  readonly line: readonly XZ[];
  /** One a point. */
  readonly radii: readonly number[];
}

/** Plain data, which crosses to a worker. */
export interface RouteSearchJob extends TerrainPlan {
  readonly a: XZ;
  readonly b: XZ;
  /** The paint that the route follows; null for a free search. */
  readonly line: readonly XZ[] | null;
  readonly radii: readonly number[] | null;
  /** Bends of waypoints, open like the paint. */
  readonly bands?: readonly Band[];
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

export function buildGrid(job: TerrainPlan, qget: GetQuarter, cget: GetCell): GridAnswer {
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
  const { box, x0, z0, dx, dz, a, b, line, radii, bands = [] } = job;
  if (!line?.length) return null;
  const points = [a, b, ...line, ...bands.flatMap((band) => band.line)];
  const widest = [...(radii ?? []), ...bands.flatMap((band) => band.radii)].reduce(
    (most, radius) => Math.max(most, radius),
    0,
  );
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

/** 1 where the paint and the bends let the route go; both ends lie within. */
export function corridorMask(
  F: Pick<RouteFinder, 'corridor'>,
  g: RouteGrid,
  { a, b, line, radii, bands = [] }: RouteSearchJob,
): Uint8Array {
  const widths = radii ?? [];
  const mask = F.corridor(g, [a, ...(line ?? []), b], [widths[0]!, ...widths, widths.at(-1)!]);
  for (const band of bands) {
    for (const [i, open] of F.corridor(g, band.line, band.radii).entries()) if (open) mask[i] = 1;
  }
  return mask;
}

type Search = (g: RouteGrid, stats: SearchStats) => PathResult | null;

/**
 * The steps of a job. `yield` hands out each search, whose path comes back, and null where a cancel can
 * be heard.
 */
function* steps(
  F: RouteFinder,
  job: RouteSearchJob,
  qget: GetQuarter,
  cget: GetCell,
  t: RouteTimings,
): Generator<RouteGrid | null, RouteSearchAnswer, PathResult | null> {
  function timed<T>(part: 'grid' | 'slope' | 'corridor' | 'tidy' | 'avoid', work: () => T): T {
    const start = performance.now();
    const result = work();
    t[part] = (t[part] ?? 0) + performance.now() - start;
    return result;
  }
  function* prepare(attempt: RouteSearchJob): Generator<null, GridAnswer> {
    t.n = attempt.box.w * attempt.box.h;
    const built = timed('grid', () => buildGrid(attempt, qget, cget));
    if (!('g' in built)) return built;
    const { g } = built;
    yield null;
    if (attempt.line?.length) g.allow = timed('corridor', () => corridorMask(F, g, attempt));
    timed('slope', () => F.addSlope(g, g.allow));
    yield null;
    const { avoid } = attempt;
    const layer = avoid && timed('avoid', () => avoidLayer(g, avoid));
    g.risk = timed('grid', () => shunLakes(g, layer));
    return built;
  }

  const cropped = cropCorridorJob(job);
  let built = yield* prepare(cropped ?? job);
  let path = 'g' in built ? yield built.g : null;
  if (!path && cropped) {
    // Fine terrain beyond the crop may hold a way that the crop missed.
    built = yield* prepare(job);
    path = 'g' in built ? yield built.g : null;
  }
  if (!('g' in built)) return { ...built, t };
  const { g } = built;
  if (!path && job.line?.length) {
    t.retry = true;
    g.allow = undefined;
    timed('slope', () => F.addSlope(g));
    path = yield g;
  }
  if (!path && t.cut && job.box.kind === 10) return { nofine: true, res: g.res, t };
  const found = path;
  const pts = found && timed('tidy', () => Float64Array.from(F.tidy(g, found.pts).flat()));
  return { pts, res: g.res, src: g.src, t };
}

const noTimings = (): RouteTimings => {
  return {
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
};

function count(t: RouteTimings, startMs: number, { expanded = 0, cut = false }: SearchStats): void {
  t.search += performance.now() - startMs;
  t.expanded += expanded;
  t.cut ||= cut;
}

export function routeJob(
  F: RouteFinder,
  job: RouteSearchJob,
  qget: GetQuarter,
  cget: GetCell,
): RouteSearchAnswer {
  const t = noTimings();
  const profile = F.profile(job.prof, { risk: job.risk });
  const search: Search = (g, stats) =>
    F.findPath(g, job.a, job.b, profile, { maxExpand: job.maxExpand, stats });
  const run = steps(F, job, qget, cget, t);
  for (let step = run.next(); ; ) {
    if (step.done) return step.value;
    if (!step.value) {
      step = run.next(null);
      continue;
    }
    const stats: SearchStats = {};
    const start = performance.now();
    const path = search(step.value, stats);
    count(t, start, stats);
    step = run.next(path);
  }
}

/** The same, searched in slices between which a cancel can arrive. */
export async function routeJobAsync(
  F: RouteFinder,
  job: RouteSearchJob,
  qget: GetQuarter,
  cget: GetCell,
  opts: Pick<SlicedOptions, 'shouldCancel' | 'yieldTick' | 'slicePops'> = {},
): Promise<RouteSearchAnswer> {
  const t = noTimings();
  const profile = F.profile(job.prof, { risk: job.risk });
  const run = steps(F, job, qget, cget, t);
  const isCancelled = () => opts.shouldCancel?.() === true;
  if (isCancelled()) return { cancelled: true, t };
  for (let step = run.next(); ; ) {
    if (step.done) return step.value;
    if (!step.value) {
      await opts.yieldTick?.();
      if (isCancelled()) return { cancelled: true, t };
      step = run.next(null);
      continue;
    }
    const stats: SearchStats = {};
    const start = performance.now();
    const limits = { ...opts, maxExpand: job.maxExpand, stats };
    const path = await F.findPathAsync(step.value, job.a, job.b, profile, limits);
    count(t, start, stats);
    if ((path && 'cancelled' in path) || isCancelled()) return { cancelled: true, t };
    step = run.next(path);
  }
}
