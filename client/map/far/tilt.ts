// The tilt that the view's distance asks for. The camera looks down on the flat map and goes back, when the
// ground rises again, to the tilt that the user had. Radians from straight down. Pure.
import { MathUtils } from 'three';
import { type CameraRamps, OV_TILT } from '../../geo/view-ramps.ts';

const { clamp, lerp } = MathUtils;

/** Down enough for a map, with a bearing left to tell. */
const FLAT_TILT = 0.1;
const LEAST_KEPT = 0.01;

/** The tilt to go back to, for a camera that `flat` has brought to `tilt`; `flat` is below 1. */
export const keptTilt = (tilt: number, flat: number, greatest: number): number =>
  clamp((tilt - FLAT_TILT * flat) / (1 - flat), LEAST_KEPT, greatest);

/** How flat the camera looks at the map with this tilt, when it goes back to `kept`. */
export const flatOfTilt = (tilt: number, kept: number): number =>
  kept > FLAT_TILT ? clamp((kept - tilt) / (kept - FLAT_TILT), 0, 1) : 1;

/** `globe` is the bend's strength; the globe is seen from straight above, `least`. */
export function wantedTilt(
  kept: number,
  flat: number,
  { far }: Pick<CameraRamps, 'far'>,
  globe: number,
  least: number,
): number {
  return lerp(lerp(lerp(kept, FLAT_TILT, flat), OV_TILT, far), least, globe);
}
