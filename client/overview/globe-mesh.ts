// The globe's one mesh: the whole Earth in steps from the point looked at, and a ring for the air around it.
import { BufferAttribute, BufferGeometry } from 'three';

/** Quads around the Earth, and from pole to pole. */
const AROUND = 192;
const ALONG = 96;
const RING = 192;

/**
 * Positions are no places yet. Of the Earth: radians east of the point looked at, latitude in radians, 0. So its
 * seam lies on the far side. Of the air: radians around the view's axis, 0 on the ground and 1 where it ends, 1.
 */
export function globeGeometry(): BufferGeometry {
  const positions: number[] = [];
  const triangles: number[] = [];

  function addGrid(cols: number, rows: number, place: (u: number, v: number) => number[]): void {
    const first = positions.length / 3;
    for (let row = 0; row <= rows; row++) {
      for (let col = 0; col <= cols; col++) positions.push(...place(col / cols, row / rows));
    }
    for (let row = 0; row < rows; row++) {
      for (let col = 0; col < cols; col++) {
        const at = first + row * (cols + 1) + col;
        const below = at + cols + 1;
        triangles.push(at, below, at + 1, at + 1, below, below + 1);
      }
    }
  }

  addGrid(AROUND, ALONG, (u, v) => [(2 * u - 1) * Math.PI, (0.5 - v) * Math.PI, 0]);
  // After the ground, which hides the air behind it.
  addGrid(RING, 1, (u, v) => [2 * u * Math.PI, v, 1]);
  const geometry = new BufferGeometry();
  geometry.setAttribute('position', new BufferAttribute(new Float32Array(positions), 3));
  geometry.setIndex(triangles);
  return geometry;
}
