// Tells listed places apart that share name and kind, by a town or village near each. Pure.
import { normalizeSearchText } from '../../core/search-text.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import { kmBetween } from '../files/place-table.ts';
import { placeKind } from './result-words.ts';
import { isTown, type SearchResult } from './tour-rows.ts';

/** Farther away, the nearest one is among files that are still to come. */
const NEAR_KM = 40;

const madeFor = new WeakMap<readonly PlaceRow[], readonly PlaceRow[]>();

/** Made once for each list. */
function townsOf(places: readonly PlaceRow[]): readonly PlaceRow[] {
  let towns = madeFor.get(places);
  if (!towns) {
    towns = places.filter(isTown);
    madeFor.set(places, towns);
  }
  return towns;
}

/** The nearest one of another name; empty where none is near. */
function townNear(place: PlaceRow, towns: readonly PlaceRow[]): string {
  const own = normalizeSearchText(place.name);
  let nearest = '';
  let nearestKm = NEAR_KM;
  for (const town of towns) {
    const km = kmBetween(town, place);
    if (!(km < nearestKm) || normalizeSearchText(town.name) === own) continue;
    nearest = town.name;
    nearestKm = km;
  }
  return nearest;
}

/** By listed place; a name that is there once is left out. */
export function townsOfNamesakes(
  listed: readonly PlaceRow[],
  places: readonly PlaceRow[],
): ReadonlyMap<SearchResult, string> {
  const looks = listed.map(({ name, kind }) => `${normalizeSearchText(name)}|${placeKind(kind)}`);
  const isAlike = (look: string) => looks.indexOf(look) !== looks.lastIndexOf(look);
  const namesakes = listed.filter((_, i) => isAlike(looks[i]!));
  return new Map<SearchResult, string>(
    namesakes.map((row) => [row, townNear(row, townsOf(places))]),
  );
}
