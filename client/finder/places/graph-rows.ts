// The places and tours of a region's tour network, as one table that the search, the suggestions and the pages of
// places look things up in. Pure.
import { asText, isRecord, listOf } from '../../core/foreign-json.ts';
import type { PlaceRow } from '../../map/ports/places.ts';

/** The columns of a table that does not name them. */
export const TOUR_FIELDS = [
  'id',
  'kind',
  'name',
  'terms',
  'lon',
  'lat',
  'ele',
  'wd',
  'start',
  'dest',
  'via',
  'area',
  'asc',
  'len',
  'traverse',
  'shape',
  'valley',
] as const;

/** Texts are empty and numbers 0 where nobody knows. */
export interface GraphPlaceRow extends PlaceRow {
  /** The kind, a colon, and what names it. */
  readonly id: string;
  readonly terms: string;
  readonly ele: number;
  readonly wd: string;
  /** The place of kind "area" that it belongs to. */
  readonly area: string;
}

export interface GraphTourRow {
  readonly id: string;
  readonly kind: 'tour';
  readonly name: string;
  readonly terms: string;
  /** Where it starts. */
  readonly lon: number;
  readonly lat: number;
  /** Ids of places: where it starts, where it leads, and those between in order. */
  readonly start: string;
  readonly dest: string;
  readonly via: readonly string[];
  readonly area: string;
  readonly valley: string;
  /** Metres. */
  readonly asc: number;
  readonly len: number;
  readonly traverse: boolean;
  readonly shape: string;
  /** Names of its ends. */
  readonly from: string;
  readonly to: string;
}

export interface GraphRows {
  readonly places: ReadonlyMap<string, GraphPlaceRow>;
  readonly tours: ReadonlyMap<string, GraphTourRow>;
  /** In the order of the file. */
  readonly placeRows: readonly GraphPlaceRow[];
  readonly tourRows: readonly GraphTourRow[];
  /** What references to photos stand for, by source and number: "camptocamp|12". */
  readonly photos?: Readonly<Record<string, unknown>>;
}

type Column = (typeof TOUR_FIELDS)[number];

const numberOf = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) ? value : 0;

/** Rows without an id or a position name nothing that could be opened. */
export function graphRows(doc: unknown): GraphRows {
  const { fields, items } = isRecord(doc) ? doc : {};
  const columns = listOf(fields).length ? listOf(fields) : TOUR_FIELDS;
  const places: GraphPlaceRow[] = [];
  const tours: Omit<GraphTourRow, 'from' | 'to'>[] = [];
  const at = Object.fromEntries(TOUR_FIELDS.map((name) => [name, columns.indexOf(name)])) as Record<
    Column,
    number
  >;
  for (const row of listOf(items)) {
    const cells = listOf(row);
    const text = (name: Column) => asText(cells[at[name]]);
    const [lon, lat] = [cells[at.lon], cells[at.lat]];
    const id = text('id');
    if (!id || typeof lon !== 'number' || typeof lat !== 'number') continue;
    const both = { id, name: text('name'), terms: text('terms'), lon, lat, area: text('area') };
    if (text('kind') === 'tour') {
      tours.push({
        ...both,
        kind: 'tour',
        start: text('start'),
        dest: text('dest'),
        via: listOf(cells[at.via]).map(asText),
        valley: text('valley'),
        asc: numberOf(cells[at.asc]),
        len: numberOf(cells[at.len]),
        traverse: Boolean(cells[at.traverse]),
        shape: text('shape'),
      });
    } else {
      const ele = numberOf(cells[at.ele]);
      places.push({ ...both, kind: text('kind') || 'place', ele, wd: text('wd') });
    }
  }
  const byId = new Map(places.map((place) => [place.id, place]));
  const nameOf = (id: string) => byId.get(id)?.name ?? '';
  const tourRows = tours.map((tour) => ({
    ...tour,
    from: nameOf(tour.start),
    to: nameOf(tour.dest),
  }));
  return {
    places: byId,
    tours: new Map(tourRows.map((tour) => [tour.id, tour])),
    placeRows: places,
    tourRows,
  };
}
