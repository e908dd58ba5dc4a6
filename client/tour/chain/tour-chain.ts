// A published tour's connections in the order of travel: its way up, and the way down that was chosen.
import { asText } from '../../core/foreign-json.ts';
import type { ConnRow } from '../../extras/graph/graph-files.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { decodeLine } from '../../geo/overlay-tiles.ts';
import { lineOf } from '../../route/line/polyline.ts';
import type { TourPage } from '../pages/tour-page.ts';
import { pageWays, waysDown } from '../pages/ways-down.ts';
import { loadPageConns, type PageConns, type PageConnsOptions } from './page-connections.ts';

export interface ChainStretch {
  readonly id: string;
  readonly mode: string;
  /** Bits of `CONN_FLAG`. */
  readonly flags: number;
  /** A lift's number among those of the map; empty where the network has none. */
  readonly lift: string;
  /** Place ids of the connection's own ends. */
  readonly a: string;
  readonly b: string;
  readonly coords: readonly LonLat[];
}

export interface TourWays {
  readonly up: readonly ChainStretch[];
  readonly down: readonly ChainStretch[];
  /** Null where the page has no way down: `down` is then the way up in reverse. */
  readonly downKey: string | null;
  readonly downTo: string | null;
  readonly descentAssumed: boolean;
  /** Connections of these two that were not found. */
  readonly missing: readonly string[];
}

export type TourChain = TourWays & Omit<PageConns, 'missing'>;

function stretch(row: ConnRow, dir = 1, line = 0): ChainStretch[] {
  const lines = Array.isArray(row.lines) ? (row.lines as unknown[]) : [];
  const [steps] = (lines[line] ?? lines[0] ?? []) as readonly unknown[];
  if (!Array.isArray(steps) || steps.length < 4) return [];
  const coords = lineOf(decodeLine(steps));
  return [
    {
      id: String(row.id),
      mode: asText(row.mode),
      flags: Number(row.flags) || 0,
      lift: asText(row.ref),
      a: asText(row.a),
      b: asText(row.b),
      coords: dir < 0 ? coords.reverse() : coords,
    },
  ];
}

const reversed = (way: readonly ChainStretch[]): ChainStretch[] =>
  way.toReversed().map((each) => ({ ...each, coords: each.coords.toReversed() }));

export function buildChain(
  page: TourPage,
  conns: PageConns['conns'],
  downKey?: string | null,
): TourWays {
  const missing = new Set<string>();
  const follow = (
    ids: readonly (string | number)[] = [],
    dirs: readonly number[] = [],
    lines: readonly number[] = [],
  ) =>
    ids.flatMap((id, i) => {
      const row = conns.get(String(id));
      if (!row) missing.add(String(id));
      return row ? stretch(row, dirs[i], lines[i]) : [];
    });

  const up = follow(page.up, page.up_dir, page.up_line);
  const ways = pageWays(page);
  const key = downKey && ways.has(downKey) ? downKey : waysDown(page).defaultKey;
  const way = key === null ? undefined : ways.get(key);
  return {
    up,
    down: way ? follow(way.conns, way.dirs) : reversed(up),
    downKey: key,
    downTo: way?.to ?? null,
    descentAssumed: !way,
    missing: [...missing],
  };
}

export async function loadTourChain(
  page: TourPage,
  options: PageConnsOptions & { readonly downKey?: string | null },
): Promise<TourChain> {
  const found = await loadPageConns(page, options);
  return { ...found, ...buildChain(page, found.conns, options.downKey) };
}
