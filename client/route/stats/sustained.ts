// Angles that a line holds for a while: a single sample may be a boulder, or an error of the heights.

/** Metres over which an angle counts as held. */
const SUSTAIN_M = 40;

/** Over which people are told the steepest ground. */
export const STEEP_M = 20;

export interface Stretch {
  readonly deg: number;
  /** Index of the point that it begins with. */
  readonly from: number;
}

/** The steepest angle that is held over `minLen` metres. A stretch with an unknown angle says nothing. */
export function steepestStretch(
  angles: ArrayLike<number>,
  s: ArrayLike<number>,
  minLen = SUSTAIN_M,
): Stretch {
  const last = angles.length - 1;
  let best: Stretch = { deg: Number.NaN, from: 0 };
  if (last < 1) return best;
  for (let i = 0, j = 0; i <= last; i++) {
    while (j <= last && s[j]! - s[i]! < minLen) j++;
    if (j > last) break;
    let held = Infinity;
    for (let k = i; k <= j && !Number.isNaN(held); k++) held = Math.min(held, angles[k]!);
    if (!Number.isNaN(held) && !(held <= best.deg)) best = { deg: held, from: i };
  }
  if (!Number.isNaN(best.deg) || s[last]! - s[0]! >= minLen) return best;
  return { deg: Math.min(...Array.from(angles)), from: 0 };
}

export const sustained = (...asked: Parameters<typeof steepestStretch>): number =>
  steepestStretch(...asked).deg;
