// The route search, compiled to WebAssembly. Every layer has its place in the memory; the page writes
// what goes in and reads what comes out.
import { PROFILE_SIZE } from '../search/core/costs.ts';
import { Search } from '../search/core/search.ts';
import { measureSlopes } from '../search/core/slopes.ts';

const NEED_POWDER: i32 = 1;
const NEED_RISK: i32 = 2;
const HAS_ALLOW: i32 = 1;
const HAS_POWDER: i32 = 2;
const HAS_RISK: i32 = 4;
const HAS_CREST: i32 = 8;

const search = new Search();
const noBytes = new Uint8Array(0);
const noNumbers = new Float64Array(0);
search.profile = new Float64Array(PROFILE_SIZE);

/** Larger than some grids: a search reads only what belongs to its own. */
let crest = noBytes;
let allow = noBytes;
let powder = noNumbers;
let risk = noNumbers;

/** Makes room for `k` samples, and for the layers that `need` names. */
export function prepare(k: i32, need: i32): i32 {
  if (search.H.length < k) {
    // What is too small goes first, so that both never stand side by side.
    search.H = new Float32Array(0);
    search.slope = new Float32Array(0);
    search.G = noNumbers;
    search.from = new Int32Array(0);
    search.done = noBytes;
    crest = noBytes;
    allow = noBytes;
    search.crest = noBytes;
    search.allow = noBytes;
    // @ts-expect-error: the types leave out the runtime's own functions
    __collect();
    search.H = new Float32Array(k);
    search.slope = new Float32Array(k);
    search.G = new Float64Array(k);
    search.from = new Int32Array(k);
    search.done = new Uint8Array(k);
    crest = new Uint8Array(k);
    allow = new Uint8Array(k);
  }
  if ((need & NEED_POWDER) !== 0 && powder.length < k) powder = new Float64Array(k);
  if ((need & NEED_RISK) !== 0 && risk.length < k) risk = new Float64Array(k);
  return 1;
}

export function h_ptr(): usize {
  return search.H.dataStart;
}
export function s_ptr(): usize {
  return search.slope.dataStart;
}
export function c_ptr(): usize {
  return crest.dataStart;
}
export function a_ptr(): usize {
  return allow.dataStart;
}
export function pw_ptr(): usize {
  return powder.dataStart;
}
export function rk_ptr(): usize {
  return risk.dataStart;
}
export function prof_ptr(): usize {
  return search.profile.dataStart;
}
export function g_ptr(): usize {
  return search.G.dataStart;
}
export function from_ptr(): usize {
  return search.from.dataStart;
}
export function done_ptr(): usize {
  return search.done.dataStart;
}

export function slope(
  w: i32,
  h: i32,
  dx: f64,
  dz: f64,
  kx: i32,
  kz: i32,
  kd: i32,
  masked: i32,
): i32 {
  const mask = masked !== 0 ? allow : noBytes;
  measureSlopes(search.H, w, h, dx, dz, kx, kz, kd, mask, search.slope, crest);
  return 1;
}

/** `flags` names the layers that the grid has. */
export function search_begin(
  w: i32,
  h: i32,
  dx: f64,
  dz: f64,
  start: i32,
  goal: i32,
  flags: i32,
  maxExpand: f64,
  budget: f64,
): i32 {
  search.w = w;
  search.h = h;
  search.dx = dx;
  search.dz = dz;
  search.allow = (flags & HAS_ALLOW) !== 0 ? allow : noBytes;
  search.powder = (flags & HAS_POWDER) !== 0 ? powder : noNumbers;
  search.risk = (flags & HAS_RISK) !== 0 ? risk : noNumbers;
  search.crest = (flags & HAS_CREST) !== 0 ? crest : noBytes;
  search.begin(start, goal, maxExpand, budget);
  return 1;
}

/** 1 once the search is over. */
export function search_step(slicePops: f64): i32 {
  return search.step(slicePops) ? 1 : 0;
}

export function search_expanded(): i32 {
  return search.expanded;
}

export function cut(): i32 {
  return search.cut ? 1 : 0;
}
