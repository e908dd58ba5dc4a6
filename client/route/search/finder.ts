// Finds the best way between two points of a grid, and all that lies within reach of one.
import { corridor } from './corridor.ts';
import {
  SCRIPT_ENGINE,
  type SearchEngine,
  type SearchLimits,
  type SearchResult,
} from './engine.ts';
import { profile, type SearchProfile } from './profiles.ts';
import { nearestIndex, type RouteGrid, type XZ, xzOf } from './route-grid.ts';
import { tidy } from './tidy.ts';

export interface PathResult {
  /** From the very start asked for to the very goal, over the samples between. */
  readonly pts: readonly XZ[];
  readonly idx: Int32Array;
  /** Seconds or weighted metres, as the profile counts. */
  readonly cost: number;
  readonly expanded: number;
}

/**
 * Written to only when a search has run to its end, so it stays as it was when the ends alone
 * settle the answer or the caller cancels.
 */
export interface SearchStats {
  expanded?: number;
  cut?: boolean;
}

export interface FindOptions extends SearchLimits {
  /** Told what the search took. */
  readonly stats?: SearchStats;
}

export interface SlicedOptions extends FindOptions {
  readonly slicePops?: number;
  shouldCancel?(): boolean;
  /** Awaited between slices. */
  yieldTick?(): Promise<unknown>;
}

export interface Cancelled {
  readonly cancelled: true;
}

type Ends = readonly [g: RouteGrid, a: XZ, b: XZ, prof: string | SearchProfile];

export interface RouteFinder extends Pick<SearchEngine, 'kind' | 'addSlope'> {
  readonly profile: typeof profile;
  readonly corridor: typeof corridor;
  readonly tidy: typeof tidy;
  readonly nearestIndex: typeof nearestIndex;
  readonly xzOf: typeof xzOf;
  /**
   * Null where an end has no open ground, where no way joins the two, and where a limit stopped
   * the search before the goal was final.
   */
  findPath(...args: [...Ends, FindOptions?]): PathResult | null;
  findPathAsync(...args: [...Ends, SlicedOptions?]): Promise<PathResult | Cancelled | null>;
  /** Costs up to `budget`, infinite elsewhere; null when `a` has no ground. */
  flood(
    g: RouteGrid,
    a: XZ,
    prof: string | SearchProfile,
    budget: number,
    opts?: SearchLimits,
  ): { cost: Float32Array; expanded: number } | null;
}

/**
 * Counts samples taken from the heap, also those skipped because their cost was final already.
 */
const SLICE_POPS = 4096;
const CANCELLED: Cancelled = { cancelled: true };

function pathOf(
  g: RouteGrid,
  [a, b]: readonly [XZ, XZ],
  goal: number,
  { G, from, done, expanded, cut }: SearchResult,
  stats: SearchStats | undefined,
): PathResult | null {
  // Filled in before the null below, so that a caller can tell a search that was cut from a goal
  // out of reach.
  if (stats) Object.assign(stats, { expanded, cut });
  if (!done[goal] || !Number.isFinite(G[goal])) return null;
  const back: number[] = [];
  // Follows the links from the goal back to the start, whose own link is -1. Index 0 is a real
  // sample and has to pass the test.
  for (let i = goal; i >= 0; i = from[i]!) back.push(i);
  const idx = Int32Array.from(back.reverse());
  const pts = Array.from(idx, (i) => xzOf(g, i));
  // The points asked for replace the centres of their samples. Start and goal differ here, so
  // there are at least two points and neither overwrites the other.
  pts[0] = a;
  pts[pts.length - 1] = b;
  return { pts, idx, cost: G[goal]!, expanded };
}

export function createFinder(engine: SearchEngine): RouteFinder {
  // Taken off the engine and called bare: an engine's functions can't rely on `this`.
  const { kind, addSlope, createSearch } = engine;
  const resolved = (prof: string | SearchProfile) =>
    typeof prof === 'string' ? profile(prof) : prof;

  /** The samples at both ends, or the answer where there is nothing to search. */
  function ends(g: RouteGrid, a: XZ, b: XZ): readonly [number, number] | PathResult | null {
    const start = nearestIndex(g, ...a);
    const goal = nearestIndex(g, ...b);
    if (start < 0 || goal < 0) return null;
    if (g.allow && !(g.allow[start] && g.allow[goal])) return null;
    // Both points round to one sample: the way is the straight line between them, at no cost and
    // without a search.
    if (start !== goal) return [start, goal];
    return { pts: [a, b], idx: Int32Array.of(start), cost: 0, expanded: 1 };
  }

  return {
    kind,
    addSlope,
    profile,
    corridor,
    tidy,
    nearestIndex,
    xzOf,

    findPath(g, a, b, prof, opts = {}) {
      const found = ends(g, a, b);
      if (!found || 'pts' in found) return found;
      // Slopes are measured once and stay on the grid for later searches. This changes the
      // caller's grid.
      if (!g.slope) addSlope(g);
      const run = createSearch(g, ...found, resolved(prof), opts);
      try {
        run.step();
        return pathOf(g, [a, b], found[1], run.result(), opts.stats);
      } finally {
        run.end?.();
      }
    },

    async findPathAsync(g, a, b, prof, opts = {}) {
      const found = ends(g, a, b);
      if (!found || 'pts' in found) return found;
      const isCancelled = () => opts.shouldCancel?.() === true;
      if (isCancelled()) return CANCELLED;
      if (!g.slope) addSlope(g);
      const run = createSearch(g, ...found, resolved(prof), opts);
      try {
        while (!isCancelled()) {
          // A missing size or 0 means the default, and a negative one becomes 1: a slice that
          // takes nothing would never get the search to its end.
          if (run.step(Math.max(1, opts.slicePops || SLICE_POPS))) {
            // A cancellation during the last slice wins over the route that it found.
            if (isCancelled()) break;
            return pathOf(g, [a, b], found[1], run.result(), opts.stats);
          }
          if (!isCancelled()) await opts.yieldTick?.();
        }
        return CANCELLED;
      } finally {
        run.end?.();
      }
    },

    flood(g, a, prof, budget, opts = {}) {
      const start = nearestIndex(g, ...a);
      if (start < 0) return null;
      if (!g.slope) addSlope(g);
      // The `budget` argument comes last and so overrides one in `opts`. With -1 for a goal the
      // search spreads in every direction.
      const run = createSearch(g, start, -1, resolved(prof), { ...opts, budget });
      try {
        run.step();
        const { G, done, expanded } = run.result();
        // Samples that were reached but not taken from the heap hold costs that may still fall,
        // and the search also finishes some beyond the budget. Both become infinite.
        const cost = Float32Array.from(G, (c, i) => (done[i] && c <= budget ? c : Infinity));
        return { cost, expanded };
      } finally {
        run.end?.();
      }
    },
  };
}

export const ROUTE_FINDER = createFinder(SCRIPT_ENGINE);
