// Terrain tiles of a made-up height, for tests: what was read at any place can be checked.
import type { NqRequest } from '../../core/raster/nq-pool.ts';
import { resampled } from '../../core/raster/resample.ts';
import { cellSW } from '../../geo/frame.ts';
import type { HeightRaster } from '../../ground/cells/terrain-release.ts';
import { N1, QN1 } from './lattice.ts';
import type { HeightCodes } from './sample-grid.ts';

export type HeightAt = (lon: number, lat: number) => number;

/** Smooth, so that a blend of neighbours is exact: metres. */
export const slantedPlane: HeightAt = (lon, lat) => 1500 + 4000 * (lon - 0.2) + 3000 * (lat - 42.4);

/** Published for a cell or a quarter with `w` samples a side, and read as it is asked for. */
export function raster(
  key: string,
  heightAt: HeightAt,
  w: number,
  { side = w }: NqRequest = {},
): HeightRaster {
  const [id = '', q] = key.split('_q');
  const [lon0, lat0] = cellSW(id);
  const west = lon0 - 0.5 / 3600 + (Number(q ?? 0) % 2) * 0.05;
  const north = lat0 + 359.5 / 3600 - Math.floor(Number(q ?? 0) / 2) * 0.05;
  const step = (q ? 0.05 : 0.1) / (w - 1);
  // Tests read dozens of them: a loop takes a tenth of the time of `from`.
  const codes = new Uint16Array(w * w);
  for (let i = 0; i < codes.length; i++) {
    const metres = heightAt(west + (i % w) * step, north - Math.floor(i / w) * step);
    codes[i] = Number.isNaN(metres) ? 0 : Math.round(metres * 10);
  }
  return resampled({ w, h: w, frames: [codes] }, side);
}

export const cellTile = (id: string, heightAt: HeightAt): HeightCodes =>
  raster(id, heightAt, N1).frames[0]!;

export const quarterTile = (key: string, heightAt: HeightAt): HeightCodes =>
  raster(key, heightAt, QN1).frames[0]!;
