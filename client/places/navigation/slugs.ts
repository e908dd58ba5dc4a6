// Which place an address means, and how a place is written into one. A slug is a search text: its place is
// the first result, and what would lead elsewhere is told apart by kind, then by position.
import { slugFromPath, slugText } from '../../core/address/place-slug.ts';
import { normalizeSearchText } from '../../core/search-text.ts';
import type { PlaceRow, SlugResolution } from '../../map/ports/places.ts';
import { kmBetween } from '../files/place-table.ts';
import { firstOf } from '../search/order.ts';
import { rankScored } from '../search/rank.ts';
import { rowsByName } from '../search/rows-by-name.ts';
import { MATCH } from '../search/text-score.ts';

const KIND_WORDS: ReadonlySet<string> = new Set(
  'peak ski town village hut glacier valley pass lake place'.split(' '),
);
const SUFFIX = /~([a-z0-9]{3,6})$/i;
const HASH_LEN = 4;
const FINE_HASH_LEN = 6;
const SHORTEST = 2;
const SUGGESTIONS = 3;

/** As far as two sources put one place apart. */
const SAME_PLACE_KM = 3;
const SAME_DEG = 0.00001;

type Point = Pick<PlaceRow, 'lat' | 'lon'>;

const hash = ({ lat, lon }: Point, cellsPerDegree: number, factor: number, length: number) => {
  const cell =
    Math.round((lat + 90) * cellsPerDegree) * factor + Math.round((lon + 180) * cellsPerDegree);
  return (cell % 36 ** length).toString(36).padStart(length, '0');
};

/** Of a cell of 0.01°. */
export const coordHash = (place: Point) => hash(place, 100, 36_007, HASH_LEN);

/** Of a cell of 0.0001°, about 11 m. */
export const coordHashFine = (place: Point) => hash(place, 10_000, 3_600_007, FINE_HASH_LEN);

export function parseSlug(raw: string) {
  const suffix = SUFFIX.exec(raw);
  const q = normalizeSearchText(suffix ? raw.slice(0, suffix.index) : raw);
  const words = q.split(' ');
  const last = words.at(-1) ?? '';
  const kind = words.length > 1 && KIND_WORDS.has(last) ? last : null;
  const base = kind ? words.slice(0, -1).join(' ') : q;
  return { q, base, kind, hash: suffix?.[1]?.toLowerCase() ?? null };
}

const answers = (place: Point, suffix: string) =>
  suffix === (suffix.length === HASH_LEN ? coordHash(place) : coordHashFine(place));

/**
 * `isComplete` false: some places could not be read, so that a resembling name would often be the wrong
 * place.
 */
export function resolvePlace(
  rows: readonly PlaceRow[],
  raw: string,
  { suggest = SUGGESTIONS, isComplete = true } = {},
): SlugResolution {
  const { q, base, kind, hash: suffix } = parseSlug(raw);
  if (q.length < SHORTEST || rows.length === 0) return { place: null, suggestions: [] };
  if (kind || suffix) {
    const meant = (rowsByName(rows).get(base) ?? []).filter(
      (row) => (!kind || row.kind === kind) && (!suffix || answers(row, suffix)),
    );
    const [first] = firstOf(
      meant.map((item) => ({ item, s: 0, lead: false })),
      1,
    );
    if (first) return { place: first.item, suggestions: [] };
  }
  const [best] = rankScored(rows, q, 1);
  if (best && (isComplete || best.s < MATCH.typos)) return { place: best.item, suggestions: [] };
  const near = suggest > 0 && !best ? rankScored(rows, q, suggest, 1) : [];
  return { place: null, suggestions: near.map(({ item }) => item) };
}

const isSame = (a: PlaceRow, b: PlaceRow | null) =>
  a === b ||
  (b !== null &&
    a.name === b.name &&
    a.kind === b.kind &&
    Math.abs(a.lat - b.lat) < SAME_DEG &&
    Math.abs(a.lon - b.lon) < SAME_DEG);

/** The shortest form that leads back to the place. */
export function slugOf(place: PlaceRow, rows: readonly PlaceRow[]): string {
  const name = slugText(place.name);
  if (!name) return `${place.kind || 'place'}~${coordHash(place)}`;
  if (rows.length === 0) return name;
  const leadsBack = (slug: string) => isSame(place, resolvePlace(rows, slug, { suggest: 0 }).place);
  // The site's own pages keep their names.
  if (slugFromPath(`/${name}`) !== null && leadsBack(name)) return name;
  const withKind = `${name}-${place.kind}`;
  if (leadsBack(withKind)) return withKind;
  const withCell = `${withKind}~${coordHash(place)}`;
  return leadsBack(withCell) ? withCell : `${withKind}~${coordHashFine(place)}`;
}

/** The row that stands for a place known from elsewhere, such as a hut's sign on the map. */
export function findInIndex(
  rows: readonly PlaceRow[],
  place: Point & { readonly name: string; readonly kind?: string },
): PlaceRow | null {
  const { name, kind } = place;
  const key = normalizeSearchText(name);
  let nearest: PlaceRow | null = null;
  let nearestKm = SAME_PLACE_KM;
  for (const row of (key && rowsByName(rows).get(key)) || []) {
    const km = kmBetween(row, place);
    if ((kind && row.kind !== kind) || !(km < nearestKm)) continue;
    nearest = row;
    nearestKm = km;
  }
  return nearest;
}
