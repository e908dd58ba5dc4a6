// The avalanche terrain around one spot, for whoever presses or points at it: from afar only coarse ground is drawn
// there, on which narrow slopes come out too flat.
import type { SpotTerrain } from '../../ground/avy-layer.ts';
import type { HeightFunction } from '../../ground/ground-questions.ts';
import { avyTierForTexelM } from '../../merc/scene/avalanche/terrain.ts';
import { modelSteps, neighbourPad } from './lattice.ts';
import { terrainFromBlock } from './raster.ts';

/**
 * The four texels around the spot that its tile's own raster has there, so that it is told the same from afar as from
 * near by: with others, a spot beside a ridge would pass for the ridge. Of finer heights than the model's, some are
 * picked where the tile takes means: that is a hundred times faster, and errs towards steeper ground.
 *
 * The spot lies at (0, 0) of `heightAt` and at (`column`, `row`) of its tile, whose samples stand `dx` and `dz` apart;
 * `rowScale` is the tile's there. Null where these are too coarse to tell slopes.
 */
export function spotTerrain(
  heightAt: HeightFunction,
  dx: number,
  dz: number,
  column: number,
  row: number,
  rowScale: number,
): SpotTerrain | null {
  const tier = avyTierForTexelM(Math.max(dx, dz));
  if (!tier) return null;
  const coarse = tier === 'fine';
  const mode = coarse ? 'coarse' : 'native';
  const baseDz = dz / rowScale;
  const thinned = 2 ** modelSteps(dx, baseDz);
  const [east, south] = [thinned * dx, thinned * baseDz];
  const [u, v] = [(column / thinned) % 1, (row / thinned) % 1];
  const pad = neighbourPad(mode, east, south);
  const side = 2 * pad + 2;
  const heights = Float32Array.from({ length: side * side }, (_, i) =>
    heightAt(((i % side) - pad - u) * east, (Math.floor(i / side) - pad - v) * south * rowScale),
  );
  const rows = new Float32Array(side).fill(rowScale);
  const raster = terrainFromBlock(heights, side, pad, mode, east, south, rows);
  const { ter, w, n, fn, fineY } = raster;
  return { u8: ter, w, n, fn, fineY, coarse, u, v, heightM: heightAt(0, 0) };
}
