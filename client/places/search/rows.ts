// The rows that the search box looks through, kept by range: a range's files, its tour graph and its tours
// come at any time and in any order. Every change makes a new list, since what is known of a list is kept
// with it. What a copy adds stands before the row: tens of thousands of objects that grow are slow to make, and to
// compare.
import { normalizeSearchText } from '../../core/search-text.ts';
import type { RegionId } from '../../geo/regions.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import { rowsByName } from './rows-by-name.ts';
import { isTown, type SearchPlaceRow, type SearchTourRow } from './tour-rows.ts';

/** About 500 m: the graph's place and the row mean the same. */
const SAME_LAT_DEG = 0.005;
const SAME_LON_DEG = 0.007;

export interface GraphPlace extends PlaceRow {
  readonly id: string;
  /** Its graph's folder, where a range has several. */
  readonly graphRegion?: string;
}

type TourInput = Omit<SearchTourRow, 'kind'> & Partial<Pick<SearchTourRow, 'kind'>>;

const isWhole = (row: TourInput): row is SearchTourRow => row.kind !== undefined && !!row.region;

export interface TourGraph {
  readonly placeRows?: readonly GraphPlace[];
  readonly tourRows?: readonly TourInput[];
  /** Tours outside the graph's box. */
  readonly fallbackTours?: readonly TourInput[];
  /** The graph's folder; the range's own id without one. */
  readonly graphRegion?: string;
}

interface RangeGraph {
  readonly places: readonly GraphPlace[];
  readonly folder: string;
}

/** What the place files call the things that a graph has too. */
const FILED_KIND = new Map([
  ['summit', 'peak'],
  ['hut', 'hut'],
  ['pass', 'pass'],
  ['valley', 'valley'],
]);

/** Car parks, stops and the like stand for the town of their name: that is where its tours start. */
function isMeant(row: PlaceRow, place: GraphPlace): boolean {
  const filed = FILED_KIND.get(place.kind);
  return filed ? row.kind === filed : isTown(row);
}

/** Each place of a graph marks the first row that means it, or becomes a row of its own. */
function withGraphs(
  rows: readonly PlaceRow[],
  graphs: ReadonlyMap<RegionId, RangeGraph>,
): readonly SearchPlaceRow[] {
  if (graphs.size === 0) return rows;
  const byName = rowsByName(rows);
  const marked = new Map<PlaceRow, SearchPlaceRow>();
  const added: SearchPlaceRow[] = [];
  for (const [region, { places, folder }] of graphs) {
    for (const place of places) {
      const gid = place.id;
      const graphRegion = place.graphRegion ?? folder;
      const same = byName
        .get(normalizeSearchText(place.name))
        ?.find(
          (row) =>
            !marked.has(row) &&
            isMeant(row, place) &&
            Math.abs(row.lat - place.lat) < SAME_LAT_DEG &&
            Math.abs(row.lon - place.lon) < SAME_LON_DEG,
        );
      if (same) marked.set(same, { gid, graphRegion, ...same });
      else added.push({ gid, graphRegion, region, graphAdded: true, ...place });
    }
  }
  return [...rows.map((row) => marked.get(row) ?? row), ...added];
}

export interface SearchRows {
  /** Rows of the place files alone. Addresses are read against these: a graph comes only with the search. */
  readonly filed: readonly PlaceRow[];
  /** All places, those of the shown range first. */
  readonly items: readonly SearchPlaceRow[];
  readonly tours: readonly SearchTourRow[];
  readonly region: RegionId | null;
  /** Whether that is another range than before. */
  setRegion(id: RegionId): boolean;
  setRegionIndex(id: RegionId, rows: readonly PlaceRow[]): void;
  setTourIndex(id: RegionId, rows: readonly TourInput[]): void;
  setGraph(id: RegionId, graph: TourGraph): void;
}

/** `ranges` are found beside the places of all files. */
export function createSearchRows(ranges: readonly PlaceRow[] = []): SearchRows {
  const files = new Map<RegionId, readonly PlaceRow[]>();
  const graphs = new Map<RegionId, RangeGraph>();
  const toursOf = new Map<RegionId, readonly SearchTourRow[]>();
  let region: RegionId | null = null;
  let filed: readonly PlaceRow[] = [];
  /** Null until somebody looks: to find the same place in several files takes some 0.2 s. */
  let items: readonly SearchPlaceRow[] | null = null;
  let tours: readonly SearchTourRow[] = [];

  function collect(): void {
    const own = (region && files.get(region)) || [];
    filed = [...own, ...[...files].flatMap(([id, rows]) => (id === region ? [] : rows))];
    items = null;
  }

  function setTourIndex(id: RegionId, rows: readonly TourInput[]): void {
    toursOf.delete(id); // the newest stand last
    toursOf.set(
      id,
      rows.map((row) => (isWhole(row) ? row : { kind: 'tour', region: id, ...row })),
    );
    tours = [...toursOf.values()].flat();
  }

  return {
    get filed() {
      return filed;
    },
    get items() {
      items ??= filed.length ? [...withGraphs(filed, graphs), ...ranges] : [];
      return items;
    },
    get tours() {
      return tours;
    },
    get region() {
      return region;
    },
    setRegion(id) {
      if (id === region) return false;
      region = id;
      collect();
      return true;
    },
    setRegionIndex(id, rows) {
      files.set(
        id,
        rows.map((row) => (row.region ? row : { region: id, ...row })),
      );
      collect();
    },
    setTourIndex,
    setGraph(id, { placeRows = [], tourRows = [], fallbackTours = [], graphRegion = id }) {
      graphs.set(id, { places: placeRows, folder: graphRegion });
      items = null;
      const own = tourRows.map((row) => (row.graphRegion ? row : { graphRegion, ...row }));
      setTourIndex(id, [...own, ...fallbackTours]);
    },
  };
}
