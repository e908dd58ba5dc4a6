// Steepness of the ground at each sample of a grid, and the crests, whose ground is less steep than
// their flanks say.
import { degrees } from './angles.ts';

/** Metres by which both sides of a crest lie lower, some 20 m away. */
const CREST_DROP: f64 = 2.5;

/** Metres of height a metre between two neighbours; the sample stands in for a missing one. */
function rise(H: Float32Array, i: i32, a: i32, b: i32, distance: f64): f64 {
  const before: f64 = H[a];
  const after: f64 = H[b];
  const here: f64 = H[i];
  if (Number.isNaN(before)) return Number.isNaN(after) ? 0 : (after - here) / (distance / 2);
  return Number.isNaN(after) ? (here - before) / (distance / 2) : (after - before) / distance;
}

/**
 * Degrees into `slope` and 1 for each crest into `crest`; NaN and 0 without a height, and where
 * `allow` (empty: no mask) is 0. `kx`, `kz` and `kd` are columns, rows and diagonal steps in 20 m.
 */
export function measureSlopes(
  H: Float32Array,
  w: i32,
  h: i32,
  dx: f64,
  dz: f64,
  kx: i32,
  kz: i32,
  kd: i32,
  allow: Uint8Array,
  slope: Float32Array,
  crest: Uint8Array,
): void {
  const isMasked = allow.length > 0;
  for (let r: i32 = 0; r < h; r++) {
    const north: i32 = r > 0 ? w : 0;
    const south: i32 = r < h - 1 ? w : 0;
    const alongZ: f64 = north + south === 2 * w ? 2 * dz : dz;
    for (let c: i32 = 0; c < w; c++) {
      const i = r * w + c;
      crest[i] = 0;
      slope[i] = NaN;
      if (Number.isNaN(H[i]) || (isMasked && allow[i] === 0)) continue;
      const west: i32 = c > 0 ? 1 : 0;
      const east: i32 = c < w - 1 ? 1 : 0;
      const gx = rise(H, i, i - west, i + east, west + east === 2 ? 2 * dx : dx);
      const gz = rise(H, i, i - north, i + south, alongZ);
      slope[i] = degrees(Math.sqrt(gx * gx + gz * gz)) as f32;
      const isCrest =
        dropsAway(H, w, h, c, r, kx, 0) ||
        dropsAway(H, w, h, c, r, 0, kz) ||
        dropsAway(H, w, h, c, r, kd, kd) ||
        dropsAway(H, w, h, c, r, kd, -kd);
      if (isCrest) crest[i] = 1;
    }
  }
}

function dropsAway(H: Float32Array, w: i32, h: i32, c: i32, r: i32, dc: i32, dr: i32): boolean {
  const down = dr < 0 ? -dr : dr;
  if (c < dc || c + dc >= w || r < down || r + down >= h) return false;
  const i = r * w + c;
  const step = dr * w + dc;
  const top: f64 = H[i];
  return top - H[i - step] >= CREST_DROP && top - H[i + step] >= CREST_DROP;
}
