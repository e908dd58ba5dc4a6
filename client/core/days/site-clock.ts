// The site's time on a device whose own clock stands on another day: then the page would call another day today.
import { daysBetween, isDay, viennaDay } from './vienna-clock.ts';

const DAY_MS = 86_400_000;

/** How far the device's clock is ahead: as the site has told, and as its forecast shows too. */
let toldMs = 0;
let aheadMs = 0;

/** `deviceMs` is the device's time, in milliseconds since 1970 as the answer is. */
export const siteMs = (deviceMs: number): number => deviceMs - aheadMs;

export interface SiteTime {
  /** When the site has just answered, by its own clock; nothing where that is not told. */
  readonly sentMs?: number | undefined;
  /** The newest day that it has called today, which cannot lie ahead. */
  readonly today?: string | undefined;
}

export function setSiteClock(deviceMs: number, { sentMs, today }: SiteTime): void {
  if (sentMs !== undefined) {
    // An answer may have been on its way for long, so less than half a day tells nothing.
    toldMs = Math.abs(deviceMs - sentMs) > DAY_MS / 2 ? deviceMs - sentMs : 0;
  }
  const behind = isDay(today) ? daysBetween(viennaDay(deviceMs - toldMs), today) : 0;
  aheadMs = toldMs - DAY_MS * Math.max(0, behind);
}
