// Which bulletin the day file gives a region, and when it ends.
import type { AvalancheDayFile, Bulletin } from './day-file.ts';
import { parseTs } from './issue/validity.ts';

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

/** When a bulletin ends by its own word, or else by its service's: an ISO date-time, null where neither tells. */
export const endOf = (daily: AvalancheDayFile, { src, to }: Bulletin): string | null =>
  [to, daily.coverage?.[src]?.to].find((time) => parseTs(time) !== null) ?? null;
