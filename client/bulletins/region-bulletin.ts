// Which bulletin speaks for a region, and when it ends.
import type { AvalancheDayFile, Bulletin } from './day-file.ts';
import { parseTs } from './issue/validity.ts';

/** None of a service that did not answer, though the day file may still hold what it said before. */
export function ratingBulletin(
  daily: AvalancheDayFile | null | undefined,
  regionId: string,
): Bulletin | undefined {
  const bulletin = daily?.bulletins?.[daily.regions?.[regionId] ?? -1];
  return bulletin && daily?.coverage?.[bulletin.src]?.status === 'ok' ? bulletin : undefined;
}

const statedTime = (...times: readonly (string | undefined)[]): string | null =>
  times.find((time) => parseTs(time) !== null) ?? null;

/** When a bulletin ends by its own word, or else by its service's: an ISO date-time, null where neither tells. */
export const endOf = (daily: AvalancheDayFile, { src, to }: Bulletin): string | null =>
  statedTime(to, daily.coverage?.[src]?.to);

/** And when it was published. */
export const publicationOf = (daily: AvalancheDayFile, { src, pub }: Bulletin): string | null =>
  statedTime(pub, daily.coverage?.[src]?.published);
