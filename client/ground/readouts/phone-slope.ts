// The slope that a phone lies on, by the pull it feels. Pure.

/** On its back or face, or on its long edge. */
export type Mode = 'flat' | 'edge';

/** Less is no phone at rest. */
const LEAST_GRAVITY = 4;

const degrees = (radians: number) => (radians * 180) / Math.PI;

/** Degrees from one reading in m/s², whose sign differs between phones; null when it is no pull at rest. */
export function slopeFromGravity(
  ax: number,
  ay: number,
  az: number,
  mode: Mode = 'flat',
): number | null {
  const pull = Math.hypot(ax, ay, az);
  if (!(pull > LEAST_GRAVITY && Number.isFinite(pull))) return null;
  return mode === 'edge'
    ? degrees(Math.atan2(Math.abs(ay), Math.hypot(ax, az)))
    : degrees(Math.acos(Math.min(1, Math.abs(az) / pull)));
}
