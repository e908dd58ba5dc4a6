// Where a node's vertices lie in the range's frame. Columns are evenly spaced; rows are not, since a
// Mercator tile is linear in v and the frame in latitude. One polynomial places them for the shader
// and for every question about the ground. Pure.
import { SAMPLES, SEG } from '../../geo/mercator.ts';
import type { UnitRect } from '../../geo/rectangles.ts';
import type { MercNode, RowPolynomial } from '../node/node.ts';

/** Exact at v = 0, 1/4, 1/2, 3/4 and 1; within 12 cm between, on a node of 900 km. */
export function fitZPoly(worldZ: (v: number) => number): RowPolynomial {
  const [z0, z1] = [worldZ(0), worldZ(1)];
  const off = (v: number) => (worldZ(v) - ((1 - v) * z0 + v * z1)) / (v * (v - 1));
  const [g1, g2, g3] = [off(0.25), off(0.5), off(0.75)];
  const b1 = (g3 - g1) / 2;
  const b2 = (g1 - 2 * g2 + g3) / 2;
  return { z0, z1, c0: g2 - 2 * b1 + 4 * b2, c1: 4 * b1 - 16 * b2, c2: 16 * b2 };
}

export const evalZPoly = ({ z0, z1, c0, c1, c2 }: RowPolynomial, v: number): number =>
  (1 - v) * z0 + v * z1 + v * (v - 1) * (c0 + v * (c1 + v * c2));

/** World z of the 129 rows of vertices. */
export function rowsOf(node: Pick<MercNode, 'poly' | 'surfaceRows'>): Float64Array {
  if (!node.surfaceRows) {
    node.surfaceRows = new Float64Array(SAMPLES);
    for (let j = 0; j < SAMPLES; j++) node.surfaceRows[j] = evalZPoly(node.poly, j / SEG);
  }
  return node.surfaceRows;
}

/**
 * Metres at (u, v) of a part of a tile, as the vertex shader reads them: between four samples, or the
 * nearest one where any of them has no data. Asked thousands of times a frame, so it makes no object: taking
 * an array apart by a pattern would make several.
 */
export function sampleNodeHeight(
  heights: Float32Array,
  N: number,
  part: UnitRect,
  u: number,
  v: number,
): number {
  const tx = Math.min(N, Math.max(0, (part[0] + u * part[2]) * N));
  const ty = Math.min(N, Math.max(0, (part[1] + v * part[3]) * N));
  const i = Math.floor(tx);
  const j = Math.floor(ty);
  const east = i < N ? 1 : 0;
  const south = j < N ? N + 1 : 0;
  const at = j * (N + 1) + i;
  const fx = tx - i;
  const fy = ty - j;
  const a = heights[at];
  const c = heights[at + south];
  const north = a + (heights[at + east] - a) * fx;
  const mixed = north + (c + (heights[at + south + east] - c) * fx - north) * fy;
  if (!Number.isNaN(mixed)) return mixed;
  return heights[Math.floor(ty + 0.5) * (N + 1) + Math.floor(tx + 0.5)];
}
