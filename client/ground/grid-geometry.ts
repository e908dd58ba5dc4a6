// The flat grid under every terrain mesh. Shaders lift its vertices by their `uv`, so one grid serves
// all meshes of a density.
import { BufferAttribute, BufferGeometry, Sphere, Vector3 } from 'three';

/** For as long as the page lives. */
const gridCache = new Map<number, BufferGeometry>();

export function gridGeometry(segments: number): BufferGeometry {
  let geometry = gridCache.get(segments);
  if (!geometry) {
    geometry = gridVertices(segments).setIndex(trianglesOf(segments));
    gridCache.set(segments, geometry);
  }
  return geometry;
}

/**
 * `segments` a side, by rows from the north-west. Neighbours of another density meet with cracks: a skirt, one grid
 * spacing deep, hangs from each edge and closes them. Its vertices follow: north, south, west, east.
 */
export function gridVertices(segments: number): BufferGeometry {
  const vertices = (segments + 1) * (segments + 5);
  const uv = new Float32Array(2 * vertices);
  const position = new Float32Array(3 * vertices);
  let at = 0;
  const add = (column: number, row: number, depth: number) => {
    uv[2 * at] = column / segments;
    uv[2 * at + 1] = row / segments;
    position[3 * at + 1] = depth / segments;
    at++;
  };
  for (let row = 0; row <= segments; row++) {
    for (let column = 0; column <= segments; column++) add(column, row, 0);
  }
  for (const row of [0, segments]) for (let i = 0; i <= segments; i++) add(i, row, 1);
  for (const column of [0, segments]) for (let i = 0; i <= segments; i++) add(column, i, 1);
  const geometry = new BufferGeometry();
  geometry.setAttribute('uv', new BufferAttribute(uv, 2));
  geometry.setAttribute('position', new BufferAttribute(position, 3));
  // The positions say nothing of the drawn shape.
  geometry.boundingSphere = new Sphere(new Vector3(0.5, 0, 0.5), 2);
  return geometry;
}

function trianglesOf(segments: number): BufferAttribute {
  const triangles = new Uint32Array(6 * segments * (segments + 4));
  let filled = 0;
  const side = segments + 1;
  const [north, south, west, east] = [0, 1, 2, 3].map((edge) => side * (side + edge));
  /** Between two lines of vertices, each from its left end as seen from the front. */
  const strip = (upper: number, lower: number, upperStep: number, lowerStep: number) => {
    for (let i = 0; i < segments; i++) {
      const a = upper + i * upperStep;
      const b = lower + i * lowerStep;
      triangles.set([a, b, a + upperStep, a + upperStep, b, b + lowerStep], filled);
      filled += 6;
    }
  };
  for (let row = 0; row < segments; row++) strip(row * side, (row + 1) * side, 1, 1);
  // Walls face outward.
  strip(segments, north + segments, -1, -1);
  strip(segments * side, south, 1, 1);
  strip(0, west, side, 1);
  strip(side * side - 1, east + segments, -side, -1);
  return new BufferAttribute(triangles, 1);
}
