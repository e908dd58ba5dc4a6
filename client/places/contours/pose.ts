// How a number lies on the screen. Pure. CSS pixels; angles in radians, clockwise.

export interface Pose {
  readonly sx: number;
  readonly sy: number;
  readonly angle: number;
}

/** Shares of the view's distance that the camera may move and count as still. */
const NEARLY_STILL = 0.0015;
const VERY_STILL = 0.0004;
const ANGLES = 256;

export type Stillness = 'moving' | 'nearly' | 'very';

export function stillness(movedM: number, d: number): Stillness {
  if (movedM <= VERY_STILL * d) return 'very';
  return movedM <= NEARLY_STILL * d ? 'nearly' : 'moving';
}

/** The direction of a line as a number reads along it, from left to right. */
export function readingAngle(right: number, down: number): number {
  return right < 0 ? Math.atan2(-down, -right) : Math.atan2(down, right);
}

/** Text that moves by parts of a pixel shimmers, so it rests while the camera does. `ratio`: device pixels. */
export function stabilizePose(
  next: Pose,
  last: Pose | null | undefined,
  still: Stillness,
  ratio: number,
): Pose {
  if (still === 'moving') return next;
  if (
    last &&
    still === 'very' &&
    Math.hypot(next.sx - last.sx, next.sy - last.sy) < 0.45 / ratio &&
    Math.abs(next.angle - last.angle) < 0.01
  ) {
    return last;
  }
  return {
    sx: Math.round(next.sx * ratio) / ratio,
    sy: Math.round(next.sy * ratio) / ratio,
    angle: Math.round(next.angle * ANGLES) / ANGLES,
  };
}
