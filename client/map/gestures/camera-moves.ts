// Moves of the camera and its look point, in metres of the range's frame (x east, y up, z south). Each
// answers whether it moved anything. A positive turn is counter-clockwise from above: the view goes left.
import { MathUtils, type PerspectiveCamera, Vector3 } from 'three';
import type { MapControls } from 'three/addons/controls/MapControls.js';
import { ZOOM } from './zoom-table.ts';

export interface Rig {
  readonly camera: Pick<PerspectiveCamera, 'position'>;
  /** Distances in metres, angles in radians from straight down. */
  readonly controls: Pick<
    MapControls,
    'target' | 'minDistance' | 'maxDistance' | 'minPolarAngle' | 'maxPolarAngle'
  >;
}

const { clamp } = MathUtils;
const UP = new Vector3(0, 1, 0);
const EAST = new Vector3(1, 0, 0);
/** Metres; less is no move. */
const LEAST_M = 1e-6;
/** Radians; what is left at a limit is rounding. */
const LEAST_TURN = 1e-5;
const LEAST_TILT = 1e-9;
const LEAST_NOTCH = 1e-6;
/** Metres: zooming out from closer than this goes as if from here. */
const LEAST_OUT_M = 25;
/** Metres: a greater least distance keeps the camera away from where there is no ground to fly over. */
const CLOSE_M = 100;

const offset = new Vector3();
const across = new Vector3();

const distance = ({ camera, controls }: Rig) => camera.position.distanceTo(controls.target);

export function scaleAbout({ camera, controls }: Rig, centre: Vector3, factor: number): void {
  for (const point of [camera.position, controls.target]) {
    point.addVectors(centre, offset.subVectors(point, centre).multiplyScalar(factor));
  }
}

export function turnAbout(
  { camera, controls }: Rig,
  centre: Vector3,
  rad: number,
  axis = UP,
): void {
  for (const point of [camera.position, controls.target]) {
    point.addVectors(centre, offset.subVectors(point, centre).applyAxisAngle(axis, rad));
  }
}

export function shift({ camera, controls }: Rig, way: Vector3, metres: number): void {
  camera.position.addScaledVector(way, metres);
  controls.target.addScaledVector(way, metres);
}

export const raise = (rig: Rig, metres: number): void => shift(rig, UP, metres);

/** Toward the look point and away from it. */
export function dolly(rig: Rig, factor: number): boolean {
  const { camera, controls } = rig;
  const d = distance(rig);
  if (!(factor > 0 && Number.isFinite(factor) && d >= 1e-8 && Number.isFinite(d))) return false;
  const next = clamp(d * factor, controls.minDistance, controls.maxDistance);
  if (Math.abs(next - d) < LEAST_M) return false;
  offset.subVectors(camera.position, controls.target).multiplyScalar(next / d);
  camera.position.addVectors(controls.target, offset);
  return true;
}

export function yaw(rig: Rig, rad: number): boolean {
  if (!Number.isFinite(rad) || Math.abs(rad) < LEAST_TURN) return false;
  turnAbout(rig, rig.controls.target, rad);
  return true;
}

/** Away from straight down, about the look point or another one, as far as the limits let it. */
export function tilt(rig: Rig, rad: number, centre = rig.controls.target): boolean {
  const { camera, controls } = rig;
  offset.subVectors(camera.position, controls.target);
  const from = offset.angleTo(UP);
  const by = clamp(from + rad, controls.minPolarAngle, controls.maxPolarAngle) - from;
  if (!Number.isFinite(by) || Math.abs(by) < LEAST_TILT) return false;
  across.crossVectors(UP, offset);
  if (across.lengthSq() < LEAST_M) across.copy(EAST); // straight down, with north up
  turnAbout(rig, centre, by, across.normalize());
  return true;
}

/**
 * Zooms about a point of the ground, which keeps its place on the screen; positive notches come closer.
 * `way` is the view's direction through that point.
 */
export function zoomAbout(rig: Rig, anchor: Vector3, way: Vector3, notches: number): boolean {
  const { minDistance, maxDistance } = rig.controls;
  const d = distance(rig);
  const toAnchor = rig.camera.position.distanceTo(anchor);
  if (!(Math.abs(notches) >= LEAST_NOTCH && d > LEAST_M && Number.isFinite(notches))) return false;
  const stepM = ZOOM.minStepM * Math.abs(notches);
  if (notches > 0) {
    const wanted = Math.max(toAnchor * -Math.expm1(-ZOOM.notchLog * notches), stepM);
    const nearest = Math.max(ZOOM.minAnchorDist, (toAnchor * minDistance) / d);
    const closer = Math.min(wanted, Math.max(0, toAnchor - nearest));
    if (closer > LEAST_M) scaleAbout(rig, anchor, (toAnchor - closer) / toAnchor);
    const isClose = minDistance < CLOSE_M;
    if (isClose && wanted - closer > LEAST_M) shift(rig, way, wanted - closer);
    return isClose || closer > LEAST_M;
  }
  const from = Math.max(toAnchor, LEAST_OUT_M);
  const farther = Math.max(from * Math.expm1(-ZOOM.notchLog * notches), stepM);
  const factor = Math.min(1 + farther / from, maxDistance / d);
  if (factor <= 1 + 1e-6) return false;
  scaleAbout(rig, anchor, factor);
  return true;
}
