// Angles that a line holds for a while: a single sample may be a boulder, or an error of the heights.

/** Metres over which an angle counts as held. */
const SUSTAIN_M = 40;

/** The steepest angle that is held over `minLen` metres. A stretch with an unknown angle says nothing. */
export function sustained(
  angles: ArrayLike<number>,
  s: ArrayLike<number>,
  minLen = SUSTAIN_M,
): number {
  const last = angles.length - 1;
  if (last < 1) return Number.NaN;
  let best = Number.NaN;
  for (let i = 0, j = 0; i <= last; i++) {
    while (j <= last && s[j]! - s[i]! < minLen) j++;
    if (j > last) break;
    let held = Infinity;
    for (let k = i; k <= j && !Number.isNaN(held); k++) held = Math.min(held, angles[k]!);
    if (!Number.isNaN(held) && !(held <= best)) best = held;
  }
  if (!Number.isNaN(best) || s[last]! - s[0]! >= minLen) return best;
  return Math.min(...Array.from(angles));
}
