// Whether the terrain stands between the camera and a point, and the cheaper tests that come before.
// Pure. Heights of the ground are metres; y of cameras and targets is exaggerated as the picture is.
import type { Camera, Vector3Like } from 'three';
import type { WorldRect } from '../../geo/rectangles.ts';
import type { GroundQuestions, HeightFunction } from '../ground-questions.ts';

/** Between these lies all ground of the ranges, in metres above the sea. */
export const LOWEST_M = -500;
export const HIGHEST_M = 5500;
const FIRST_M = 4;
/** No mountain rises by more metres than this for each metre along a line of sight. */
const STEEPEST = 2;

export interface Sight {
  /** Metres by which the ray passes over the terrain at the least; negative when it does not. */
  readonly clear: number;
  /** The same as an angle seen from the camera, in radians. */
  readonly ang: number;
  /** Heights read. */
  readonly samples: number;
}

/**
 * Samples lie close together near the camera and ever further apart, so that a test costs no more for a far target.
 * High over the ground the next one follows only where a mountain could reach the ray again. That leaves more of them
 * for the rest of the way, where whole ridges would fall between two. Ground that is not loaded hides nothing, and
 * above `HIGHEST_M` none is read. Stops once `ang` falls below `stopAngle`.
 */
export function sightClearance(
  camera: Vector3Like,
  tx: number,
  ty: number,
  tz: number,
  exaggeration: number,
  heightAt: HeightFunction,
  cap = 48,
  stopAngle = 0,
): Sight {
  const [dx, dy, dz] = [tx - camera.x, ty - camera.y, tz - camera.z];
  const length = Math.hypot(dx, dy, dz);
  // A target's own slope never hides it.
  const end = length - Math.min(0.1 * length, Math.max(60, 0.04 * length));
  let clear = Infinity;
  let ang = Infinity;
  let samples = 0;
  if (!(end > FIRST_M)) return { clear, ang, samples };
  const highest = HIGHEST_M * exaggeration;
  const openM = camera.y > highest ? ((camera.y - highest) * length) / -dy : 0;
  let s = Math.min(end, Math.max(FIRST_M, openM));
  let ratio = (end / s) ** (1 / Math.max(1, cap - 1));
  while (samples < cap) {
    const t = s / length;
    const height = heightAt(camera.x + dx * t, camera.z + dz * t);
    samples++;
    const over = camera.y + dy * t + 3 + 0.004 * s - height * exaggeration;
    if (Number.isFinite(over)) {
      clear = Math.min(clear, over);
      ang = Math.min(ang, over / s);
      if (ang < stopAngle) break;
    }
    if (s >= end) break;
    const least = Math.max(s * ratio, s + 2);
    const leap = s + over / STEEPEST;
    if (leap > least) {
      s = Math.min(end, leap);
      ratio = (end / s) ** (1 / Math.max(1, cap - 1 - samples));
    } else s = Math.min(end, least);
  }
  return { clear, ang, samples };
}

export function lineBlocked(
  camera: Vector3Like,
  tx: number,
  ty: number,
  tz: number,
  exaggeration: number,
  store: Pick<GroundQuestions, 'sightHeightAt'>,
  cap = 40,
): { blocked: boolean; samples: number } {
  const heightAt: HeightFunction = (x, z) => store.sightHeightAt(x, z);
  const { clear, samples } = sightClearance(camera, tx, ty, tz, exaggeration, heightAt, cap);
  return { blocked: clear < 0, samples };
}

/** Touching edges overlap. */
export function rectOverlaps([ax, az, aw, ad]: WorldRect, [bx, bz, bw, bd]: WorldRect): boolean {
  return ax <= bx + bw && bx <= ax + aw && az <= bz + bd && bz <= az + ad;
}

type Matrix = Float64Array | number[];

/** Projection times view, by columns; null while the camera has none. */
export function cameraPV(
  camera: Pick<Camera, 'matrixWorldInverse' | 'projectionMatrix'>,
  out: Matrix = new Float64Array(16),
): Matrix | null {
  const projection = camera.projectionMatrix?.elements;
  const view = camera.matrixWorldInverse?.elements;
  if (!projection || !view) return null;
  for (let c = 0; c < 4; c++) {
    for (let r = 0; r < 4; r++) {
      let sum = 0;
      for (let k = 0; k < 4; k++) sum += projection[4 * k + r] * view[4 * c + k];
      out[4 * c + r] = sum;
    }
  }
  return out;
}

/** False only when no part of the upright line at (x, z) can be seen. */
export function inViewBand(
  m: ArrayLike<number> | null,
  x: number,
  z: number,
  lowY = LOWEST_M,
  highY = HIGHEST_M,
  margin = 1.08,
): boolean {
  if (!m) return true;
  const at = (row: number, y: number) => m[row] * x + m[4 + row] * y + m[8 + row] * z + m[12 + row];
  const wLow = at(3, lowY);
  const wHigh = at(3, highY);
  if (wLow <= 0 && wHigh <= 0) return false;
  if (wLow <= 0 || wHigh <= 0) return true;
  const xLow = at(0, lowY);
  const xHigh = at(0, highY);
  if (xLow < -margin * wLow && xHigh < -margin * wHigh) return false;
  if (xLow > margin * wLow && xHigh > margin * wHigh) return false;
  return at(2, lowY) <= wLow || at(2, highY) <= wHigh;
}

/** A mark on the ground, which keeps the height that it was last given. */
export interface GroundMark {
  readonly x: number;
  readonly z: number;
  _gRev?: number;
  _gh?: number;
}

/** Reads the ground again only once the surface has another revision. */
export function groundHeightCached(
  item: GroundMark,
  store: Pick<GroundQuestions, 'finestHeightAt'>,
  revision?: number | null,
  fallback = Number.NaN,
): number {
  const hasRevision = revision !== undefined && revision !== null;
  if (hasRevision && item._gRev === revision && Number.isFinite(item._gh))
    return item._gh as number;
  const height = store.finestHeightAt(item.x, item.z);
  if (!Number.isFinite(height)) return fallback;
  if (hasRevision) {
    item._gRev = revision;
    item._gh = height;
  }
  return height;
}

/** Metres between the heights under some places, of those that have terrain. */
export const spacingsUnder = (
  store: Pick<GroundQuestions, 'finestResAt'>,
  places: readonly (readonly [x: number, z: number])[],
): number[] => places.map((at) => store.finestResAt(...at)).filter((metres) => metres > 0);

/** Metres between the samples of a measured or imported line, as fine as the finest ground under it. */
export const lineStep = (spacingsM: readonly number[]): number =>
  Math.min(10, Math.max(2, Math.min(...spacingsM)));
