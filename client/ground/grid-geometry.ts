// The flat grid under every terrain mesh. Shaders lift its vertices by their `uv`, so one grid serves
// all meshes of a density.
import { BufferAttribute, BufferGeometry, Sphere, Vector3 } from 'three';

/** For as long as the page lives. */
const gridCache = new Map<number, BufferGeometry>();

/**
 * `segments` a side. Vertices run by rows from the north-west. Neighbours of another density meet with cracks: a
 * skirt, one grid spacing deep, hangs from each edge and closes them.
 */
export function gridGeometry(segments: number) {
  let geometry = gridCache.get(segments);
  if (!geometry) {
    geometry = makeGrid(segments);
    gridCache.set(segments, geometry);
  }
  return geometry;
}

function makeGrid(segments: number) {
  const side = segments + 1;
  const gridVertices = side * side;
  const vertices = gridVertices + 4 * side;
  const uv = new Float32Array(2 * vertices);
  const position = new Float32Array(3 * vertices);
  const triangles = new Uint32Array(6 * segments * segments + 24 * segments);
  let filled = 0;
  const add = (i: number, j: number, k: number) => {
    triangles[filled++] = i;
    triangles[filled++] = j;
    triangles[filled++] = k;
  };
  for (let i = 0, at = 0; i < side; i++) {
    for (let j = 0; j < side; j++, at++) {
      uv[2 * at] = j / segments;
      uv[2 * at + 1] = i / segments;
      if (i === segments || j === segments) continue;
      const south = at + side;
      add(at, south, at + 1);
      add(at + 1, south, south + 1);
    }
  }
  const corner = gridVertices - side;
  // Walls face outward: from the south and west, the edge runs the other way round.
  const edges = [
    { first: 0, step: 1, isTurned: false },
    { first: corner, step: 1, isTurned: true },
    { first: 0, step: side, isTurned: true },
    { first: segments, step: side, isTurned: false },
  ];
  for (const [edge, { first, step, isTurned }] of edges.entries()) {
    const below = gridVertices + edge * side;
    for (let t = 0; t < side; t++) {
      const [top, foot] = [first + t * step, below + t];
      uv.copyWithin(2 * foot, 2 * top, 2 * top + 2);
      position[3 * foot + 1] = 1 / segments;
      if (t === segments) continue;
      const [next, nextFoot] = [top + step, foot + 1];
      const [second, third] = isTurned ? [foot, next] : [next, foot];
      add(top, second, third);
      if (isTurned) add(next, foot, nextFoot);
      else add(next, nextFoot, foot);
    }
  }
  const geometry = new BufferGeometry();
  geometry.setAttribute('uv', new BufferAttribute(uv, 2));
  geometry.setAttribute('position', new BufferAttribute(position, 3));
  geometry.setIndex(new BufferAttribute(triangles, 1));
  // The positions say nothing of the drawn shape.
  geometry.boundingSphere = new Sphere(new Vector3(0.5, 0, 0.5), 2);
  return geometry;
}
