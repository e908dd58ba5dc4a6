// Leads routes around lakes: a search knows heights alone, and to it water is the easiest ground of all.
import type { RouteGrid } from '../search/route-grid.ts';

/** Less level ground is no lake. Square metres. */
const LEAST_LAKE_M2 = 20_000;
/** Heights are rounded, so that a valley floor falls in steps of this many metres; a shore rises more. */
const ROUNDED_M = 0.11;
/** So much dearer is water: it is crossed where there is hardly another way, as under a person's paint. */
const WATER_FACTOR = 20;
/** Samples from one look for a lake to the next. */
const STRIDE = 3;

/** Makes water dearer in `costs`, a factor on each sample; without them only a lake makes some. */
export function shunLakes(
  { w, h, dx, dz, H }: RouteGrid,
  costs?: Float32Array,
): Float32Array | undefined {
  const seen = new Uint8Array(w * h);
  const isLevel = (i: number) =>
    H[i] === H[i + 1] && H[i] === H[i + w] && H[i] === H[i - 1] && H[i] === H[i - w];
  let shunned = costs;
  for (let r = 1; r < h - 1; r += STRIDE) {
    for (let start = r * w + 1; start < (r + 1) * w - 1; start += STRIDE) {
      if (!isLevel(start) || seen[start]) continue;
      seen[start] = 1;
      const level = H[start]!;
      const lake = [start];
      let shore = 0;
      let gentle = 0;
      for (const i of lake) {
        for (const next of [i + 1, i - 1, i + w, i - w]) {
          if (H[next] !== level) {
            if (Math.abs(H[next]! - level) > ROUNDED_M) shore++;
            else gentle++;
          } else if (!seen[next]) {
            seen[next] = 1;
            lake.push(next);
          }
        }
      }
      if (lake.length * dx * dz < LEAST_LAKE_M2 || shore < gentle / 2) continue;
      shunned ??= new Float32Array(w * h).fill(1);
      for (const i of lake) shunned[i]! *= WATER_FACTOR;
    }
  }
  return shunned;
}
