// The published network of ski tours: places, and the connections that tours share between them. Each region's
// files lie in a folder of their own. Pure.
import { asText, isRecord, listOf } from '../../core/foreign-json.ts';
import { addressOf, publishedFolder } from '../../core/published.ts';
import { decodeLine, roomFor } from '../../geo/overlay-tiles.ts';
import type { GeoBox } from '../../geo/rectangles.ts';
import type { RegionId } from '../../geo/regions.ts';
import type { IndexFile } from '../files/tile-files.ts';
import type { DrawnLine } from '../lines/line-feature.ts';

/** From the folder that holds `places/`. */
export const TG_ROOT = publishedFolder('tourNetwork');

/** Bits of a connection's `flags`. */
export const CONN_FLAG = {
  /** The clubs' network asks for extra caution. */
  caution: 1,
  lift: 2,
  /** On foot: skis are carried. */
  foot: 4,
  piste: 8,
  /** `season12` says nothing. */
  season_unknown: 16,
  multi_line: 32,
} as const;

/** One drawn line for each connection that is no lift. */
export interface RibbonFeature extends DrawnLine {
  readonly conn: ConnectionId;
  /** Which of the connection's lines is drawn, and how many it has. */
  readonly line: number;
  readonly lines: number;
  /** Place ids of its ends; the line runs from `a` to `b`. */
  readonly a: string;
  readonly b: string;
  readonly mode: string;
  readonly src: unknown;
  readonly flags: number;
  /** How many summits and other goals have tours over it. */
  readonly obj: number;
  /** By month, January first, up to `SEASON_MAX`; null where nobody knows. */
  readonly season: readonly number[] | null;
  /** Known as a way down only. */
  readonly down: boolean;
}

/** Its own within one folder. */
export type ConnectionId = string | number;

export interface ConnectionRecord {
  readonly id: ConnectionId;
  readonly a: string;
  readonly b: string;
  readonly mode: string;
  readonly flags: number;
  /** A lift's number among the lifts of the piste files. */
  readonly ref?: string;
  /** Decoded at each look: those of a whole tile would hold the page up, and few are ever asked for. */
  readonly lines: readonly (readonly (readonly [lon: number, lat: number])[])[];
}

export interface GraphPlace {
  /** The kind, a colon, and what names it. */
  readonly id: string;
  readonly kind: string;
  readonly lon: number;
  readonly lat: number;
}

const COLUMNS = [
  'id',
  'a',
  'b',
  'mode',
  'obj',
  'rec_up',
  'rec_down',
  'src',
  'season12',
  'flags',
  'lines',
  'n_tours',
  'ref',
] as const;
/** The last two came later. */
const OLD_COLUMNS = 11;

export type ConnRow = Readonly<Partial<Record<(typeof COLUMNS)[number], unknown>>>;

type Query = Pick<URLSearchParams, 'get'>;

/**
 * Folders that `tgregions` in the address names, for copies at hand. Each counts by its place among them: what is no
 * plain name, and may lead out of the network's folder, stays there as an empty one.
 */
export const namedNetworks = (query: Query): readonly string[] | undefined =>
  query
    .get('tgregions')
    ?.split(',')
    .map((name) => /^[\w-]+$/.exec(name.trim())?.[0] ?? '');

/** Where a range's network lies. */
export function tourgraphRegion(
  region: RegionId | null,
  query: Query = new URLSearchParams(globalThis.location?.search),
): string | null {
  return namedNetworks(query)?.[0] || (region === 'alps' ? 'tirol' : region);
}

/** Of a range's network. */
export const graphFile = (region: RegionId, file: string): string =>
  addressOf('tourNetwork', `${tourgraphRegion(region)}`, file);

/** Whether a box, or a point, lies wholly inside. */
export function graphCovers(
  bounds: unknown,
  west: number,
  south: number,
  east = west,
  north = south,
): boolean {
  if (!Array.isArray(bounds) || bounds.length !== 4 || !bounds.every(Number.isFinite)) return false;
  const [w, s, e, n] = bounds as unknown as GeoBox;
  return west >= w && south >= s && east <= e && north <= n;
}

const NOMINAL_BYTES = 1000;

/** The network's index in the form that layers of lines read, with the tiles of one of its lists. */
export function graphIndex(file: IndexFile, list: 'conn_tiles' | 'unsorted_tiles'): IndexFile {
  if (!isRecord(file) || Object.keys(file.tiles ?? {}).length) return file;
  const keys = Array.isArray(file[list]) ? (file[list] as string[]) : [];
  return { ...file, tiles: Object.fromEntries(keys.map((key) => [key, { bytes: NOMINAL_BYTES }])) };
}

export function connRows(tile: unknown): ConnRow[] {
  const { rows, conn, fields } = isRecord(tile) ? tile : {};
  const all = [tile, rows, conn].find(Array.isArray) ?? [];
  const columns = listOf(fields).length ? listOf(fields) : COLUMNS;
  const places = COLUMNS.map((name) => [name, columns.indexOf(name)] as const);
  const least = Math.min(columns.length, OLD_COLUMNS);
  const isWhole = (row: unknown): row is unknown[] => Array.isArray(row) && row.length >= least;
  return all.filter(isWhole).map((row) => {
    const named: { -readonly [Name in keyof ConnRow]: ConnRow[Name] } = {};
    for (const [name, at] of places) named[name] = row[at];
    return named;
  });
}

interface MappedLine {
  /** Its place among the connection's lines. */
  readonly at: number;
  readonly steps: readonly number[];
  /** How many records follow it. */
  readonly records: number;
}

/** Those with two points at least. */
const linesOf = ({ lines }: ConnRow): MappedLine[] =>
  listOf(lines).flatMap((line, at) => {
    const [steps, , records] = listOf(line);
    return Array.isArray(steps) && steps.length >= 4
      ? [{ at, steps, records: Math.max(0, Number(records) || 0) }]
      : [];
  });

const count = (value: unknown) => Number(value) || 0;

/** What a connection's drawn line is known by. */
export const ribbonId = (conn: ConnectionId): string => `c${conn}`;

export function decodeConnTile(tile: unknown): RibbonFeature[] {
  const drawn = connRows(tile).flatMap((row) => {
    const mode = asText(row.mode);
    const flags = count(row.flags);
    if (mode.startsWith('lift') || flags & CONN_FLAG.lift) return [];
    const [first, ...others] = linesOf(row);
    if (!first) return [];
    const line = others.reduce((best, next) => (next.records > best.records ? next : best), first);
    return [{ row, mode, flags, line }];
  });
  const takeRoom = roomFor(drawn.reduce((sum, { line }) => sum + (line.steps.length >> 1), 0));
  return drawn.map(({ row, mode, flags, line }) => {
    const season = flags & CONN_FLAG.season_unknown ? [] : listOf(row.season12);
    return {
      id: ribbonId(row.id as ConnectionId),
      conn: row.id as ConnectionId,
      line: line.at,
      lines: listOf(row.lines).length,
      a: asText(row.a),
      b: asText(row.b),
      mode,
      src: row.src,
      flags,
      obj: count(row.obj),
      season: season.length >= 12 ? (season as number[]) : null,
      down: count(row.rec_down) > 0 && count(row.rec_up) <= 0,
      ...decodeLine(line.steps, 0, undefined, takeRoom),
    };
  });
}

/** Lifts among them. */
export const connectionRecords = (tile: unknown): ConnectionRecord[] =>
  connRows(tile).map((row) => ({
    id: row.id as ConnectionId,
    a: asText(row.a),
    b: asText(row.b),
    mode: asText(row.mode),
    flags: count(row.flags),
    ...(asText(row.ref) && { ref: asText(row.ref) }),
    get lines() {
      return linesOf(row).map(({ steps }) => {
        const { lon, lat } = decodeLine(steps);
        return Array.from(lon, (x, i) => [x, lat[i] as number] as const);
      });
    },
  }));

/** The places that a tile's connections name. */
export function tilePlaces(tile: unknown): GraphPlace[] {
  const nodes = isRecord(tile) && isRecord(tile.nodes) ? tile.nodes : {};
  return Object.entries(nodes).flatMap(([id, node]) => {
    const [lon, lat, kind] = listOf(node);
    const place = { id, kind: asText(kind), lon: Number(lon ?? NaN), lat: Number(lat ?? NaN) };
    return Number.isFinite(place.lon) && Number.isFinite(place.lat) ? [place] : [];
  });
}
