// What the search finds of the network: its places and tours, each as a row.
import { normalizeSearchText } from '../../client/core/search-text.ts';
import { ENCYCLOPEDIA_IDS } from '../places/gazetteer.ts';
import { placeId } from './connections.ts';
import type { DrawnTour } from './finder-tables.ts';
import { placesOf } from './place-entries.ts';
import { tourId } from './tour-lines.ts';
import { areaAround, passedBy, shapeOf, startOf } from './tour-map.ts';

/**
 * Places and tours share these columns. Values are looked up by name, so their order in an object
 * is free, but a key that is not named here is dropped without a word.
 */
const FIELDS = [
  'id',
  'kind',
  'name',
  'terms',
  'lon',
  'lat',
  'ele',
  'wd',
  'start',
  'dest',
  'via',
  'area',
  'asc',
  'len',
  'traverse',
  'shape',
  'valley',
];

/**
 * Names are compared after normalizing, so a tour called like its top gives that term once.
 */
export const termsOf = (...names: readonly string[]): string =>
  [...new Set(names.map(normalizeSearchText))].join('|');

export function searchTable(tours: readonly DrawnTour[]) {
  const places = placesOf(tours)
    .filter(({ kind }) => kind !== 'fork')
    .map((place) => {
      const { kind, name, lon, lat } = place;
      // Places that are no tour's top get no height, and their cell ends up empty. Where several
      // tours share a top, the first one's height is used.
      const top = tours.find(({ tour }) => tour.top === place);
      const eleM = top ? Math.round(top.goalM) : null;
      const at = { id: placeId(place), kind, name, terms: termsOf(name), lon, lat, ele: eleM };
      return row({ ...at, wd: ENCYCLOPEDIA_IDS[name] });
    });
  const rows = tours.map((walked) => {
    const { tour, line, numbers } = walked;
    const start = startOf(tour);
    const shape = shapeOf(tour);
    // The position is the line's first point, which need not be the place named as the start.
    return row({
      id: tourId(walked),
      kind: 'tour',
      name: tour.name,
      lon: line[0][0],
      lat: line[0][1],
      terms: termsOf(tour.name, tour.top.name, start.name),
      start: placeId(start),
      dest: placeId(tour.top),
      via: passedBy(tour).map(placeId),
      area: placeId(areaAround(start)),
      asc: Math.round(numbers.upM),
      len: Math.round(numbers.lengthM),
      traverse: shape === 'multi_day',
      shape,
    });
  });
  return { fields: FIELDS, items: [...places, ...rows] };
}

/**
 * Missing, null and undefined values become an empty text, while 0 and false stay, so a tour that
 * is no traverse still says so.
 */
const row = (values: Readonly<Record<string, unknown>>) =>
  FIELDS.map((field) => values[field] ?? '');
