// How far somebody may be from the ground that a card tells of as theirs. Pure.
import type { Frame } from '../geo/frame.ts';
import type { GroundHit } from '../ground/ground-questions.ts';
import type { PositionFix } from '../map/follow/position-fix.ts';

/** So near, the spot's ground is that of the device. */
export const NEAR_FIX_M = 25;

/**
 * Metres, to the next ten. 0 where the fix is as good as the card's ground, or has them elsewhere: one that is not exact
 * wanders about while they stand still.
 */
export function ownOffM(
  { lon, lat, acc }: Pick<PositionFix, 'lon' | 'lat' | 'acc'>,
  frame: Pick<Frame, 'toWorld'>,
  { x, z }: Pick<GroundHit, 'x' | 'z'>,
): number {
  const [fixX, fixZ] = frame.toWorld(lon, lat);
  const awayM = Math.hypot(fixX - x, fixZ - z);
  return acc > NEAR_FIX_M && awayM <= acc ? 10 * Math.ceil((awayM + acc) / 10) : 0;
}
