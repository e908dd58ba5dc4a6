// Ground for the tests of the route search: the same from the same seed.
import type { RouteGrid } from './route-grid.ts';

/** Numbers from 0 to 1. */
export function seeded(seed: number): () => number {
  let state = seed * 2_654_435_761;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let t = Math.imul(state ^ (state >>> 15), state | 1);
    t ^= t + Math.imul(t ^ (t >>> 7), t | 61);
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32;
  };
}

export function grid(w: number, h: number, height: (c: number, r: number) => number): RouteGrid {
  const H = Float32Array.from({ length: w * h }, (_, i) => height(i % w, Math.floor(i / w)));
  return { w, h, x0: 100, z0: -200, dx: 7, dz: 10.3, H };
}

/** Rough ground with holes, and as the flags say with new snow, costly places and a mask. */
export function randomGrid(seed: number, w = 24, h = 20, flags = seed): RouteGrid {
  const random = seeded(seed);
  const steepness = 4 + 20 * random();
  const [a, b] = [1 + 4 * random(), 1 + 4 * random()];
  const g = grid(w, h, (c, r) => {
    if (random() < 0.03) return Number.NaN;
    return 2000 + steepness * (Math.sin(c / a) + Math.cos(r / b) + c / 6) + 2 * random();
  });
  const layer = (value: () => number) => Float64Array.from(g.H, value);
  if (flags & 1) g.powder = layer(() => 0.5 * random());
  if (flags & 2) g.risk = layer(() => 3 * random());
  if (flags & 4) g.allow = Uint8Array.from(g.H, () => (random() < 0.9 ? 1 : 0));
  return g;
}
