// Where the sample's skiers leave their cars: below lifts, where tours begin, and in the towns.
import { PK } from '../../client/extras/roads/road-tile.ts';
import { metresPerLon } from '../../client/geo/frame.ts';
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { METRES_PER_DEGREE } from '../ground/grid.ts';
import { SKI_AREA_MAPS } from '../pistes/piste-map.ts';
import { positionOf, TOUR_PLACES } from '../tours/tour-map.ts';

export interface CarPark {
  readonly at: LonLat;
  /** Bits of `PK`. */
  readonly flags: number;
  readonly spaces: number;
  /** How large its ground is, 0 to 4. */
  readonly size: number;
  readonly name?: string;
  readonly near?: string;
}

const BESIDE_M = 90;
/**
 * 90 metres east and 90 metres south. A degree of longitude shrinks towards the pole, hence the
 * divisor that depends on latitude.
 */
const beside = ([lon, lat]: LonLat): LonLat => [
  lon + BESIDE_M / metresPerLon(lat),
  lat - BESIDE_M / METRES_PER_DEGREE,
];

const BIG_LIFTS = ['gondola', 'cable_car', 'funicular'];

/**
 * The index counts an area's big lifts after the filter, so the first of them has the largest car
 * park, with a fee, and the others are free. Spaces run from 300 to 1200: an id that leaves 3 when
 * divided by 7 gives 750.
 */
const atLifts = SKI_AREA_MAPS.flatMap(({ lifts }) =>
  lifts
    .filter(({ kind }) => BIG_LIFTS.includes(kind))
    .map(({ name, pieces: [{ id, stations }] }, i): CarPark => {
      const at = beside([stations[0].lon, stations[0].lat]);
      const flags = PK.LIFT | (i ? PK.FREE : PK.FEE);
      return { at, flags, spaces: 300 + (id % 7) * 150, size: i ? 3 : 4, near: name };
    }),
);

/**
 * Flags, spaces and sizes go by the position in the list, so a new parking place in the middle
 * changes those after it.
 */
const atTrailheads = [...TOUR_PLACES.values()]
  .filter(({ kind }) => kind === 'parking')
  .map(({ name, lon, lat }, i): CarPark => {
    const [east, north] = beside([lon, lat]);
    const flags = PK.TRAIL | [PK.FREE, PK.FEE, PK.LIMITED][i % 3];
    // Every fourth, from the first on, has 0; the others have 20 to 80, as 35 for index 1.
    const spaces = i % 4 ? 20 + 15 * (i % 5) : 0;
    // Mirrors the shifted point, so these lie 90 metres west and north, on the other side from
    // those at lifts.
    return { at: [2 * lon - east, 2 * lat - north], flags, spaces, size: i % 3, name };
  });

const IN_TOWNS: readonly CarPark[] = [
  { at: positionOf('Steinach'), flags: PK.PR | PK.FREE, spaces: 180, size: 2, name: 'Bahnhof' },
  { at: positionOf('Sterzing'), flags: PK.UNDER | PK.FEE, spaces: 240, size: 2 },
  { at: positionOf('Luchon'), flags: PK.MULTI | PK.FEE, spaces: 310, size: 2 },
  // No road was mapped anywhere near.
  { at: positionOf('Feichten'), flags: PK.FREE, spaces: 40, size: 1, name: 'Feichten' },
];

export const CAR_PARKS: readonly CarPark[] = [...atLifts, ...atTrailheads, ...IN_TOWNS];
