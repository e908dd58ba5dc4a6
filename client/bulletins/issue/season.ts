// An avalanche season runs from July to June. Nothing of one speaks for a day of another.
import { isDay } from '../../core/days/vienna-clock.ts';

const SEASON_START_MONTH = 7;

/** The year in which the day's season began; null for what is no day. */
export function seasonOf(day: unknown): number | null {
  if (!isDay(day)) return null;
  const [year, month] = day.split('-').map(Number);
  return month < SEASON_START_MONTH ? year - 1 : year;
}

export function sameSeason(a: unknown, b: unknown): boolean {
  const season = seasonOf(a);
  return season !== null && season === seasonOf(b);
}
