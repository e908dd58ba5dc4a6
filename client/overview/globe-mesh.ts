// The globe's one mesh: the whole Earth in steps from the point looked at, and a ring for the air around it.
import { BufferAttribute, BufferGeometry, Sphere } from 'three';

/** Quads around the Earth, and from pole to pole. */
const AROUND = 192;
const ALONG = 96;
const RING = 192;

/**
 * Positions are no places yet. Of the Earth: radians east of the point looked at, latitude in radians, 0. So its
 * seam lies on the far side. Of the air: radians around the view's axis, 0 on the ground and 1 where it ends, 1.
 */
export function globeGeometry(): BufferGeometry {
  const positions = new Float32Array(3 * ((AROUND + 1) * (ALONG + 1) + 2 * (RING + 1)));
  const triangles = new Uint16Array(6 * (AROUND * ALONG + RING));
  let at = 0;
  for (let row = 0; row <= ALONG; row++) {
    for (let col = 0; col <= AROUND; col++, at += 3) {
      positions[at] = ((2 * col) / AROUND - 1) * Math.PI;
      positions[at + 1] = (0.5 - row / ALONG) * Math.PI;
    }
  }
  const ring = at / 3;
  for (let end = 0; end <= 1; end++) {
    for (let col = 0; col <= RING; col++, at += 3) {
      positions[at] = ((2 * col) / RING) * Math.PI;
      positions[at + 1] = end;
      positions[at + 2] = 1;
    }
  }
  const filled = addQuads(triangles, 0, 0, AROUND, ALONG);
  // After the ground, which hides the air behind it.
  addQuads(triangles, filled, ring, RING, 1);
  const geometry = new BufferGeometry();
  geometry.setAttribute('position', new BufferAttribute(positions, 3));
  geometry.setIndex(new BufferAttribute(triangles, 1));
  // The positions say nothing of the drawn shape, and the renderer would measure them all.
  geometry.boundingSphere = new Sphere();
  return geometry;
}

/** Over a grid that begins with that vertex; answers where the next triangle belongs. */
function addQuads(
  triangles: Uint16Array,
  from: number,
  vertex: number,
  cols: number,
  rows: number,
): number {
  let at = from;
  for (let row = 0; row < rows; row++) {
    for (let col = 0; col < cols; col++) {
      const here = vertex + row * (cols + 1) + col;
      const below = here + cols + 1;
      triangles[at++] = here;
      triangles[at++] = below;
      triangles[at++] = here + 1;
      triangles[at++] = here + 1;
      triangles[at++] = below;
      triangles[at++] = below + 1;
    }
  }
  return at;
}
