// The places that can be searched for: each range's own and the rest of it, read when the search first
// needs them. One range's missing file holds up no other.
import { normalizeSearchText } from '../../core/search-text.ts';
import { REGIONS, type RegionId } from '../../geo/regions.ts';
import type { PlaceSearch } from '../../map/ports/place-navigation.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import { fallbackPlaces } from '../fallback-places.ts';
import { mapSearchRows } from './place-table.ts';
import type { RangeFiles, ReadFile } from './range-files.ts';

interface RegionIndex {
  readonly rows: readonly PlaceRow[];
  /** Every file has been read. */
  readonly complete: boolean;
  readonly p: Promise<readonly PlaceRow[]> | null;
}

const NOTHING: RegionIndex = { rows: [], complete: false, p: null };
const IDS = Object.keys(REGIONS) as RegionId[];

export interface SearchIndexParts {
  readonly files: RangeFiles;
  readonly read: ReadFile;
  /** The site's root. */
  readonly root: string;
  /** Asked each time. */
  search(): Pick<PlaceSearch, 'setRegion' | 'setRegionIndex'>;
  /** The range on the screen. */
  region(): RegionId | undefined;
}

export interface SearchIndex {
  /**
   * All rows known by then, those of `region` at least. `all` waits for the other ranges, which else come
   * in the background.
   */
  loadSearchIndex(options: { all?: boolean; region: RegionId }): Promise<readonly PlaceRow[]>;
  /** No place is missing: a name without a match has none. */
  isComplete(): boolean;
}

/** A range's places before its files come, or without them. */
export const lastResort = (rows: readonly PlaceRow[] | null, region: RegionId): PlaceRow[] =>
  (rows ?? fallbackPlaces()).map((row) => ({
    ...row,
    terms: row.terms || normalizeSearchText(row.name),
    region: row.region ?? region,
  }));

export function createSearchIndex(parts: SearchIndexParts): SearchIndex {
  const { files, read, root } = parts;
  const regionIndex = new Map<RegionId, RegionIndex>();
  /** Of the search files, which need not be read again when something else was missing. */
  const rest = new Map<RegionId, readonly PlaceRow[]>();
  /** Rows that the search box has been given. */
  const pushed = new Map<RegionId, readonly PlaceRow[]>();
  let listed: readonly PlaceRow[] = [];

  async function load(id: RegionId): Promise<readonly PlaceRow[]> {
    const orNull = <Answer>(reading: Promise<Answer>, what: string) =>
      reading.catch((error: unknown) => {
        console.warn(`the ${id} ${what} did not load`, error);
        return null;
      });
    const [base, file] = await Promise.all([
      orNull(files.fetchRegionBase(id), 'place index'),
      rest.has(id)
        ? null
        : orNull(read(`${root}/${REGIONS[id].places.search}`, 'places'), 'search file'),
    ]);
    if (file !== null) rest.set(id, mapSearchRows(file, id));
    const rows = [...(base ?? []), ...(rest.get(id) ?? [])];
    const complete = files.isWhole(id) && rest.has(id);
    regionIndex.set(id, { rows, complete, p: null });
    return rows;
  }

  async function loadRegionIndex(id: RegionId): Promise<readonly PlaceRow[]> {
    const entry = regionIndex.get(id) ?? NOTHING;
    if (entry.p) return entry.p;
    if (entry.complete) return entry.rows;
    const p = load(id).catch((error: unknown) => {
      regionIndex.delete(id);
      throw error;
    });
    regionIndex.set(id, { ...entry, p });
    return p;
  }

  function push(id: RegionId, rows: readonly PlaceRow[]): void {
    if (!rows.length || pushed.get(id) === rows) return;
    pushed.set(id, rows);
    parts.search().setRegionIndex(id, rows);
    listed = [...pushed.values()].flat();
  }

  const loadOther = (id: RegionId) =>
    loadRegionIndex(id)
      .then((rows) => push(id, rows))
      .catch((error: unknown) => console.warn(`the ${id} search index did not load`, error));

  return {
    async loadSearchIndex({ all, region }) {
      const rows = await loadRegionIndex(region).catch((error: unknown) => {
        console.warn('place search index unavailable', error);
        return [];
      });
      // Another range may have come onto the screen meanwhile.
      parts.search().setRegion(parts.region() ?? region);
      push(region, rows.length || pushed.has(region) ? rows : lastResort(null, region));
      const others = Promise.all(IDS.filter((id) => id !== region).map(loadOther));
      if (all) await others;
      return listed;
    },

    isComplete: () => IDS.every((id) => regionIndex.get(id)?.complete),
  };
}
