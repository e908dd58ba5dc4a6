// How far the eye sees into the loaded ground, and the colour that it ends in. Pure.
import type { Color, Vector3Like } from 'three';
import type { SkyUniforms } from '../ports/sky.ts';

/** Of the horizontal part of a unit view direction; below it the camera looks straight down. */
const LEAST_LEVEL = 0.05;

/**
 * Metres from the camera at which haze must be full. The loaded ground is a disc of radius `radiusM` around
 * the look point, haze is measured from the camera: it closes where the disc ends straight ahead, and never
 * nearer than the radius.
 */
export function fogReach(
  radiusM: number,
  dir: Readonly<Vector3Like>,
  camera: Readonly<Vector3Like>,
  target: Readonly<Vector3Like>,
): number {
  const level = Math.hypot(dir.x, dir.z);
  if (level < LEAST_LEVEL) return radiusM;
  const [cx, cz] = [camera.x - target.x, camera.z - target.z];
  const b = (cx * dir.x + cz * dir.z) / level;
  const aheadM = -b + Math.sqrt(Math.max(radiusM ** 2 - cx * cx - cz * cz + b * b, 0));
  return Math.max(radiusM, Math.hypot(Math.max(aheadM, 0), camera.y - target.y));
}

/** The dome's colour at the horizon on average of all directions; a display value like the sky's own. */
export function horizonColour(sky: SkyUniforms, out: Color): Color {
  const cover = 0.85 * sky.skyCover.value ** 2;
  return out
    .copy(sky.skyLow.value)
    .lerp(sky.skyLowA.value, 0.5)
    .lerp(sky.skyGrey.value, cover)
    .lerp(sky.haze.value, 1 - sky.skyK.value);
}
