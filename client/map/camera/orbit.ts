// Turns camera and look point together about a point of the ground. Angles are radians by the right-hand
// rule: x east, y up, z south.
import { MathUtils, type PerspectiveCamera, Quaternion, Vector3 } from 'three';
import type { MapControls } from 'three/addons/controls/MapControls.js';

const UP = new Vector3(0, 1, 0);
/** Squared metres; nearer to straight down there is no axis to tilt about. */
const LEAST_AXIS = 1e-9;

const turn = new Quaternion();
const axis = new Vector3();
const offset = new Vector3();

type Sight = { readonly camera: PerspectiveCamera; readonly controls: MapControls };

function turnAbout({ camera, controls }: Sight, pivot: Vector3, about: Vector3, angle: number) {
  turn.setFromAxisAngle(about, angle);
  for (const point of [camera.position, controls.target]) {
    point.sub(pivot).applyQuaternion(turn).add(pivot);
  }
}

/** A `pitch` beyond the controls' limits stops there, and the yaw counts all the same. */
export function orbitBy(sight: Sight, pivot: Vector3, yaw: number, pitch: number): void {
  const { camera, controls } = sight;
  turnAbout(sight, pivot, UP, yaw);
  offset.subVectors(camera.position, controls.target);
  axis.crossVectors(UP, offset);
  if (pitch !== 0 && axis.lengthSq() > LEAST_AXIS) {
    const tilt = offset.angleTo(UP);
    const { minPolarAngle, maxPolarAngle } = controls;
    const allowed = MathUtils.clamp(tilt + pitch, minPolarAngle, maxPolarAngle) - tilt;
    turnAbout(sight, pivot, axis.normalize(), allowed);
  }
  camera.lookAt(controls.target);
}
