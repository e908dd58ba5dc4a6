// The slopes on which somebody may stand whose position is not known exactly. Pure.
import type { SlopeAspect } from '../ground-questions.ts';

export interface SlopeRange {
  /** At the middle, in degrees, as are all. */
  readonly slope: number;
  readonly aspect: number;
  readonly min: number;
  readonly max: number;
}

/** Looks in eight directions, half way to the circle and on it. Null where the middle is not known. */
export function slopeRange(
  slopeAt: (x: number, z: number) => SlopeAspect | null,
  x: number,
  z: number,
  radiusM: number,
): SlopeRange | null {
  const middle = slopeAt(x, z);
  if (!middle) return null;
  const slopes = [middle.slope_deg];
  for (const share of [0.5, 1]) {
    for (let turn = 0; turn < 8; turn++) {
      const angle = (turn * Math.PI) / 4;
      const reachM = radiusM * share;
      const there = slopeAt(x + Math.cos(angle) * reachM, z + Math.sin(angle) * reachM);
      if (there) slopes.push(there.slope_deg);
    }
  }
  return {
    slope: middle.slope_deg,
    aspect: middle.aspect_deg,
    min: Math.min(...slopes),
    max: Math.max(...slopes),
  };
}
