// Whose word a region's danger is, and whether it still holds. Map, legend, cards, lists and tours all ask here, so
// that none of them takes an estimate, a preview or an ended bulletin for more than it is.
import type { AvalancheDayFile } from './day-file.ts';
import { regionRows } from './inputs/bulletin-inputs.ts';
import { endOf, publicationOf, ratingBulletin } from './region-bulletin.ts';

export interface RegionStanding {
  /** "estimate" is our own. */
  readonly by: 'service' | 'estimate' | 'nobody';
  /** The service told it the day before, and no more than the level. */
  readonly isPreview: boolean;
  /** When the service's bulletin was published, as an ISO date-time; null where it does not say. */
  readonly published: string | null;
  /** When it ends, as an ISO date-time; null where it does not say. */
  readonly until: string | null;
  readonly hasEnded: boolean;
}

/** The shown day's bulletins, and whether one that ends at an instant is over by the shown time. */
export interface DayInForce {
  readonly daily: AvalancheDayFile | null;
  hasEnded(isoTime: string | null | undefined): boolean;
}

export function regionStanding(day: DayInForce, regionId: string): RegionStanding {
  const { daily } = day;
  const [row] = regionRows(daily, regionId);
  const bulletin = ratingBulletin(daily, regionId);
  if (!daily || !row || row.src === 'estimate' || !bulletin) {
    const by = row ? 'estimate' : 'nobody';
    return { by, isPreview: false, published: null, until: null, hasEnded: false };
  }
  const until = endOf(daily, bulletin);
  return {
    by: 'service',
    isPreview: bulletin.outlook ?? false,
    published: publicationOf(daily, bulletin),
    until,
    hasEnded: day.hasEnded(until),
  };
}

/** All that stands in some regions. Many share a bulletin, which is asked about once. */
export function standingsIn(
  day: DayInForce,
  regionIds: Iterable<string>,
): readonly RegionStanding[] {
  const asked = new Map([...regionIds].map((id) => [ratingBulletin(day.daily, id) ?? id, id]));
  return [...asked.values()].map((id) => regionStanding(day, id));
}
