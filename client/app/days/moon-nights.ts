// Nights of full moon, each under the date of its evening.
import { moonIllumination } from '../../core/days/moon.ts';
import { advanceDay, viennaDay, viennaInstant } from '../../core/days/vienna-clock.ts';

const EVENING_MIN = 22 * 60;
/** Until then a night belongs to the evening before. */
const NIGHT_ENDS_MS = 10 * 3_600_000;
const LUNATION_DAYS = 31;

const fmCache = new Map<string, number>();

/** The lit share of the moon's disc at 22:00. */
function moonAt22(iso: string): number {
  let fraction = fmCache.get(iso);
  if (fraction === undefined) {
    fraction = moonIllumination(viennaInstant(iso, EVENING_MIN)).fraction;
    fmCache.set(iso, fraction);
  }
  return fraction;
}

/** One night a month. */
export function fullMoonNight(iso: string): boolean {
  const fraction = moonAt22(iso);
  return (
    fraction >= 0.9 &&
    fraction >= moonAt22(advanceDay(iso, -1)) &&
    fraction > moonAt22(advanceDay(iso, 1))
  );
}

/** The running night counts too. */
export function nextFullMoonNight(nowMs: number): string | undefined {
  const tonight = viennaDay(nowMs - NIGHT_ENDS_MS);
  for (let days = 0; days <= LUNATION_DAYS; days++) {
    const night = advanceDay(tonight, days);
    if (fullMoonNight(night)) return night;
  }
  return undefined;
}
