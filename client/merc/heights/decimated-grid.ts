// Coarser meshes of a node over the vertices of the full one, so that a change of density uploads
// nothing. Along the edges every vertex stays in use: nodes of any density meet without a gap.
import { BufferAttribute, BufferGeometry } from 'three';
import { SEG } from '../../geo/mercator.ts';
import { gridGeometry } from '../../ground/grid-geometry.ts';

const cache = new Map<number, BufferGeometry>();

export function decimatedGridGeometry(segments: number): BufferGeometry {
  const full = gridGeometry(SEG);
  const step = SEG / segments;
  if (!Number.isInteger(step) || step < 2 || step % 2 || segments < 4) return full;
  let geometry = cache.get(segments);
  if (!geometry) {
    geometry = new BufferGeometry();
    for (const [name, attribute] of Object.entries(full.attributes)) {
      geometry.setAttribute(name, attribute);
    }
    const fullIndex = full.index?.array as Uint32Array;
    const inside = surface(step);
    const skirt = fullIndex.subarray(6 * SEG * SEG);
    const index = new Uint32Array(inside.length + skirt.length);
    index.set(inside);
    index.set(skirt, inside.length);
    geometry.setIndex(new BufferAttribute(index, 1));
    geometry.boundingSphere = full.boundingSphere;
    geometry.userData.segments = segments;
    cache.set(segments, geometry);
  }
  return geometry;
}

const vertex = (column: number, row: number) => row * (SEG + 1) + column;

/** A turn of the node by quarters, by which its four sides are made from one. */
type Place = (along: number, inward: number) => number;

/** Each runs so that the node's inside lies to its left as seen from above: triangles face up. */
const SIDES: readonly Place[] = [
  (along, inward) => vertex(SEG - along, inward),
  (along, inward) => vertex(inward, along),
  (along, inward) => vertex(along, SEG - inward),
  (along, inward) => vertex(SEG - inward, SEG - along),
];

function surface(step: number): number[] {
  const triangles: number[] = [];
  const last = SEG - step;
  for (let row = step; row < last; row += step) {
    for (let column = step; column < last; column += step) {
      const nw = vertex(column, row);
      const ne = vertex(column + step, row);
      const sw = vertex(column, row + step);
      triangles.push(nw, sw, ne, ne, sw, vertex(column + step, row + step));
    }
  }
  const half = step / 2;
  for (const place of SIDES) {
    /** Joins the edge's own vertices to one further in. */
    const fan = (pivot: number, from: number, to: number) => {
      for (let at = from; at < to; at++) triangles.push(pivot, place(at, 0), place(at + 1, 0));
    };
    fan(place(step, step), 0, step);
    for (let at = step; at < last; at += step) {
      const [first, second] = [place(at, step), place(at + step, step)];
      triangles.push(first, place(at + half, 0), second);
      fan(first, at, at + half);
      fan(second, at + half, at + step);
    }
    fan(place(last, step), last, SEG);
  }
  return triangles;
}
