// Which warning region each sample of a cell lies in, and who has mobile coverage there.
import { type RegionIndex, regionAt } from '../../bulletins/danger/region-index.ts';
import type { CellRequest } from './protocol.ts';

/** Samples on a side of a cell's region raster, and degrees between them: one about every 60 m. */
export const REG_N = 181;
export const REG_STEP_DEG = 0.1 / (REG_N - 1);

/** Keeps samples on the cell's far edges in its own tile of the coverage forecast. */
const INSIDE = 1e-7;

/** Region ids in the order of their numbers, from 1; 0 is no region. */
export function numberRegions(regions: RegionIndex): (string | null)[] {
  return [null, ...[...new Set(regions.regs.map(({ id }) => id))].sort()];
}

/**
 * Writes row `j` at `at`, four bytes a sample: low and high byte of the region's number, coverage, 0.
 * The first and last samples lie on the cell's edges, so that neighbouring cells share them.
 */
export function writeRegionRow(
  reg: Uint8Array,
  at: number,
  j: number,
  { w, s, e, n, size }: CellRequest,
  regions: RegionIndex,
  numbers: ReadonlyMap<string, number>,
  coverageAt: (lon: number, lat: number) => number,
): void {
  const lat = n - (j * (n - s)) / (size - 1);
  const latInside = Math.min(n - INSIDE, Math.max(s + INSIDE, lat));
  for (let i = 0; i < size; i++) {
    const lon = w + (i * (e - w)) / (size - 1);
    const region = regionAt(regions, lon, lat);
    const number = region ? (numbers.get(region.id) ?? 0) : 0;
    const to = at + 4 * i;
    reg[to] = number & 255;
    reg[to + 1] = number >> 8;
    reg[to + 2] = coverageAt(Math.min(e - INSIDE, lon), latInside);
  }
}
