// Reads place files: tables whose columns are found by their names. Pure.
import type { RegionId } from '../../geo/regions.ts';
import type { PlaceRow } from '../../map/ports/places.ts';

export interface PlaceTable {
  readonly fields: readonly string[];
  /** A place each, with its values in the order of `fields`. */
  readonly items?: readonly (readonly unknown[])[];
}

/** What the next place has in a column. */
interface Cells {
  text(column: string): string;
  number(column: string): number;
}

const PLAIN_TIER = 3;

function readTable(table: unknown, rowOf: (cells: Cells) => PlaceRow): PlaceRow[] {
  const { fields, items } = (table ?? {}) as Partial<PlaceTable>;
  if (!items?.length) return [];
  if (!Array.isArray(fields)) throw new Error('a place file names no columns');
  const columns = new Map(fields.map((name: string, at) => [name, at]));
  let item = items[0];
  const value = (column: string) => item[columns.get(column) ?? -1];
  const cells: Cells = {
    text: (column) => String(value(column) ?? ''),
    number: (column) => Number(value(column)) || 0,
  };
  return items.map((next) => {
    item = next;
    return rowOf(cells);
  });
}

// Each row is written out at once: a range has tens of thousands, and objects that grow are slow to make.

/** A range's own places. */
export const mapPlaceRows = (table: unknown, region: RegionId): PlaceRow[] =>
  readTable(table, ({ text, number }) => ({
    name: text('name'),
    terms: text('terms'),
    kind: text('kind'),
    lat: number('lat'),
    lon: number('lon'),
    ele: number('ele'),
    tier: number('tier') || PLAIN_TIER,
    wd: text('wd'),
    prom: number('prom'),
    iso_km: number('iso_km'),
    region,
  }));

export const mapSkiRows = (table: unknown, region: RegionId): PlaceRow[] =>
  readTable(table, ({ text, number }) => ({
    name: text('name'),
    terms: text('terms'),
    kind: text('kind'),
    lat: number('lat'),
    lon: number('lon'),
    ele: number('ele'),
    tier: number('tier') || PLAIN_TIER,
    region,
    osm: true,
    sid: text('sid'),
    km: number('km'),
    nl: number('nl'),
  }));

/** Places that are only searched for. */
export const mapSearchRows = (table: unknown, region: RegionId): PlaceRow[] =>
  readTable(table, ({ text, number }) => ({
    name: text('name'),
    terms: text('terms'),
    kind: text('kind'),
    lat: number('lat'),
    lon: number('lon'),
    tier: number('tier') || PLAIN_TIER,
    region,
  }));

/** Places around the view, which are only named on the map. */
export const mapTileRows = (table: unknown): PlaceRow[] =>
  readTable(table, ({ text, number }) => ({
    name: text('name'),
    kind: text('kind'),
    lat: number('lat'),
    lon: number('lon'),
    ele: number('ele'),
    tier: number('tier') || PLAIN_TIER,
    wd: text('wd'),
    prom: number('prom'),
    iso_km: number('iso_km'),
  }));

const TWIN_KM = 8;

const twinKey = (name: string) => name.toLowerCase().replace(/[^a-z0-9]/g, '');

/** Good to a few percent within the ranges. */
export const kmBetween = (
  a: Pick<PlaceRow, 'lat' | 'lon'>,
  b: Pick<PlaceRow, 'lat' | 'lon'>,
): number => Math.hypot(111 * (a.lat - b.lat), 76 * (a.lon - b.lon));

/**
 * Some ski areas are listed twice: at their lift's foot without a height, and as the hut of that name up
 * on the mountain. The ski area moves there, and the hut goes.
 */
export function mergeSkiHutTwins(rows: readonly PlaceRow[]): readonly PlaceRow[] {
  const huts = rows
    .filter(({ kind }) => kind === 'hut')
    .map((hut) => ({ hut, key: twinKey(hut.name) }));
  const merged = new Set<PlaceRow>();
  const moved = rows.map((row) => {
    if (row.kind !== 'ski' || row.osm) return row;
    const key = twinKey(row.name);
    const hut = huts.find((twin) => twin.key === key && kmBetween(row, twin.hut) < TWIN_KM)?.hut;
    if (!hut) return row;
    merged.add(hut);
    const tier = Math.min(row.tier ?? PLAIN_TIER, hut.tier ?? PLAIN_TIER);
    return { ...row, lat: hut.lat, lon: hut.lon, ele: hut.ele || row.ele, tier };
  });
  return merged.size ? moved.filter((row) => !merged.has(row)) : rows;
}
