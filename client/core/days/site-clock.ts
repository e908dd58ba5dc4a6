// The site's time on a device whose own clock is wrong: then the page would call another day today.
import { daysBetween, isDay, viennaDay } from './vienna-clock.ts';

const DAY_MS = 86_400_000;

/** How far the device's clock is ahead, as far as the site's answers prove it. */
let aheadMs = 0;
/** The day that the site's forecast calls today. The real one may be later, where that is an old copy. */
let forecastDay: string | undefined;

/**
 * `deviceMs` is a time by the device's clock, in milliseconds since 1970 as the answer is. Of one that is past, `nowMs`
 * tells the present: the forecast's day says nothing of yesterday.
 */
export function siteMs(deviceMs: number, nowMs = deviceMs): number {
  const behind = isDay(forecastDay) ? daysBetween(viennaDay(nowMs - aheadMs), forecastDay) : 0;
  return deviceMs - aheadMs + DAY_MS * Math.max(0, behind);
}

/** In milliseconds since 1970, the earlier first. */
export type TimeSpan = readonly [fromMs: number, toMs: number];

/**
 * `asked`: when an answer was asked for and when it was read, by the device's clock. Hours may lie between, as on a
 * laptop that slept. `sent`: the times in which the site has sent it, by its own clock.
 */
export function setSiteClock(asked: TimeSpan, sent: TimeSpan): void {
  aheadMs = Math.max(0, asked[0] - sent[1]) + Math.min(0, asked[1] - sent[0]);
}

export function setForecastDay(today: string | undefined): void {
  forecastDay = today;
}
