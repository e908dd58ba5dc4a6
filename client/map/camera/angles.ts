// Angles go round.
import { MathUtils } from 'three';

/** Degrees, 0 up to 360. */
export const wrap360 = (deg: number): number => MathUtils.euclideanModulo(deg, 360);

/** a - b the short way, in degrees: above -180, up to 180. */
export const angleDiff = (a: number, b: number): number => 180 - wrap360(180 - (a - b));

/** The same turn in radians, at most half a turn either way. */
export const shortWay = (rad: number): number => Math.atan2(Math.sin(rad), Math.cos(rad));
