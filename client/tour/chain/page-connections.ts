// Finds the connections of a published tour: first in the tiles under its own places, then in those around them.
import {
  type ConnRow,
  connRows,
  type GraphPlace,
  tilePlaces,
} from '../../extras/graph/graph-files.ts';
import { tileBox, tileKey } from '../../geo/overlay-tiles.ts';
import type { TourPage } from '../pages/tour-page.ts';
import { pageWays } from '../pages/ways-down.ts';

/** The places' own tiles, their neighbours, and the neighbours of those. */
const PASSES = 3;

export type ReadJSON = (url: string) => Promise<unknown>;

export interface PageConnsOptions {
  fetchJSON: ReadJSON;
  /** The range's folder, with a slash at its end. */
  readonly base: string;
  /** Only tiles that it lists are read. */
  readonly index?: { readonly conn_tiles?: unknown } | null;
  placeAt?(id: string): { readonly lon: number; readonly lat: number } | null;
}

export interface PageConns {
  readonly conns: ReadonlyMap<string, ConnRow>;
  readonly places: ReadonlyMap<string, GraphPlace>;
  readonly missing: readonly string[];
  /** A tile could not be read: another try may find more. */
  readonly isPartial: boolean;
}

interface GraphTile {
  readonly rows: readonly ConnRow[];
  readonly places: readonly GraphPlace[];
}

/** A file that does not exist counts as empty. */
async function loadTile(base: string, key: string, fetchJSON: ReadJSON): Promise<GraphTile> {
  const tile = await fetchJSON(`${base}conn/${key}.json`).catch(
    (error: { status?: number } | undefined) => {
      if (error?.status === 404) return null;
      throw error;
    },
  );
  return { rows: connRows(tile), places: tilePlaces(tile) };
}

/** The eight tiles around one, column by column from the south-west. */
export function neighboursOf(key: string): string[] {
  const box = tileBox(key);
  if (!box) return [];
  const [west, south, east, north] = box;
  const [lon, lat] = [(west + east) / 2, (south + north) / 2];
  const [wide, high] = [east - west, north - south];
  return [-1, 0, 1].flatMap((column) =>
    [-1, 0, 1]
      .filter((row) => column !== 0 || row !== 0)
      .map((row) => tileKey(lon + column * wide, lat + row * high)),
  );
}

function pageConnIds(page: TourPage): ReadonlySet<string> {
  const ways = [...pageWays(page).values()].flatMap(({ conns }) => conns ?? []);
  return new Set([...(page.up ?? []), ...ways].map(String));
}

function endTiles(page: TourPage, { placeAt }: PageConnsOptions): string[] {
  const ways = [...pageWays(page).values()].map(({ to }) => to);
  return [page.start, page.dest, ...(page.via ?? []), ...ways].flatMap((id) => {
    const at = id ? placeAt?.(id) : null;
    return at && Number.isFinite(at.lon) && Number.isFinite(at.lat)
      ? [tileKey(at.lon, at.lat)]
      : [];
  });
}

export async function loadPageConns(page: TourPage, options: PageConnsOptions): Promise<PageConns> {
  const { base, fetchJSON, index } = options;
  const wanted = pageConnIds(page);
  const listed = Array.isArray(index?.conn_tiles)
    ? new Set(index.conn_tiles as readonly string[])
    : null;
  const conns = new Map<string, ConnRow>();
  const places = new Map<string, GraphPlace>();
  const seen = new Set<string>();
  let isPartial = false;

  let next = endTiles(page, options);
  if (!next.length) next = [...(listed ?? [])];
  for (let pass = 0; pass < PASSES && next.length; pass++) {
    const keys = [...new Set(next)].filter((key) => !seen.has(key) && (listed?.has(key) ?? true));
    for (const key of keys) seen.add(key);
    const read = await Promise.allSettled(keys.map((key) => loadTile(base, key, fetchJSON)));
    for (const answer of read) {
      if (answer.status === 'rejected') {
        isPartial = true;
        continue;
      }
      for (const row of answer.value.rows) {
        const id = String(row.id);
        if (wanted.has(id) && !conns.has(id)) conns.set(id, row);
      }
      for (const place of answer.value.places) places.set(place.id, place);
    }
    if (conns.size === wanted.size) break;
    next = keys.flatMap(neighboursOf);
  }
  const missing = [...wanted].filter((id) => !conns.has(id));
  return { conns, places, missing, isPartial };
}
