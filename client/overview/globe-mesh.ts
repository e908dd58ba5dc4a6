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
  const positions = new Float32Array(3 * ((AROUND + 1) * (ALONG + 1) + 2 * (RING + 1)));
  const triangles = new Uint16Array(6 * (AROUND * ALONG + RING));
  let vertices = 0;
  let corners = 0;

  function addGrid(cols: number, rows: number, place: (u: number, v: number) => number[]): void {
    for (let row = 0; row <= rows; row++) {
      for (let col = 0; col <= cols; col++, vertices++) {
        positions.set(place(col / cols, row / rows), 3 * vertices);
        if (row === rows || col === cols) continue;
        const below = vertices + cols + 1;
        triangles.set([vertices, below, vertices + 1, vertices + 1, below, below + 1], corners);
        corners += 6;
      }
    }
  }

  addGrid(AROUND, ALONG, (u, v) => [(2 * u - 1) * Math.PI, (0.5 - v) * Math.PI, 0]);
  // After the ground, which hides the air behind it.
  addGrid(RING, 1, (u, v) => [2 * u * Math.PI, v, 1]);
  const geometry = new BufferGeometry();
  geometry.setAttribute('position', new BufferAttribute(positions, 3));
  geometry.setIndex(new BufferAttribute(triangles, 1));
  return geometry;
}
