// The names that a larger world has beside the gazetteer's.
import { isDense } from '../made-up/cells.ts';
import type { Size } from '../made-up/size.ts';
import { diceOf, pick, spots, wholeBetween } from '../made-up/spots.ts';
import type { Ground } from '../stage.ts';
import type { SamplePlace } from './gazetteer.ts';

/** As often as maps name them. */
const KINDS =
  'peak peak peak peak peak peak peak village village village village village village village hut lake pass glacier valley town'.split(
    ' ',
  );
/** The share of all places that are at least so prominent. */
const TIERS = [0.01, 0.07, 0.3, 1];

export function madePlaces(size: Size, ground: Ground): SamplePlace[] {
  const dice = diceOf(11);
  const dense = spots(size, size.densePlaces, 12, isDense);
  const others = spots(size, size.places, 13, (middle) => !isDense(middle));
  return [...dense, ...others].map(({ at: [lon, lat], name }, i): SamplePlace => {
    const kind = pick(KINDS, dice);
    const chance = dice();
    const tier = 1 + TIERS.findIndex((share) => chance <= share);
    return {
      name,
      kind,
      lon,
      lat,
      ele: Math.round(ground.heightM(lon, lat)),
      tier,
      isInCore: i < dense.length,
      ...(kind === 'peak' && {
        prom: wholeBetween(20, 900, dice),
        iso_km: wholeBetween(2, 90, dice) / 10,
      }),
    };
  });
}
