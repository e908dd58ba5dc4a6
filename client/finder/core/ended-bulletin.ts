// Whether a tour's danger level is of a bulletin that is over by now. Pure.
import type { IssueInForce } from '../../avalanche/day/shown-bulletin.ts';
import { regionAt } from '../../bulletins/danger/region-index.ts';
import { regionStanding } from '../../bulletins/region-standing.ts';
import type { FinderTour } from './finder-tour.ts';

/** Of the bulletins where the tour starts and leads to, as lists know no more of its line. */
export function hasEndedBulletin(
  issue: IssueInForce,
  { lon, lat, tlon, tlat }: Pick<FinderTour, 'lon' | 'lat' | 'tlon' | 'tlat'>,
): boolean {
  const regions = [
    regionAt(issue.regions, lon, lat),
    regionAt(issue.regions, tlon ?? lon, tlat ?? lat),
  ];
  return regions.some((region) => region && regionStanding(issue, region.id).hasEnded);
}
