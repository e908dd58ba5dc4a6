// Which bulletin the day file gives a region.
import type { AvalancheDayFile, Bulletin } from './day-file.ts';

export function bulletinOf(
  daily: AvalancheDayFile | null | undefined,
  regionId: string,
): Bulletin | undefined {
  const index = daily?.regions?.[regionId];
  return index === undefined ? undefined : daily?.bulletins?.[index];
}

/** The bulletin that may speak for the region's level: none of a service that did not answer. */
export function ratingBulletin(
  daily: AvalancheDayFile | null | undefined,
  regionId: string,
): Bulletin | undefined {
  const bulletin = bulletinOf(daily, regionId);
  return bulletin && daily?.coverage?.[bulletin.src]?.status === 'ok' ? bulletin : undefined;
}
