// When to start a descent so that most of it lies in the light when one gets there.
import { MOON_SEEN, type SunReading, type SunWeights, stepOf, sunAt } from './sun-colour.ts';
import type { SunGrid } from './sun-grid.ts';
import { SUNLIT, THICK_CLOUD } from './sun-words.ts';

/** Where one skis on the way down. */
export interface Descent extends SunWeights {
  /** Metres of each entry, and the minutes after the start at which it is reached. */
  readonly wt: ArrayLike<number>;
  readonly arr: ArrayLike<number>;
  /** Minutes after the start at which the tour is over: it may go on to a hut. */
  readonly end?: number;
}

export interface BestStart {
  readonly minutes: number;
  /** Lit share of the descent. */
  readonly frac: number;
}

/** Shares this close to the best count as good. */
const AS_GOOD = 0.01;

/** Minutes of daylight that are left at the end, for what takes longer than planned. */
const TO_SPARE = 60;

const isSunlit = ({ el, d, c }: SunReading) => el > 0 && d > SUNLIT && !(c > THICK_CLOUD);
const isMoonlit = ({ el, m }: SunReading) => el <= 0 && m > MOON_SEEN;

/** `frac` is NaN for steps outside `lo` and `hi`, which are minutes of the grid, and where the tour ends too late in the day. */
export function bestStart(
  grid: SunGrid,
  { a, b, t, wt, arr, end = arr[wt.length - 1]! }: Descent,
  { lo = 0, hi = 1435, moon = false } = {},
): { frac: Float32Array; best: BestStart | null } {
  const { nT, stepMin } = grid;
  const frac = new Float32Array(nT).fill(Number.NaN);
  const isLit = moon ? isMoonlit : isSunlit;
  let length = 0;
  for (let i = 0; i < wt.length; i++) length += wt[i]!;
  if (!(length > 0)) return { frac, best: null };

  const readAt = (k: number, i: number) =>
    sunAt(grid, stepOf(grid, k * stepMin + arr[i]!), a[i]!, b[i]!, t[i]!);
  const isOverByDay = (k: number) =>
    grid.el[grid.n * stepOf(grid, k * stepMin + end + TO_SPARE)]! > 0;

  let top = 0;
  for (let k = Math.ceil(lo / stepMin); k < nT && k * stepMin <= hi; k++) {
    if (!moon && !isOverByDay(k)) continue;
    let lit = 0;
    for (let i = 0; i < wt.length; i++) {
      const seen = readAt(k, i);
      if (seen && isLit(seen)) lit += wt[i]!;
    }
    frac[k] = lit / length;
    top = Math.max(top, frac[k]!);
  }
  if (!(top > 0)) return { frac, best: null };

  // The middle of the first good stretch leaves room to start a little earlier or later.
  const isGood = (k: number) => frac[k]! >= top - AS_GOOD;
  const first = frac.findIndex((_, k) => isGood(k));
  let last = first;
  while (isGood(last + 1)) last++;
  const middle = Math.round((first + last) / 2);
  return { frac, best: { minutes: middle * stepMin, frac: frac[middle]! } };
}
