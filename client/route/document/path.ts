// Which legs are travelled on a variant: its own, and those that it shares with the main line. Some may be missing.
import type { LonLat } from '../../geo/lon-lat.ts';
import { distM } from '../line/distance.ts';
import { legs, variant } from './read.ts';
import type { TourDocument, TourLeg, TourVariant } from './types.ts';

/** `over`: fork and rejoin that the variant is to get. */
export function path(
  document: TourDocument,
  variantId = 'main',
  over: Pick<TourVariant, 'from' | 'to'> = {},
): TourLeg[] {
  const main = legs(document, 'main');
  if (variantId === 'main') return main;
  const chosen = variant(document, variantId);
  if (!chosen) return [];
  const { from, to } = { ...chosen, ...over };
  const fork = main.findIndex((leg) => leg.properties.to === from) + 1;
  const way = [...main.slice(0, fork), ...legs(document, variantId)];
  if (!to) return way;
  const after = main.slice(fork);
  if (to === from) return [...way, ...after];
  const rejoin = after.findIndex((leg) => leg.properties.from === to);
  return rejoin < 0 ? way : [...way, ...after.slice(rejoin)];
}

/** Where somebody stands who has travelled a leg. */
export const endOf = ({ geometry, properties }: TourLeg): LonLat =>
  geometry.coordinates.at(properties.back ? 0 : -1)!;

/** Ends of mapped or recorded stretches lie some metres apart. Farther, nobody knows the way between them. */
export const GAP_M = 100;

/** Measured, since a leg keeps its `break` when a variant leads over the gap. */
export const hasGaps = (way: readonly TourLeg[]): boolean =>
  way.some(({ geometry }, i) => {
    const before = way[i - 1];
    return before !== undefined && distM(...endOf(before), ...geometry.coordinates[0]) > GAP_M;
  });
