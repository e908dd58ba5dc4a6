// The route search as WebAssembly: the same answers in about half the time. Its memory grows and never
// shrinks, so an idle engine that became large makes room, and starts small again.
import type { SearchEngine } from './engine.ts';
import { encodeProfile } from './profiles.ts';
import { crestReach, type RouteGrid } from './route-grid.ts';

/** What the compiled module offers. Places are byte offsets in its memory. */
interface SearchModule {
  readonly memory: WebAssembly.Memory;
  /**
   * Answers 1 on success, and `prepare` below takes anything else as a failure. `need` is a sum of
   * `NEED` bits. Ask the `_ptr` calls for places only after this, as the arrays are laid out here.
   */
  prepare(samples: number, need: number): number;
  h_ptr(): number;
  s_ptr(): number;
  c_ptr(): number;
  a_ptr(): number;
  pw_ptr(): number;
  rk_ptr(): number;
  prof_ptr(): number;
  g_ptr(): number;
  from_ptr(): number;
  done_ptr(): number;
  slope(...grid: [...Spacing, kx: number, kz: number, kd: number, masked: number]): number;
  search_begin(
    ...search: [
      ...Spacing,
      start: number,
      goal: number,
      flags: number,
      expand: number,
      cost: number,
    ]
  ): number;
  search_step(slicePops: number): number;
  search_expanded(): number;
  cut(): number;
}
type Spacing = [w: number, h: number, dx: number, dz: number];

export interface WasmOptions {
  /** Bytes of memory above which an engine is dropped once it rests. */
  readonly recycleAbove?: number;
  /**
   * Milliseconds from the last `settle` until an engine above that size is dropped.
   */
  readonly idleMs?: number;
}

export interface WasmEngine extends SearchEngine {
  stats(): {
    readonly engine: string;
    /** Bytes now, and at most. */
    readonly memory: number;
    /**
     * Measured only in `settle`, and kept when the memory is dropped.
     */
    readonly highWater: number;
    readonly recycles: number;
    /**
     * Grids turned away without trying; the failure that set `failedAt` is not among them.
     */
    readonly refusals: number;
    /** Samples of the smallest grid that found no room; 0: none. */
    readonly failedAt: number;
  };
  /** Drops the memory now. The next search makes a new one. */
  recycle(): void;
}

const KIND = 'wasm';
const RECYCLE_ABOVE = 24 * 1024 * 1024;
const RECYCLE_IDLE_MS = 1500;
/**
 * Two separate sets of bits: powder is 1 in `NEED` but 2 in `HAS`. A grid with a mask and risk
 * needs 2 and has the flags 1 + 4 = 5.
 */
const NEED = { powder: 1, risk: 2 };
const HAS = { allow: 1, powder: 2, risk: 4, crest: 8 };

/** Fails where the module cannot run at all. */
export function createWasmEngine(
  compiled: WebAssembly.Module,
  { recycleAbove = RECYCLE_ABOVE, idleMs = RECYCLE_IDLE_MS }: WasmOptions = {},
): WasmEngine {
  let module: SearchModule | null = null;
  let idle: ReturnType<typeof setTimeout> | undefined;
  /** The grid whose heights, slopes, crests and mask the memory holds. */
  let held: Pick<RouteGrid, 'H' | 'slope' | 'crest' | 'slopeMask'> | null = null;
  let highWater = 0;
  let recycles = 0;
  let refusals = 0;
  let failedAt = 0;

  const instance = () => {
    module ??= new WebAssembly.Instance(compiled, { env: {} }).exports as unknown as SearchModule;
    return module;
  };

  // `held` must go together with the module, or the next search would skip its copies and read a
  // new, empty memory.
  function recycle(): void {
    clearTimeout(idle);
    held = null;
    if (module) recycles++;
    module = null;
  }

  // Runs after each successful `prepare` and at the end of a search. Each call for a large memory
  // starts the wait afresh.
  function settle(): void {
    const bytes = module?.memory.buffer.byteLength ?? 0;
    highWater = Math.max(highWater, bytes);
    if (bytes <= recycleAbove) return;
    clearTimeout(idle);
    idle = setTimeout(recycle, idleMs);
  }

  function prepare(samples: number, need: number): SearchModule {
    if (failedAt && samples >= failedAt) {
      refusals++;
      const why = `${failedAt} or more already failed to allocate in this finder`;
      throw new Error(`routewasm: refused a grid of ${samples} samples: ${why}`);
    }
    // Stands outside the `try`, so a module that cannot be made is not mistaken for a grid that is
    // too large.
    const ready = instance();
    try {
      if (ready.prepare(samples, need) !== 1) throw new Error('routewasm: prepare failed');
    } catch (error) {
      // Keeps the smallest size that failed. After a failure at 400 million samples, one of 300
      // million is still tried, and if it fails too it becomes the new limit.
      failedAt = failedAt ? Math.min(failedAt, samples) : samples;
      // A trap in the middle may leave the memory half arranged.
      recycle();
      throw error;
    }
    settle();
    return ready;
  }

  // Views are made anew for each use, because memory that grows detaches its old buffer and leaves
  // earlier views empty.
  const { bytes, f32, f64 } = {
    bytes: (at: number, n: number) => new Uint8Array(module!.memory.buffer, at, n),
    f32: (at: number, n: number) => new Float32Array(module!.memory.buffer, at, n),
    f64: (at: number, n: number) => new Float64Array(module!.memory.buffer, at, n),
  };

  return {
    kind: KIND,
    recycle,
    stats: () => {
      const memory = module?.memory.buffer.byteLength ?? 0;
      return { engine: KIND, memory, highWater, recycles, refusals, failedAt };
    },

    addSlope(g, mask) {
      // Cleared before the memory is touched: if a step below throws, no search may take
      // half-written arrays for a whole grid.
      held = null;
      const { w, h, dx, dz, H } = g;
      const n = w * h;
      const ready = prepare(n, 0);
      f32(ready.h_ptr(), n).set(H);
      if (mask) bytes(ready.a_ptr(), n).set(mask);
      if (ready.slope(w, h, dx, dz, ...crestReach(g), mask ? 1 : 0) !== 1) {
        throw new Error('routewasm: slope failed');
      }
      // `slice` copies the results out, so the grid keeps them when the memory is overwritten or
      // dropped.
      const slope = f32(ready.s_ptr(), n).slice();
      const crest = bytes(ready.c_ptr(), n).slice();
      Object.assign(g, { slope, crest, slopeMask: mask ?? null });
      // Remembers the very arrays now on `g`, since `createSearch` compares by identity.
      held = { H, slope, crest, slopeMask: mask ?? null };
      return g;
    },

    createSearch(g, start, goal, p, { maxExpand = Infinity, budget = Infinity } = {}) {
      const { w, h, dx, dz, H, slope, crest, allow, powder, risk } = g;
      const n = w * h;
      // Compares the arrays themselves, not their contents, so a changed grid needs new arrays. A
      // missing mask counts as null on both sides. Slopes made without a mask do not match a
      // search that has one, and everything is copied again.
      const isHeld =
        held?.H === H &&
        held.slope === slope &&
        held.crest === crest &&
        held.slopeMask === (allow ?? null);
      // What is held serves one search: a second over the same grid copies its arrays again.
      held = null;
      const ready = prepare(n, (powder ? NEED.powder : 0) | (risk ? NEED.risk : 0));
      if (!isHeld) {
        f32(ready.h_ptr(), n).set(H);
        f32(ready.s_ptr(), n).set(slope!);
        if (crest) bytes(ready.c_ptr(), n).set(crest);
        if (allow) bytes(ready.a_ptr(), n).set(allow);
      }
      if (powder) f64(ready.pw_ptr(), n).set(powder);
      if (risk) f64(ready.rk_ptr(), n).set(risk);
      const block = encodeProfile(p);
      f64(ready.prof_ptr(), block.length).set(block);
      const flags =
        (allow ? HAS.allow : 0) |
        (powder ? HAS.powder : 0) |
        (risk ? HAS.risk : 0) |
        (crest ? HAS.crest : 0);
      // `prepare` may just have started the wait. A search taken in slices can last longer than
      // `idleMs`, so the timer stays off until `end` calls `settle`.
      clearTimeout(idle);
      if (ready.search_begin(w, h, dx, dz, start, goal, flags, maxExpand, budget) !== 1) {
        throw new Error('routewasm: search failed');
      }
      return {
        step: (slicePops = Infinity) => ready.search_step(slicePops) === 1,
        // These are views of the engine's memory, not copies: read or copy them before the next
        // `prepare` or `recycle`.
        result: () => ({
          G: f64(ready.g_ptr(), n),
          from: new Int32Array(ready.memory.buffer, ready.from_ptr(), n),
          done: bytes(ready.done_ptr(), n),
          expanded: ready.search_expanded(),
          cut: ready.cut() !== 0,
        }),
        end: settle,
      };
    },
  };
}
