// The avalanche terrain around one spot, for its card: whoever looks from afar has only coarse ground drawn there, on
// which narrow slopes come out too flat.
import type { AvyTerrainRaster } from '../../ground/avy-layer.ts';
import type { HeightFunction } from '../../ground/ground-questions.ts';
import { avyTierForTexelM } from '../../merc/scene/avalanche/terrain.ts';
import { modelSteps, padFor } from './lattice.ts';
import { terrainFromBlock } from './raster.ts';

/**
 * The spot lies in the raster's middle, and at (0, 0) of `heightAt`, whose own samples stand `dx` and `dz` apart. Null
 * where these are coarse as well: then the drawn ground knows as much.
 */
export function spotTerrain(
  heightAt: HeightFunction,
  dx: number,
  dz: number,
): AvyTerrainRaster | null {
  const tier = avyTierForTexelM(Math.max(dx, dz));
  if (!tier || tier === 'fine') return null;
  const thinned = 2 ** modelSteps(dx, dz);
  const [east, south] = [thinned * dx, thinned * dz];
  const pad = padFor(east, south);
  const middle = pad + 1;
  const side = 2 * middle + 1;
  const heights = Float32Array.from({ length: side * side }, (_, i) =>
    heightAt(((i % side) - middle) * east, (Math.floor(i / side) - middle) * south),
  );
  const { ter, w, n, fn, fineY } = terrainFromBlock(heights, side, pad, 'native', east, south);
  return { u8: ter, w, n, fn, fineY, coarse: false };
}
