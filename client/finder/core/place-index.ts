// The places that tours start from, pass or lead to, for the finder's search. Pure.
import { normalizeSearchText } from '../../core/search-text.ts';
import { placesOf } from './filters.ts';
import type { FinderPlace, PlaceKind } from './finder-filter.ts';
import type { FinderTour, TourId } from './finder-tour.ts';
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

interface CountedPlace extends IndexedPlace {
  name: string;
  folded: string;
  n: number;
}

/** The most visited first. */
export function placeIndex(tours: readonly FinderTour[]): readonly IndexedPlace[] {
  const listed = tours.filter((tour) => !isHiddenTraverse(tour));
  const known: Readonly<Record<PlaceKind, Map<TourId, CountedPlace>>> = {
    area: new Map(),
    start: new Map(),
    hut: new Map(),
    dest: new Map(),
  };
  /** Those with a name. */
  const places: CountedPlace[] = [];
  for (const tour of listed) {
    for (const kind of KINDS) {
      const id = tour[kind];
      if (!id) continue;
      let place = known[kind].get(id);
      if (!place) {
        place = { kind, id, name: '', folded: '', n: 0 };
        known[kind].set(id, place);
      }
      if (kind !== 'hut') place.n++;
      const name = tour[`${kind}_n`];
      if (place.name || !name) continue;
      place.name = name;
      place.folded = normalizeSearchText(name);
      places.push(place);
    }
  }
  // Tours also pass huts, and start and end there.
  for (const tour of listed) {
    for (const id of new Set(placesOf(tour, 'hut'))) {
      const hut = id && known.hut.get(id);
      if (hut) hut.n++;
    }
  }
  return places.sort((a, b) => b.n - a.n || Number(a.name > b.name) - Number(a.name < b.name));
}
