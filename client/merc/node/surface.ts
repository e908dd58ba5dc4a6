// The surface as it is drawn, with its seams and its morph: heights and picks on the whole grid of a node. The fewer
// triangles that show it are off by less than a pixel, but for the cells beside a seam. World x east, z south; heights
// are metres, never exaggerated.
import type { Vector3Like } from 'three';
import { clamp } from '../../core/clamp.ts';
import { SAMPLES, SEG } from '../../geo/mercator.ts';
import type { GroundHit, GroundRay } from '../../ground/ground-questions.ts';
import { rowsOf, sampleNodeHeight } from '../heights/row-polynomial.ts';
import type { MercNode } from './node.ts';

const INSIDE = -1e-8;

/** As the vertex shader places it. */
function vertexHeight(node: MercNode, column: number, row: number): number {
  const { edgeFlags, seamHeights, hSrc, hRect, pSrc, pRect, mat } = node;
  if (edgeFlags && seamHeights) {
    if (row === 0 && edgeFlags & 1) return seamHeights[column];
    if (column === SEG && edgeFlags & 2) return seamHeights[SAMPLES + row];
    if (row === SEG && edgeFlags & 4) return seamHeights[2 * SAMPLES + column];
    if (column === 0 && edgeFlags & 8) return seamHeights[3 * SAMPLES + row];
  }
  const u = column / SEG;
  const v = row / SEG;
  // Most nodes draw a tile of their own, sample by sample.
  const isOwn = hRect[2] === 1 && hSrc.N === SEG;
  const own = isOwn
    ? hSrc.h[row * SAMPLES + column]
    : sampleNodeHeight(hSrc.h, hSrc.N, hRect, u, v);
  if (!pSrc || !pRect || pSrc.dead) return own || 0;
  const morph = mat.uniforms.morph.value;
  const other = morph < 1 ? sampleNodeHeight(pSrc.h, pSrc.N, pRect, u, v) : Number.NaN;
  if (Number.isNaN(other)) return own || 0;
  return Number.isNaN(own) ? other : other + (own - other) * morph;
}

/** The last row that begins north of a place. Rows lie almost evenly: the first guess is mostly right. */
function rowOf(rows: Float64Array, z: number): number {
  const last = SEG - 1;
  let row = clamp(Math.floor(((z - rows[0]) / (rows[SEG] - rows[0])) * SEG), 0, last);
  while (row > 0 && rows[row] > z) row--;
  while (row < last && rows[row + 1] <= z) row++;
  return row;
}

/** Each cell of four vertices is drawn as two triangles, which meet from its north-east to its south-west. */
export function surfaceHeight(node: MercNode, x: number, z: number): number {
  const rows = rowsOf(node);
  const across = clamp(((x - node.rect[0]) / node.rect[2]) * SEG, 0, SEG);
  const column = Math.min(Math.floor(across), SEG - 1);
  const row = rowOf(rows, z);
  const east = across - column;
  const south = clamp((z - rows[row]) / (rows[row + 1] - rows[row]), 0, 1);
  const northEast = vertexHeight(node, column + 1, row);
  const southWest = vertexHeight(node, column, row + 1);
  if (east + south <= 1) {
    const corner = vertexHeight(node, column, row);
    return corner + east * (northEast - corner) + south * (southWest - corner);
  }
  const corner = vertexHeight(node, column + 1, row + 1);
  return corner + (1 - east) * (southWest - corner) + (1 - south) * (northEast - corner);
}

interface Ray {
  readonly o: Vector3Like;
  readonly d: Vector3Like;
}

/** Distance along the ray, in lengths of its direction, to a triangle seen from its front. Makes no objects. */
function hitTriangle({ o, d }: Ray, a: Vector3Like, b: Vector3Like, c: Vector3Like): number {
  const ux = b.x - a.x;
  const uy = b.y - a.y;
  const uz = b.z - a.z;
  const vx = c.x - a.x;
  const vy = c.y - a.y;
  const vz = c.z - a.z;
  const nx = uy * vz - uz * vy;
  const ny = uz * vx - ux * vz;
  const nz = ux * vy - uy * vx;
  const facing = -(nx * d.x + ny * d.y + nz * d.z);
  if (!(facing > 0)) return Infinity;
  const px = o.x - a.x;
  const py = o.y - a.y;
  const pz = o.z - a.z;
  const t = (nx * px + ny * py + nz * pz) / facing;
  if (t < 0) return Infinity;
  const ex = py * d.z - pz * d.y;
  const ey = pz * d.x - px * d.z;
  const ez = px * d.y - py * d.x;
  const wb = (vx * ex + vy * ey + vz * ez) / facing;
  const wc = -(ux * ex + uy * ey + uz * ez) / facing;
  return wb >= INSIDE && wc >= INSIDE && wb + wc <= 1 - INSIDE ? t : Infinity;
}

/** The stretch of the ray over a span of one axis. */
function slab(o: number, d: number, low: number, high: number): [number, number] | null {
  if (d === 0) return o < low || o > high ? null : [-Infinity, Infinity];
  const [a, b] = [(low - o) / d, (high - o) / d];
  return a < b ? [a, b] : [b, a];
}

/** The stretch of the ray between a node's lowest and highest ground: most nodes lie below all of it. */
function overHeights({ hSrc, pSrc, seamMin, seamMax }: MercNode, { o, d }: Ray, exag: number) {
  // Where there is no data, the ground is drawn at 0 m.
  const low = Math.min(0, hSrc.zmin, pSrc?.zmin ?? 0, seamMin);
  const high = Math.max(0, hSrc.zmax, pSrc?.zmax ?? 0, seamMax);
  return slab(o.y, d.y, low * exag - 1, high * exag + 1);
}

/** The nearest hit of a node, no farther than `best`. Walks only the cells under the ray. */
function hitNode(node: MercNode, ray: Ray, exag: number, best: number): number {
  const { o, d } = ray;
  const [x0, z0, width, depth] = node.rect;
  const overX = slab(o.x, d.x, x0, x0 + width);
  const overZ = overX && slab(o.z, d.z, z0, z0 + depth);
  const overY = overZ && overHeights(node, ray, exag);
  if (!overX || !overZ || !overY) return Infinity;
  let t = Math.max(0, overX[0], overZ[0], overY[0]);
  const end = Math.min(best, overX[1], overZ[1], overY[1]);
  if (t > end) return Infinity;
  const rows = rowsOf(node);
  const cellM = width / SEG;
  let column = clamp(Math.floor((o.x + d.x * t - x0) / cellM), 0, SEG - 1);
  let row = rowOf(rows, o.z + d.z * t);
  const place = (i: number, j: number): Vector3Like => ({
    x: x0 + i * cellM,
    y: vertexHeight(node, i, j) * exag,
    z: rows[j],
  });
  let nearest = Infinity;
  while (column >= 0 && row >= 0 && column < SEG && row < SEG) {
    const northEast = place(column + 1, row);
    const southWest = place(column, row + 1);
    nearest = Math.min(
      nearest,
      hitTriangle(ray, place(column, row), southWest, northEast),
      hitTriangle(ray, northEast, southWest, place(column + 1, row + 1)),
    );
    const toX = d.x === 0 ? Infinity : (x0 + (column + (d.x > 0 ? 1 : 0)) * cellM - o.x) / d.x;
    const toZ = d.z === 0 ? Infinity : (rows[row + (d.z > 0 ? 1 : 0)] - o.z) / d.z;
    t = Math.min(toX, toZ);
    if (t >= Math.min(end, nearest)) break;
    if (toX <= toZ) column += Math.sign(d.x);
    if (toZ <= toX) row += Math.sign(d.z);
  }
  return nearest <= best ? nearest : Infinity;
}

export function surfaceRayHit(
  nodes: Iterable<MercNode>,
  { origin: o, direction: d }: GroundRay,
  exag = 1,
): GroundHit | null {
  if (!(Math.hypot(d.x, d.y, d.z) > 0)) return null;
  let best = Infinity;
  let on: MercNode | null = null;
  for (const node of nodes) {
    if (!node.mesh.visible || node.hSrc.dead) continue;
    const hit = hitNode(node, { o, d }, exag, best);
    if (hit < best) [best, on] = [hit, node];
  }
  if (!on) return null;
  const [x, y, z] = [o.x + d.x * best, o.y + d.y * best, o.z + d.z * best];
  return { x, z, h: exag === 0 ? surfaceHeight(on, x, z) : y / exag };
}
