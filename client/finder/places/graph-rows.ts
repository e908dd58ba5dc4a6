// The places and tours of a region's tour network, as one table that the search, the suggestions and the pages of
// places look things up in. Pure.
import { asText, isRecord, listOf } from '../../core/foreign-json.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import { tourTitle } from '../core/texts.ts';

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
  /** The network's folder. */
  readonly graphRegion: string;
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
  readonly graphRegion: string;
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

/**
 * Rows without an id or a position name nothing that could be opened. `graphRegion`: the table's folder. A table may
 * hold tens of thousands of tours, so each is written in one go: copies in between would take most of the time.
 */
export function graphRows(doc: unknown, graphRegion = ''): GraphRows {
  const { fields, items } = isRecord(doc) ? doc : {};
  const columns = listOf(fields).length ? listOf(fields) : TOUR_FIELDS;
  const at = Object.fromEntries(TOUR_FIELDS.map((name) => [name, columns.indexOf(name)])) as Record<
    Column,
    number
  >;
  const placeRows: GraphPlaceRow[] = [];
  const tourCells: (readonly unknown[])[] = [];

  for (const row of listOf(items)) {
    const cells = listOf(row);
    const [key, x, y] = [asText(cells[at.id]), cells[at.lon], cells[at.lat]];
    if (!key || typeof x !== 'number' || typeof y !== 'number') continue;
    if (cells[at.kind] === 'tour') {
      tourCells.push(cells);
      continue;
    }
    placeRows.push({
      id: key,
      kind: asText(cells[at.kind]) || 'place',
      name: asText(cells[at.name]),
      terms: asText(cells[at.terms]),
      lon: x,
      lat: y,
      ele: numberOf(cells[at.ele]),
      wd: asText(cells[at.wd]),
      area: asText(cells[at.area]),
      graphRegion,
    });
  }
  const places = new Map(placeRows.map((place) => [place.id, place]));
  const tourRows = tourCells.map((cells): GraphTourRow => {
    const [start, dest] = [asText(cells[at.start]), asText(cells[at.dest])];
    const from = places.get(start)?.name ?? '';
    const to = places.get(dest)?.name ?? '';
    return {
      id: asText(cells[at.id]),
      kind: 'tour',
      name: asText(cells[at.name]) || ((from || to) && tourTitle({ from, to })),
      terms: asText(cells[at.terms]),
      lon: numberOf(cells[at.lon]),
      lat: numberOf(cells[at.lat]),
      start,
      dest,
      via: listOf(cells[at.via]).map(asText),
      area: asText(cells[at.area]),
      asc: numberOf(cells[at.asc]),
      len: numberOf(cells[at.len]),
      traverse: Boolean(cells[at.traverse]),
      shape: asText(cells[at.shape]),
      valley: asText(cells[at.valley]),
      from,
      to,
      graphRegion,
    };
  });
  const tours = new Map(tourRows.map((tour) => [tour.id, tour]));
  return { places, tours, placeRows, tourRows };
}
