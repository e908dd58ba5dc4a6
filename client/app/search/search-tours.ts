// Tours in the search: where their rows come from, what their day is like, and what a picked one opens. Loaded when
// the search first lists tours.
import { fetchJSON } from '../../core/net/fetches.ts';
import { createKeptFiles } from '../../core/net/kept-files.ts';
import { whenOnline } from '../../core/net/netcache.ts';
import { addressOf } from '../../core/published.ts';
import { yieldTick } from '../../core/yield-tick.ts';
import { namedNetworks, tourgraphRegion } from '../../extras/graph/graph-files.ts';
import { UNRANKED } from '../../finder/core/day-records.ts';
import { rangeLetter } from '../../finder/core/range-letter.ts';
import { slotsHTML } from '../../finder/places/day-slots.ts';
import type { GraphRows } from '../../finder/places/graph-rows.ts';
import { REGIONS, type RegionId } from '../../geo/regions.ts';
import type { SearchBox, SearchHooks } from '../../places/search/search-box.ts';
import type { SearchTourRow } from '../../places/search/tour-rows.ts';
import type { ShellContext } from '../shell-context.ts';
import type { TourDoor } from '../tours/tour-door.ts';
import { beyondNetworks, olderTourDay, olderTourRows } from './older-tours.ts';

/** The networks of a range. An address that names several has them all searched as parts of the Alps. */
function foldersOf(range: RegionId, query: URLSearchParams): readonly string[] {
  const named = namedNetworks(query)?.filter(Boolean) ?? [];
  if (named.length && range === 'alps') return named;
  return [tourgraphRegion(range, new URLSearchParams()) ?? []].flat();
}

/** What has come of a network. */
interface Graph {
  readonly rows: GraphRows | null;
  readonly index: { readonly bbox?: unknown } | null;
}

export interface SearchTours
  extends Required<
    Pick<SearchHooks, 'ownTours' | 'areToursMissing' | 'tourSlots' | 'tourPreview'>
  > {
  /** Puts into the box what it lacks. Never rejects: what can't be read is asked for again. */
  load(): Promise<void>;
  open(row: SearchTourRow): Promise<void>;
}

export async function createSearchTours(
  ctx: ShellContext,
  box: SearchBox,
  tours: TourDoor,
): Promise<SearchTours> {
  const { env, neighbours, q, roots, runtime } = ctx;
  const [shared, network] = await Promise.all([tours.published(), neighbours.tourPlaces.data()]);
  const { files, olderDays: ranking } = network;

  /** Both answer whether all could be read. */
  async function loadShared(): Promise<boolean> {
    try {
      await shared.loadPublishedTours(box.setPublishedTours);
      return true;
    } catch (error) {
      console.warn('the shared tours', error);
      return false;
    }
  }

  /** By their ranges. */
  const olderTours = createKeptFiles({
    nowMs: runtime.nowMs,
    async read(range) {
      const path = addressOf('overlay', 'tours', range, 'search');
      const options = { cache: 'no-cache' } as const;
      const table = await fetchJSON(`${roots.SITE}/${path}`, 'ski tours', options);
      return olderTourRows(table, range as RegionId);
    },
  });

  /** Of each range, what its rows in the box were made from. */
  const merged = new Map<RegionId, readonly unknown[]>();

  async function loadRange(range: RegionId): Promise<boolean> {
    const folders = foldersOf(range, q);
    const [older, ...graphs] = await Promise.all([
      olderTours.load(range),
      ...folders.map(async (folder): Promise<Graph> => {
        const [rows, index] = await Promise.all([
          network.loadGraphRows(folder),
          files.load(addressOf('tourNetwork', folder, 'index')),
        ]);
        return { rows, index: index as Graph['index'] };
      }),
    ]);
    const made = [older, ...graphs.flatMap(({ rows, index }) => [rows, index])];
    const last = merged.get(range);
    if (!last || made.some((each, i) => each !== last[i])) {
      merged.set(range, made);
      await yieldTick(); // making the rows has held the page up for long enough
      merge(range, older ?? [], graphs);
    }
    const indexes = folders.map((folder) => addressOf('tourNetwork', folder, 'index'));
    const hasFailed = olderTours.hasFailed(range) || indexes.some(files.hasFailed);
    return !hasFailed && !folders.some(network.hasFailed);
  }

  function merge(range: RegionId, older: readonly SearchTourRow[], graphs: readonly Graph[]): void {
    const known = graphs.flatMap(({ rows, index }) => (rows ? { rows, index } : []));
    if (!known.length) {
      box.setTourIndex(range, older);
      return;
    }
    box.setGraph(range, {
      placeRows: known.flatMap(({ rows }) => rows.placeRows),
      tourRows: known.flatMap(({ rows }) => rows.tourRows),
      fallbackTours: beyondNetworks(
        older,
        known.map(({ index }) => index ?? {}),
      ),
    });
  }

  const ranges = (Object.keys(REGIONS) as RegionId[]).map((range) => () => loadRange(range));
  const missing = new Set([loadShared, ...ranges]);

  async function load(): Promise<void> {
    await shared.readOwnTours();
    await Promise.all(
      [...missing].map(async (source) => {
        if (await source()) missing.delete(source);
      }),
    );
  }
  whenOnline(async () => {
    await load();
    if (box.isOpen) box.paintTourPreviews(); // days that could not be read are asked for with them
  });

  /** Squares of half a degree whose day has been read, or is being read. */
  const askedDays = new Set<string>();

  function dayChanged(): void {
    askedDays.clear(); // a newer list may have tours where the last had none
    if (box.isOpen) box.paintTourPreviews();
  }

  async function learnDay(date: string, row: SearchTourRow): Promise<void> {
    const key = [date, Math.floor(2 * row.lon), Math.floor(2 * row.lat)].join('|');
    if (askedDays.has(key)) return;
    askedDays.add(key);
    if (await ranking.needTiles(date, [row])) box.paintTourPreviews();
    else askedDays.delete(key);
  }

  return {
    load,
    ownTours: shared.ownTours,
    // Without a signal, the list of shared tours is always missing.
    areToursMissing: () => ranges.some((range) => missing.has(range)),

    tourSlots(row) {
      const date = env.row()?.date ?? null;
      const folder = row.graphRegion ?? '';
      network.followDay(dayChanged);
      network.requireDay(folder, date, box.paintTourPreviews);
      return slotsHTML(network.dayRecord(folder, date, row.id ?? ''), date);
    },

    tourPreview(row) {
      const date = env.row()?.date;
      if (!date || !row.id) return '';
      network.followDay(dayChanged);
      const record = ranking.get(date, rangeLetter(row.region), row.id, row.lon, row.lat);
      if (record === undefined) void learnDay(date, row);
      // Its row does not tell how high it leads.
      const ends = () => [{ ...row, topM: null }];
      return olderTourDay(record ?? UNRANKED, network.dangerAtEnds(date, row, ends), date);
    },

    async open(row) {
      if (row.own || row.published) await shared.openTour(row);
      else if (row.via && row.id) {
        await neighbours.tourPlaces.openGraphTour({ ...row, id: row.id }, row.graphRegion ?? '');
      } else {
        const { region = '', tile = '', id: run = '', name } = row;
        await tours.openOlderTour({ region, tile, run }, { name });
      }
    },
  };
}
