// Runs the search on a grid's own arrays.
import { Search } from './core/search.ts';
import { encodeProfile, type SearchProfile } from './profiles.ts';
import { addSlope, type RouteGrid } from './route-grid.ts';

export interface SearchLimits {
  /** Samples that a search may expand. */
  readonly maxExpand?: number;
  /** Cost above which a sample is not expanded. */
  readonly budget?: number;
}

export interface SearchResult {
  /** Cost of each sample, the one before it (-1: none), and 1 where the cost is final. */
  readonly G: Float64Array;
  readonly from: Int32Array;
  readonly done: Uint8Array;
  readonly expanded: number;
  /** `maxExpand` ended the search. */
  readonly cut: boolean;
}

export interface SearchRun {
  /** True once the search is over. */
  step(slicePops?: number): boolean;
  /** Valid until the engine's next search. */
  result(): SearchResult;
  /** To be called in the end, whatever came out. */
  end?(): void;
}

/** Where the heavy steps run; all engines give the same answers. */
export interface SearchEngine {
  readonly kind: string;
  addSlope(g: RouteGrid, mask?: Uint8Array | null): RouteGrid;
  /** The grid has its slopes. Goal -1 searches everything within the budget. */
  createSearch(
    g: RouteGrid,
    start: number,
    goal: number,
    p: SearchProfile,
    limits?: SearchLimits,
  ): SearchRun;
}

const numbers = (layer: ArrayLike<number> | undefined) => Float64Array.from(layer ?? []);

export const SCRIPT_ENGINE: SearchEngine = {
  kind: 'script',
  addSlope,
  createSearch(g, start, goal, p, { maxExpand = Infinity, budget = Infinity } = {}) {
    const { w, h, dx, dz, H } = g;
    const search = new Search();
    Object.assign(search, { w, h, dx, dz, H });
    search.slope = g.slope!;
    search.crest = g.crest ?? new Uint8Array(0);
    search.allow = g.allow ?? new Uint8Array(0);
    search.powder = numbers(g.powder);
    search.risk = numbers(g.risk);
    search.profile = encodeProfile(p);
    search.G = new Float64Array(w * h);
    search.from = new Int32Array(w * h);
    search.done = new Uint8Array(w * h);
    search.begin(start, goal, maxExpand, budget);
    return { step: (slicePops = Infinity) => search.step(slicePops), result: () => search };
  },
};
