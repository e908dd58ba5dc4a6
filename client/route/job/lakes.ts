// Leads routes around lakes: a search knows heights alone, and to it water is the easiest ground of all.
import type { RouteGrid } from '../search/route-grid.ts';

/** Less level ground may be a meadow. Square metres. */
const LEAST_LAKE_M2 = 20_000;
/** So much dearer is water: it is crossed where there is hardly another way, as under a person's paint. */
const WATER_FACTOR = 20;
/** No lake hides between samples so many apart. */
const SEARCH_STEP = 4;

/** Makes water dearer in `costs`, a factor on each sample; without them only a lake makes some. */
export function shunLakes(
  { w, h, dx, dz, H }: RouteGrid,
  costs?: Float32Array,
): Float32Array | undefined {
  const leastSamples = LEAST_LAKE_M2 / (dx * dz);
  const seen = new Uint8Array(w * h);
  let shunned = costs;
  for (let r = 1; r < h - 1; r += SEARCH_STEP) {
    for (let i = r * w + 1; i < (r + 1) * w - 1; i += SEARCH_STEP) {
      const level = H[i];
      if (level !== H[i + 1] || level !== H[i - 1] || level !== H[i + w] || level !== H[i - w]) {
        continue;
      }
      if (seen[i]) continue;
      seen[i] = 1;
      const lake = [i];
      for (const at of lake) {
        for (const next of [at + 1, at - 1, at + w, at - w]) {
          if (H[next] !== level || seen[next]) continue;
          seen[next] = 1;
          lake.push(next);
        }
      }
      if (lake.length < leastSamples) continue;
      shunned ??= new Float32Array(w * h).fill(1);
      for (const at of lake) shunned[at]! *= WATER_FACTOR;
    }
  }
  return shunned;
}
