// How heights and snow are laid out in a line's profile.

/** Thickness of the profile's bars in CSS pixels. */
export const BAND_H = 14;

/** Metres between ticks. */
const TICK_STEPS = [25, 50, 100, 250, 500, 1000, 2000];
const FEWEST_TICKS = 2;
const MOST_TICKS = 6;

/** Whole metres, as close together as `maxN` of them allow. */
export function elevTicks(lo: number, hi: number, maxN = MOST_TICKS): number[] {
  if (!(hi > lo) || !Number.isFinite(lo + hi)) return [];
  const most = Math.min(MOST_TICKS, Math.max(FEWEST_TICKS, Math.floor(maxN)));
  let ticks: number[] = [];
  for (const step of TICK_STEPS) {
    ticks = [];
    for (let at = Math.ceil(lo / step) * step; at <= hi + 1e-9; at += step) ticks.push(at);
    if (ticks.length <= most) break;
  }
  return ticks;
}

/** Thinner snow counts only where there is no other. */
const THIN_SNOW_M = 0.01;

/**
 * Pixels a metre of snow, so that the snow, drawn inside the mountain, nowhere fills more than `share`
 * of its height; NaN without snow. `hPx` is the mountain's height at each sample, `now` and `then` are
 * the depths of two days, NaN where unknown.
 */
export function snowScale(
  hPx: ArrayLike<number>,
  now: ArrayLike<number>,
  then: ArrayLike<number>,
  { share = 0.8, minM = 0.05 } = {},
): number {
  const least = (fewestM: number) => {
    let scale = Number.POSITIVE_INFINITY;
    for (let i = 0; i < hPx.length; i++) {
      const topM = then[i] > now[i] || Number.isNaN(now[i]) ? then[i] : now[i];
      if (topM >= fewestM && hPx[i] >= 1) scale = Math.min(scale, (share * hPx[i]) / topM);
    }
    return scale;
  };
  const scale = [minM, THIN_SNOW_M].map(least).find(Number.isFinite);
  return scale ?? Number.NaN;
}
