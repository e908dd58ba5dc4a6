// The square around the look point in which mountains cast shadows. Pure. It grows and moves in steps, so
// that a moving camera seldom needs another one.

/** Metres of the range's frame: the north-west corner and the side. */
export interface ShadowWindow {
  readonly x0: number;
  readonly z0: number;
  readonly S: number;
}

const LEAST_M = 12_000;
const MOST_M = 100_000;
/** Sides by the look point's distance. */
const SIDES = 2.5;
/** Steps of the corner, by the side. */
const STEPS = 16;

/** `distM` is the camera's distance to the look point. */
export function wantWindow(
  target: { readonly x: number; readonly z: number },
  distM: number,
): ShadowWindow {
  const leastM = Math.min(MOST_M, Math.max(LEAST_M, SIDES * distM));
  const halfOctaves = Math.ceil(Math.log(leastM / LEAST_M) / Math.log(Math.SQRT2) - 1e-9);
  const S = LEAST_M * Math.SQRT2 ** halfOctaves;
  const step = S / STEPS;
  const corner = (at: number) => step * Math.round(at / step) - S / 2;
  return { x0: corner(target.x), z0: corner(target.z), S };
}
