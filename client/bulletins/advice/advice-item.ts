// The prose of a region's bulletin.
import type { AdviceFile, AdviceItem, AvalancheDayFile } from '../day-file.ts';
import { parseTs } from '../issue/validity.ts';
import { ratingBulletin } from '../region-bulletin.ts';

/** Only of the very issue that the day file gives the region, so it never speaks for another one. */
export function adviceItem(
  advice: AdviceFile | null | undefined,
  daily: AvalancheDayFile | null | undefined,
  regionId: string,
): AdviceItem | null {
  const bulletin = ratingBulletin(daily, regionId);
  const item = advice?.items?.[advice.regions?.[regionId] ?? -1];
  if (!bulletin || !item || item.src !== bulletin.src) return null;
  const published = parseTs(item.pub);
  return published !== null && published === parseTs(bulletin.pub) ? item : null;
}
