// Terrain tiles of a made-up height, for tests: what was read at any place can be checked.
import { cellSW } from '../../geo/frame.ts';
import { N1, QN1 } from './lattice.ts';
import type { CellTile, QuarterTile } from './sample-grid.ts';

export type HeightAt = (lon: number, lat: number) => number;

/** Smooth, so that a blend of neighbours is exact: metres. */
export const slantedPlane: HeightAt = (lon, lat) => 1500 + 4000 * (lon - 0.2) + 3000 * (lat - 42.4);

export function cellTile(id: string, heightAt: HeightAt): CellTile {
  const [lon0, lat0] = cellSW(id);
  return Float32Array.from({ length: N1 * N1 }, (_, i) => {
    const lon = lon0 + ((i % N1) - 0.5) / 3600;
    return heightAt(lon, lat0 + (359.5 - Math.floor(i / N1)) / 3600);
  });
}

export function quarterTile(key: string, heightAt: HeightAt): QuarterTile {
  const [id = '', q = ''] = key.split('_q');
  const [lon0, lat0] = cellSW(id);
  const west = lon0 - 0.5 / 3600 + (Number(q) % 2) * 0.05;
  const north = lat0 + 359.5 / 3600 - Math.floor(Number(q) / 2) * 0.05;
  return Uint16Array.from({ length: QN1 * QN1 }, (_, i) => {
    const metres = heightAt(west + (i % QN1) / 21600, north - Math.floor(i / QN1) / 21600);
    return Number.isNaN(metres) ? 0 : Math.round(metres * 10);
  });
}
