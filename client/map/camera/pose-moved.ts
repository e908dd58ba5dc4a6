// Whether the view has moved since somebody last looked.

/** Metres: the look point, and how far the camera is from it. */
export interface CountedPose {
  readonly x: number;
  readonly z: number;
  readonly d: number;
}

/** Keep `last` where this is false, so that a slow drift adds up until it counts. */
export function poseMoved(last: CountedPose | null, { x, z, d }: CountedPose): boolean {
  const tolerance = Math.max(1, 1e-4 * d);
  return !(
    last &&
    Math.abs(last.x - x) <= tolerance &&
    Math.abs(last.z - z) <= tolerance &&
    Math.abs(last.d - d) <= tolerance
  );
}
