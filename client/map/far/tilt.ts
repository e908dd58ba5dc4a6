// The tilt that the view's distance asks for. The camera looks down on the flat map and goes back, when the
// ground rises again, to the tilt that the user had. Radians from straight down. Pure.
import { MathUtils } from 'three';
import { type CameraRamps, OV_TILT } from '../../geo/view-ramps.ts';

const { clamp, lerp } = MathUtils;

/**
 * How the camera lies down over the flat map and gets up again. A landscape has no tilts of its own: there the
 * camera stands as the user wants it.
 */
export interface Lie {
  /** 0 as in a landscape, 1 from the flat map on: as flat as that, but where a flight has landed with a tilt. */
  flat: number;
  /** The tilt to go back to, and the one that was set last: any other is the user's doing. */
  kept: number | null;
  set: number | null;
  /** Somebody has brought a tilt since the last frame, which is the one to go back to. */
  isTiltNew: boolean;
}

export const LANDSCAPE: Readonly<Lie> = { flat: 0, kept: null, set: null, isTiltNew: false };

/** Nobody sees more of the horizon. */
export const MOST_TILT = Math.PI / 2.08;
/** Down enough for a map, with a bearing left to tell. */
export const FLAT_TILT = 0.1;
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

/** What a landing with this tilt comes to rest at, where the map lies so flat. */
export const restingTilt = (tilt: number, flat: number): number =>
  Math.min(tilt, lerp(MOST_TILT, FLAT_TILT, flat));
