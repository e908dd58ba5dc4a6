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
import {
  answers,
  coordHash,
  coordHashFine,
  isFine,
  type Point,
  pointsOf,
} from './position-suffix.ts';

const KIND_WORDS: ReadonlySet<string> = new Set(
  'peak ski town village hut glacier valley pass lake place'.split(' '),
);
const SUFFIX = /~([a-z0-9]{3,6})$/i;
const SHORTEST = 2;
const SUGGESTIONS = 3;

/** As far as two sources put one place apart. */
const SAME_PLACE_KM = 3;
const SAME_DEG = 0.00001;

function parseSlug(raw: string) {
  const suffix = SUFFIX.exec(raw);
  const q = normalizeSearchText(suffix ? raw.slice(0, suffix.index) : raw);
  const words = q.split(' ');
  const last = words.at(-1) ?? '';
  const kind = words.length > 1 && KIND_WORDS.has(last) ? last : null;
  const base = kind ? words.slice(0, -1).join(' ') : q;
  return { q, base, kind, hash: suffix?.[1]?.toLowerCase() ?? null };
}

/** Those that lie where the suffix says, or the one close by: two lists may put a place a little apart. */
function placedAt(rows: readonly PlaceRow[], suffix: string): readonly PlaceRow[] {
  const exact = rows.filter((row) => answers(row, suffix));
  if (exact.length || !isFine(suffix) || !rows.length) return exact;
  const points = pointsOf(suffix);
  const kmAway = (row: PlaceRow) => Math.min(...points.map((point) => kmBetween(row, point)));
  return rows
    .map((row) => ({ row, km: kmAway(row) }))
    .filter(({ km }) => km < SAME_PLACE_KM)
    .sort((a, b) => a.km - b.km)
    .slice(0, 1)
    .map(({ row }) => row);
}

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
    const named = (rowsByName(rows).get(base) ?? []).filter((row) => !kind || row.kind === kind);
    const meant = suffix ? placedAt(named, suffix) : named;
    const [first] = firstOf(
      meant.map((item) => ({ item, s: 0, lead: false })),
      1,
    );
    if (first) return { place: first.item, suggestions: [] };
  }
  // A namesake in another valley is not the place.
  const isElsewhere = isFine(suffix) || (suffix !== null && !isComplete);
  const [best] = isElsewhere ? [] : rankScored(rows, q, 1, 0, true);
  if (best && (isComplete || best.s < MATCH.typos)) return { place: best.item, suggestions: [] };
  const near = suggest > 0 && !best ? rankScored(rows, suffix ? base : q, suggest, 1, true) : [];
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

/** The form that needs no other rows. Null for a place that can't be named in an address. */
export function pinnedSlug(place: Point & Pick<PlaceRow, 'name' | 'kind'>): string | null {
  const name = slugText(place.name);
  if (!name || !KIND_WORDS.has(place.kind)) return null;
  return `${name}-${place.kind}~${coordHashFine(place)}`;
}

/** Where the hut may lie that a slug means; none for a slug of another kind. */
export function hutPoints(slug: string): readonly Point[] {
  const { kind, hash: suffix } = parseSlug(slug);
  return kind === 'hut' && suffix && isFine(suffix) ? pointsOf(suffix) : [];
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
