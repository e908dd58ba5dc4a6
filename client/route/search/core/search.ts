// The cheapest way over a grid, from sample to sample. Each has 16 ways on: to the 8 around it, and
// the 8 moves of a knight, between two samples that must be open too.
import { degrees } from './angles.ts';
import { leastCost, stepCost } from './costs.ts';
import { Heap } from './heap.ts';

/** Columns and rows of the ways on; their order decides between equal routes. */
const COLUMNS: i32[] = [1, 0, -1, 0, 1, 1, -1, -1, 2, 1, -1, -2, -2, -1, 1, 2];
const ROWS: i32[] = [0, 1, 0, -1, 1, -1, 1, -1, 1, 2, 2, 1, -1, -2, -2, -1];
const WAYS: i32 = 16;
const FIRST_KNIGHT: i32 = 8;
/** Keeps a lower bound below a cost that it equals, whatever the rounding. */
const NEARLY: f64 = 0.999999;

/** Metres of each way on. */
function wayLengths(dx: f64, dz: f64, into: Float64Array): void {
  for (let n: i32 = 0; n < WAYS; n++) {
    const x: f64 = COLUMNS[n] * dx;
    const z: f64 = ROWS[n] * dz;
    into[n] = Math.sqrt(x * x + z * z);
  }
}

/**
 * One search over layers of at least `w` x `h` samples. An empty layer is one that the grid doesn't
 * have.
 */
export class Search {
  expanded: i32 = 0;
  /** The search ended because it grew too large. */
  cut: boolean = false;

  w: i32 = 0;
  h: i32 = 0;
  dx: f64 = 0;
  dz: f64 = 0;
  H: Float32Array = new Float32Array(0);
  slope: Float32Array = new Float32Array(0);
  crest: Uint8Array = new Uint8Array(0);
  /** Only samples that hold 1 may be entered. */
  allow: Uint8Array = new Uint8Array(0);
  /** Metres of new snow, and a factor on each sample's cost. */
  powder: Float64Array = new Float64Array(0);
  risk: Float64Array = new Float64Array(0);
  profile: Float64Array = new Float64Array(0);

  /** Cost so far, the sample before (-1: none), and whether the cost is final. */
  G: Float64Array = new Float64Array(0);
  from: Int32Array = new Int32Array(0);
  done: Uint8Array = new Uint8Array(0);

  private heap: Heap = new Heap();
  private lengths: Float64Array = new Float64Array(WAYS);
  private goal: i32 = -1;
  private maxExpand: f64 = 0;
  private budget: f64 = 0;

  /** Goal -1 searches everything within `budget`. All layers are set before. */
  begin(start: i32, goal: i32, maxExpand: f64, budget: f64): void {
    this.expanded = 0;
    this.cut = false;
    this.goal = goal;
    this.maxExpand = maxExpand;
    this.budget = budget;
    wayLengths(this.dx, this.dz, this.lengths);
    const samples = this.w * this.h;
    this.G.fill(Infinity, 0, samples);
    this.from.fill(-1, 0, samples);
    this.done.fill(0, 0, samples);
    this.heap.clear();
    this.G[start] = 0;
    this.heap.push(this.left(start), start);
  }

  /** A lower bound of what is left to the goal. */
  private left(i: i32): f64 {
    const goal = this.goal;
    if (goal < 0) return 0;
    const w = this.w;
    const x: f64 = ((i % w) - (goal % w)) * this.dx;
    const z: f64 = (((i / w) | 0) - ((goal / w) | 0)) * this.dz;
    const up: f64 = this.H[goal] - this.H[i];
    return leastCost(this.profile, Math.sqrt(x * x + z * z), up, this.powder.length > 0);
  }

  /** Takes at most `slicePops` samples from the heap; true once the search is over. */
  step(slicePops: f64): boolean {
    const w = this.w;
    const H = this.H;
    const slope = this.slope;
    const crest = this.crest;
    const allow = this.allow;
    const powder = this.powder;
    const risk = this.risk;
    const profile = this.profile;
    const lengths = this.lengths;
    const G = this.G;
    const done = this.done;
    const heap = this.heap;
    const hasCrest = crest.length > 0;
    const hasMask = allow.length > 0;
    const hasPowder = powder.length > 0;
    const hasRisk = risk.length > 0;

    for (let pops: f64 = 0; heap.size > 0; pops++) {
      if (pops >= slicePops) return false;
      const i = heap.pop();
      if (done[i] !== 0) continue;
      done[i] = 1;
      this.expanded++;
      if (i === this.goal) {
        heap.clear();
        return true;
      }
      if (this.expanded > this.maxExpand) {
        this.cut = true;
        heap.clear();
        return true;
      }
      if (G[i] > this.budget) continue;

      const c = i % w;
      const r: i32 = (i / w) | 0;
      const height: f64 = H[i];
      for (let n: i32 = 0; n < WAYS; n++) {
        const dc = COLUMNS[n];
        const dr = ROWS[n];
        if (c + dc < 0 || c + dc >= w || r + dr < 0 || r + dr >= this.h) continue;
        const j = i + dr * w + dc;
        if (done[j] !== 0 || (hasMask && allow[j] === 0) || Number.isNaN(H[j])) continue;
        const L = lengths[n];
        const dh: f64 = H[j] - height;
        // Most ways on lead to samples that were reached more cheaply: that needs no exact cost.
        const least = leastCost(profile, L, dh, hasPowder) * NEARLY;
        if (!(G[i] + least < G[j])) continue;
        let steep: f64 = Math.max(slope[j], slope[i]);
        let isCrest = hasCrest && crest[i] !== 0 && crest[j] !== 0;
        if (n >= FIRST_KNIGHT) {
          const isWide = dc === 2 || dc === -2;
          const a = isWide ? i + dc / 2 : i + (dr / 2) * w;
          const b = isWide ? a + dr * w : a + dc;
          if (hasMask && (allow[a] === 0 || allow[b] === 0)) continue;
          if (Number.isNaN(H[a]) || Number.isNaN(H[b])) continue;
          if (slope[a] > steep) steep = slope[a];
          if (slope[b] > steep) steep = slope[b];
          isCrest = isCrest && crest[a] !== 0 && crest[b] !== 0;
        }
        if (isCrest) steep = Math.min(steep, degrees(Math.abs(dh) / L));
        let cost = stepCost(profile, L, dh, steep, hasPowder ? powder[j] : 0);
        if (hasRisk && risk[j] >= 1) cost *= risk[j];
        const total = G[i] + cost;
        if (!(total < G[j])) continue;
        G[j] = total;
        this.from[j] = i;
        heap.push(total + this.left(j), j);
      }
    }
    return true;
  }
}
