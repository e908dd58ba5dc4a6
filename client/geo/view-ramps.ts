// What the distance from the camera to the look point decides, in metres. It alone counts, so that
// zooming in and back out passes through the same states. From near to far: a landscape, a map that lies
// flat under a camera looking down, the whole range under a tilted one, the globe.
import { smoothstep } from './smoothstep.ts';

/** The ground lies down, and the camera turns to look down on it. */
export const CAM_FLAT_D0 = 20_000;
export const CAM_FLAT_D1 = 26_000;
/** From here the overview's relief is drawn in place of the ground near by. */
export const OV_SHOW_D = 380_000;
/** The camera tilts toward the overview, and the relief comes back. */
export const CAM_FAR_D0 = 240_000;
const CAM_FAR_D1 = OV_SHOW_D;
/** The overview's tilt in radians from straight down. */
export const OV_TILT = (14 * Math.PI) / 180;
/** By this distance the near plane has grown to its full share, and the overview may lie under the map. */
export const PLANES_D1 = 60_000;

export interface CameraRamps {
  readonly near: number;
  readonly far: number;
  /** How far the map lies down: 0 as a landscape, 1 flat, 0 again in the overview. */
  readonly flat: number;
  /** Whether the user may tilt the camera. */
  readonly tiltFree: boolean;
}

export function cameraRamps(d: number): CameraRamps {
  const near = smoothstep(d, CAM_FLAT_D0, CAM_FLAT_D1);
  const far = smoothstep(d, CAM_FAR_D0, CAM_FAR_D1);
  return { near, far, flat: near * (1 - far), tiltFree: near < 0.8 && far === 0 };
}

/** Mountains a few kilometres high cannot be read from 800 km: far out they grow by up to `max`. */
export const ovExag = (d: number, max = 3): number =>
  1 + (max - 1) * smoothstep(d, 150_000, 500_000);

/**
 * Clipping distances. Up close ground may come near the camera; over the flat map the near plane moves
 * out, so that depths stay finer than what the overview's relief sinks under the ground drawn on it.
 */
export const cameraPlanes = (d: number): { near: number; far: number } => ({
  near: Math.max(5, (d / 250) * smoothstep(d, CAM_FLAT_D1, PLANES_D1)),
  far: Math.max(900_000, 6 * d),
});
