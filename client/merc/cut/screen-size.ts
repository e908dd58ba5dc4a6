// How large things appear: the arithmetic that every choice of detail shares.
import {
  Box3,
  Frustum,
  Matrix4,
  type PerspectiveCamera,
  type Vector3,
  type Vector3Like,
} from 'three';
import type { WorldRect } from '../../geo/rectangles.ts';

/** CSS pixels of a 120 m texel from which the 30 m snow is wanted. */
export const SSE_PX = 4;
/** The same for the far view, in the drawing buffer's pixels. */
export const FAR_MAP_TEXEL_PX = 1.5;

export const HIGHEST_M = 4800;

/** A length of s metres at r metres takes s * K / r pixels of a view that is `viewH` high. */
export const pxPerM = (camera: Pick<PerspectiveCamera, 'fov'>, viewH: number): number =>
  viewH / (2 * Math.tan((camera.fov * Math.PI) / 360));

const matrix = new Matrix4();

export function frustumOf(camera: PerspectiveCamera, out = new Frustum()): Frustum {
  camera.updateMatrixWorld();
  matrix.multiplyMatrices(camera.projectionMatrix, camera.matrixWorldInverse);
  return out.setFromProjectionMatrix(matrix);
}

/**
 * A cell's box, as high as its heights, or as mountains get while they have not come. Asked for every
 * download at each move of the camera: to take the rectangle apart would make objects.
 */
export function boxOf(
  rect: WorldRect,
  heights: { readonly zmin: number; readonly zmax: number } | null,
  exag: number,
  out: Box3 = new Box3(),
): Box3 {
  const west = rect[0];
  const north = rect[1];
  out.min.set(west, heights ? heights.zmin * exag - 1 : -1, north);
  out.max.set(west + rect[2], (heights ? heights.zmax : HIGHEST_M) * exag + 1, north + rect[3]);
  return out;
}

/**
 * Metres to the nearest point of a box. Asked for each download at each move of the camera: written out, it
 * leaves no boxed numbers behind.
 */
export function distanceTo({ min, max }: Box3, { x, y, z }: Vector3Like): number {
  const dx = x < min.x ? min.x - x : x > max.x ? x - max.x : 0;
  const dy = y < min.y ? min.y - y : y > max.y ? y - max.y : 0;
  const dz = z < min.z ? min.z - z : z > max.z ? z - max.z : 0;
  return Math.sqrt(dx * dx + dy * dy + dz * dz);
}

/** Texels of a node's picture, a side. */
const NODE_TEXELS = 256;

/** Pixels that one of them takes from `distM` away. */
export const nodeTexelPx = (widthM: number, distM: number, K: number): number =>
  ((widthM / NODE_TEXELS) * K) / Math.max(1, distM);

/** Pixels that `s` metres take at the nearest point of a box; 0 out of view. */
export function texelPx(s: number, box: Box3, frustum: Frustum, cam: Vector3, K: number): number {
  return frustum.intersectsBox(box) ? (s * K) / Math.max(1, distanceTo(box, cam)) : 0;
}
