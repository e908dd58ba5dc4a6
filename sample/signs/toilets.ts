// Public toilets of the sample: where lifts start, at stations and at the ends of valleys.
import { WC } from '../../client/extras/toilets/toilet-tile.ts';
import type { LonLat } from '../../client/geo/lon-lat.ts';
import type { Size } from '../made-up/size.ts';
import { spots } from '../made-up/spots.ts';
import { SKI_AREA_MAPS } from '../pistes/piste-map.ts';
import { SKI_AREAS } from '../places/ski-areas.ts';
import { positionOf } from '../tours/tour-map.ts';

/**
 * Gathers the toilets of the sample from two sources: stations of larger lifts in the ski areas,
 * and a handwritten list of places in the valleys. Both are moved a little off their landmark and
 * joined once, when the module loads. `madeToilets` then goes round that list to furnish as many
 * further places as the size asks for.
 */
export interface Toilet {
  readonly at: LonLat;
  /** Bits of `WC`. */
  readonly flags: number;
  readonly name?: string;
  readonly operator?: string;
  readonly hours?: string;
  readonly skiArea?: string;
}

/**
 * The shift is to the west and north, at 47 degrees about 45 m and 33 m, so the toilet's sign does
 * not lie on the station's own point.
 */
const beside = ([lon, lat]: LonLat): LonLat => [lon - 0.0006, lat + 0.0003];

/**
 * Takes the first two stations of a lift's first piece. The first gets `WC_YES` and opening hours,
 * the second neither; every second lift of an area, counted after the filter, has `BLDG`.
 */
const inSkiAreas = SKI_AREA_MAPS.flatMap(({ sid, lifts }) =>
  lifts
    .filter(({ kind }) => ['gondola', 'cable_car', 'funicular'].includes(kind))
    .flatMap(({ pieces: [{ stations }] }, i): Toilet[] =>
      stations.slice(0, 2).map(({ lon, lat }, end) => ({
        at: beside([lon, lat]),
        flags: WC.SKI | WC.FREE | (end ? 0 : WC.WC_YES) | (i % 2 ? WC.BLDG : 0),
        skiArea: SKI_AREAS.find((area) => area.sid === sid)?.name,
        hours: end ? undefined : '08:00-16:30',
      })),
    ),
);

const IN_VALLEYS: readonly Toilet[] = [
  {
    at: beside(positionOf('Steinach')),
    flags: WC.FEE | WC.WC_YES,
    name: 'Bahnhof Steinach in Tirol',
    operator: 'ÖBB-Infrastruktur',
    hours: '05:00-23:30',
  },
  { at: beside(positionOf('Vent')), flags: WC.FREE | WC.BLDG, operator: 'Gemeinde Sölden' },
  { at: beside(positionOf('Obergurgl')), flags: WC.FREE | WC.WC_LIM },
  { at: beside(positionOf('Ranalt')), flags: 0 },
  { at: beside(positionOf('Mittelberg')), flags: WC.BLDG },
  { at: beside(positionOf('Gries im Sulztal')), flags: WC.WC_NO },
  { at: beside(positionOf('Hospital de Benasque')), flags: WC.FREE, hours: 'Jun-Sep' },
];

export const TOILETS: readonly Toilet[] = [...inSkiAreas, ...IN_VALLEYS];

/**
 * `at` comes after the spread, or the borrowed toilet's position would win.
 */
export const madeToilets = (size: Size): Toilet[] =>
  spots(size, size.toilets, 2).map(({ at }, i) => ({ ...TOILETS[i % TOILETS.length], at }));
