// Tours as the search lists them: those that people have shared, and the reader's own. Pure.
import { asText, isNumber, isRecord, listOf } from '../../core/foreign-json.ts';
import { normalizeSearchText } from '../../core/search-text.ts';
import type { SharedTour } from '../../finder/core/shared-tours.ts';
import { regionOfLon } from '../../geo/regions.ts';
import type { SearchTourRow } from '../../places/search/tour-rows.ts';
import { legs } from '../../route/document/read.ts';
import type { TourDocument } from '../../route/document/types.ts';

export type TourRow = Omit<SearchTourRow, 'kind'>;

/** Where a tour stands in the list whose start nobody noted: above Innsbruck. */
const SOMEWHERE = { lon: 11.39, lat: 47.26 };

/** Null for what is no list. */
export function publishedRows(list: unknown): readonly TourRow[] | null {
  if (!Array.isArray(list)) return null;
  return listOf(list).flatMap((entry) => {
    const { slug, name, lon, lat } = isRecord(entry) ? entry : {};
    if (!asText(slug) || !asText(name)) return [];
    const words = asText(slug).replace(/[-_]+/g, ' ');
    const at =
      isNumber(lon) && isNumber(lat)
        ? { lon, lat, region: regionOfLon(lon) }
        : { ...SOMEWHERE, unplaced: true };
    return {
      ...at,
      slug: asText(slug),
      name: asText(name),
      terms: normalizeSearchText(`${asText(name)} ${words} published tour`),
      published: true,
    };
  });
}

/** For lists that do without a tour's place. */
export const asShared = (rows: readonly TourRow[]): SharedTour[] =>
  rows.map(({ name, slug = '', lon, lat, unplaced }) => ({
    name,
    slug,
    at: unplaced ? null : [lon, lat],
  }));

/** Those with a name and a way; of copies the first. */
export function ownRows(tours: readonly TourDocument[]): readonly TourRow[] {
  const seen = new Set<string>();
  return tours.flatMap((tour) => {
    const { id, title } = tour.velmora;
    const name = asText(title).trim();
    const start = legs(tour)[0]?.geometry.coordinates[0];
    if (!name || !start || seen.has(id)) return [];
    seen.add(id);
    const [lon, lat] = start;
    return { id, name, terms: normalizeSearchText(name), lon, lat, region: regionOfLon(lon) };
  });
}
