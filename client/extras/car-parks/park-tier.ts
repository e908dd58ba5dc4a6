// How much a car park matters to somebody who comes to ski. Pure.
import { type ParkingRecord, PK } from '../roads/road-tile.ts';

/** 1 is the most important. */
export type Tier = 1 | 2 | 3;

export function parkTier({ flags, cap, ac, name }: ParkingRecord): Tier {
  const isLarge = cap >= 150 || ac >= 4;
  const isKnownDeck = flags & PK.MULTI && (name || cap >= 50);
  if (flags & (PK.PR | PK.LIFT) || isLarge || isKnownDeck) return 1;
  return name || cap >= 40 || ac >= 3 || flags & PK.TRAIL ? 2 : 3;
}

/** Nothing but a better tier beats a tier. */
export function parkScore(park: ParkingRecord): number {
  const { flags, cap, ac, name } = park;
  return (
    1000 * (4 - parkTier(park)) +
    (flags & PK.PR ? 400 : 0) +
    (flags & PK.LIFT ? 300 : 0) +
    (flags & PK.TRAIL ? 150 : 0) +
    Math.min(cap, 140) +
    8 * ac +
    (name ? 4 : 0)
  );
}
