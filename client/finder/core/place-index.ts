// The places that tours start from, pass or lead to, for the finder's search. Pure.
import { normalizeSearchText } from '../../core/search-text.ts';
import { placesOf } from './filters.ts';
import type { FinderPlace, PlaceKind } from './finder-filter.ts';
import type { FinderTour } from './finder-tour.ts';
import { isHiddenTraverse } from './tour-kinds.ts';

/** With their English names. */
export const PLACE_KINDS: Readonly<Record<PlaceKind, string>> = {
  area: 'Start area',
  start: 'Access point',
  hut: 'Hut',
  dest: 'Objective',
};

export interface IndexedPlace extends FinderPlace {
  /** The name as it is searched. */
  readonly folded: string;
  /** How many tours its list has, before the filters. */
  readonly n: number;
}

const KINDS = Object.keys(PLACE_KINDS) as readonly PlaceKind[];

/** The most visited first. */
export function placeIndex(tours: readonly FinderTour[]): IndexedPlace[] {
  const listed = tours.filter((tour) => !isHiddenTraverse(tour));
  const places = new Map<string, FinderPlace & { n: number }>();
  for (const tour of listed) {
    for (const kind of KINDS) {
      const id = tour[kind];
      const name = tour[`${kind}_n`];
      const key = `${kind}:${id}`;
      if (id && name && !places.has(key)) places.set(key, { kind, id, name, n: 0 });
    }
  }
  for (const tour of listed) {
    for (const kind of KINDS) {
      for (const id of new Set(placesOf(tour, kind))) {
        const place = places.get(`${kind}:${id}`);
        if (place) place.n++;
      }
    }
  }
  return Array.from(places.values(), (place) => ({
    ...place,
    folded: normalizeSearchText(place.name),
  })).sort((a, b) => b.n - a.n || Number(a.name > b.name) - Number(a.name < b.name));
}
