// Names that the page has from the start, for when a range's own file does not load.
import type { PlaceRow } from '../map/ports/places.ts';

/**
 * Longitude comes before latitude: Innsbruck's 11.3933 is degrees east, 47.2654 north. Swapped
 * values would still pass the type check, as both are numbers. The towns and the village carry 0
 * for `ele`; only peaks have a height.
 */
type Row = readonly [name: string, lon: number, lat: number, kind: string, ele: number];

const PLACES_FALLBACK: readonly Row[] = [
  ['Innsbruck', 11.3933, 47.2654, 'town', 0],
  ['Landeck', 10.5675, 47.1392, 'town', 0],
  ['Imst', 10.7392, 47.2397, 'town', 0],
  ['Sölden', 11.0057, 46.9654, 'town', 0],
  ['Obergurgl', 11.0268, 46.8702, 'village', 0],
  ['St. Anton', 10.2644, 47.1298, 'town', 0],
  ['Ischgl', 10.2912, 47.0121, 'town', 0],
  ['Neustift', 11.3119, 47.1107, 'town', 0],
  ['Mayrhofen', 11.8644, 47.1667, 'town', 0],
  ['Wildspitze', 10.8672, 46.8853, 'peak', 3768],
  ['Zugspitze', 10.9843, 47.4211, 'peak', 2962],
  ['Hoher Riffler', 10.3233, 47.0611, 'peak', 3168],
  ['Habicht', 11.2531, 47.0372, 'peak', 3277],
  ['Olperer', 11.6436, 47.0381, 'peak', 3476],
];

/** Known far and wide, so they name the ground where no list does. */
const PLACES_EXTRA: readonly Row[] = [
  ['Davos', 9.8362, 46.8027, 'town', 0],
  ['Piz Buin', 10.1189, 46.8442, 'peak', 3312],
  ['Zermatt', 7.7491, 46.0207, 'town', 0],
  ['Chamonix', 6.8694, 45.9237, 'town', 0],
  ['Cortina', 12.1357, 46.5405, 'town', 0],
  ['Andorra', 1.5218, 42.5063, 'town', 0],
  ['Vielha', 0.7958, 42.7009, 'town', 0],
  ['Formigal', -0.3747, 42.7751, 'town', 0],
];

/**
 * The tier hangs on the kind alone: Wildspitze, a peak, gets 1, while Innsbruck and the village
 * Obergurgl both get 2.
 */
const placeRow = ([name, lon, lat, kind, ele]: Row): PlaceRow => ({
  name,
  lon,
  lat,
  kind,
  ele,
  tier: kind === 'peak' ? 1 : 2,
});

export const extraPlaces: readonly PlaceRow[] = PLACES_EXTRA.map(placeRow);

/**
 * Each call makes a new array with new rows for the first list, but the extra rows in it are the
 * same objects that `extraPlaces` holds, so a change to one of those shows everywhere.
 */
export const fallbackPlaces = (): PlaceRow[] => [...PLACES_FALLBACK.map(placeRow), ...extraPlaces];
