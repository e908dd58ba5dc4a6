// What the search box lists for a text: places, then tours at the first of them and tours of that name.
import { compareNames } from './order.ts';
import { rankScored } from './rank.ts';
import { MATCH } from './text-score.ts';
import type { SearchPlaceRow, SearchTourRow } from './tour-rows.ts';

const PLACES_MAX = 12;
const GRAPH_TOUR_MAX = 12;

/** 0 starts at the place, 1 leads to it, 2 passes it, -1 stays away. */
function relation({ start, dest, via }: SearchTourRow, place: string): number {
  if (start === place) return 0;
  if (dest === place) return 1;
  return via?.includes(place) ? 2 : -1;
}

function toursAt(tours: readonly SearchTourRow[], place: string): SearchTourRow[] {
  const touching = tours
    .map((tour) => ({ tour, near: relation(tour, place) }))
    .filter(({ near }) => near >= 0);
  touching.sort((a, b) => a.near - b.near || compareNames(a.tour, b.tour));
  return touching.map(({ tour }) => tour);
}

export function rankBlocks(
  places: readonly (SearchPlaceRow & { readonly id?: string })[],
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
  const found = rankScored(places, query, limit, slack, true);
  const named = rankScored(tours, query, tourMax);
  // Places that only resemble the text are no answer beside a tour of that very name.
  const isAlike = (found[0]?.s ?? 0) >= MATCH.typos;
  if (isAlike && (isAnswered || named.length > 0)) return { places: [], tours: named };
  const top = found[0]?.item;
  const id = top?.gid ?? top?.id;
  const listed = new Set(id ? toursAt(tours, id) : []);
  for (const { item } of named) listed.add(item);
  return { places: found, tours: [...listed].slice(0, tourMax).map((item) => ({ item })) };
}
