// What the search box lists for a text: places, then tours at the first of them and tours of that name.
import { normalizeSearchText } from '../../core/search-text.ts';
import { compareNames } from './order.ts';
import { rankScored } from './rank.ts';
import { MATCH } from './text-score.ts';
import type { SearchPlaceRow, SearchTourRow } from './tour-rows.ts';

const PLACES_MAX = 12;
const GRAPH_TOUR_MAX = 12;

/** 0 starts at the place, 1 leads to it, 2 passes it. */
function relation({ start, dest }: SearchTourRow, place: string): number {
  if (start === place) return 0;
  return dest === place ? 1 : 2;
}

type ToursByPlace = ReadonlyMap<string, ReadonlySet<SearchTourRow>>;

const madeFor = new WeakMap<readonly SearchTourRow[], ToursByPlace>();

/** Made once for each list. */
export function toursByPlace(tours: readonly SearchTourRow[]): ToursByPlace {
  const known = madeFor.get(tours);
  if (known) return known;
  const byPlace = new Map<string, Set<SearchTourRow>>();
  const add = (place: string | undefined, tour: SearchTourRow) => {
    if (!place) return;
    const there = byPlace.get(place);
    if (there) there.add(tour);
    else byPlace.set(place, new Set([tour]));
  };
  for (const tour of tours) {
    add(tour.start, tour);
    add(tour.dest, tour);
    for (const place of tour.via ?? []) add(place, tour);
  }
  madeFor.set(tours, byPlace);
  return byPlace;
}

const toursAt = (tours: readonly SearchTourRow[], place: string): SearchTourRow[] =>
  [...(toursByPlace(tours).get(place) ?? [])].sort(
    (a, b) => relation(a, place) - relation(b, place) || compareNames(a, b),
  );

export function rankBlocks(
  places: readonly SearchPlaceRow[],
  tours: readonly SearchTourRow[],
  query: string,
  {
    limit = PLACES_MAX,
    tourMax = GRAPH_TOUR_MAX,
    slack = 0,
    /** Something else bears the name that was typed. */
    isAnswered = false,
  } = {},
) {
  const found = rankScored(places, query, limit, slack);
  const named = rankScored(tours, query, tourMax);
  // Places that only resemble the text are no answer beside a tour of that very name.
  const isAlike = (found[0]?.s ?? 0) >= MATCH.typos;
  if (isAlike && (isAnswered || named.length > 0)) return { places: [], tours: named };
  // A hut's tours may start at the car park of its name.
  const names = found.map(({ item }) => normalizeSearchText(item.name));
  const id = found.find(({ item }, i) => item.gid && names[i] === names[0])?.item.gid;
  const listed = new Set(id ? toursAt(tours, id) : []);
  for (const { item } of named) listed.add(item);
  return { places: found, tours: [...listed].slice(0, tourMax).map((item) => ({ item })) };
}
