// Tours that people have shared on the site, by how near they start. Pure.
import type { LonLat } from '../../geo/lon-lat.ts';
import { km } from './order.ts';

export interface SharedTour {
  readonly name: string;
  readonly slug: string;
  /** Null where nobody noted its start. */
  readonly at: LonLat | null;
}

export interface SharedTourNear extends SharedTour {
  /** Null where nobody knows. */
  readonly km: number | null;
}

/** Those that lie nowhere come last. Without a place to measure from, their order stays. */
export const nearestFirst = (tours: readonly SharedTour[], from: LonLat | null): SharedTourNear[] =>
  tours
    .map((tour) => ({ ...tour, km: from && tour.at && km(...from, ...tour.at) }))
    .sort((a, b) => (a.km ?? Number.POSITIVE_INFINITY) - (b.km ?? Number.POSITIVE_INFINITY) || 0);
