// Reads the published files of the tours' networks, each once for all who ask: a region's table of places and tours,
// what is known of one place or connection, and the tours' days.
import type { ShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import { isRecord } from '../../core/foreign-json.ts';
import { createKeptFiles, type KeptFiles } from '../../core/net/kept-files.ts';
import { addressOf } from '../../core/published.ts';
import { memberOf, pageBucket } from '../../tour/pages/tour-page.ts';
import { createDayFiles, type DayFiles, type DayFilesParts } from '../core/day-files.ts';
import { createTourDay, type TourDay } from '../core/day-loader.ts';
import { createEndsLevels, type EndsLevels, type TourEnd } from '../core/ends-level.ts';
import { type DangerNow, UNKNOWN_DANGER } from '../core/tour-day.ts';
import { createTourDays, type TourDays } from '../core/tour-days.ts';
import { type GraphRows, type GraphTourRow, graphRows } from './graph-rows.ts';
import type { GraphPlaceEntry } from './place-model.ts';

export interface PlaceDataParts {
  /** Of a path under the site's root. Rejects with the `status` of an answer that is no file. */
  readonly read: (path: string) => Promise<unknown>;
  /** As `read`, for files that are written over within hours: from the network, whoever has read them before. */
  readonly readNew: DayFilesParts['read'];
  readonly nowMs: () => number;
  /** Of the shown day. Rejects when its code cannot be had now. */
  readonly bulletin: () => Promise<ShownBulletin>;
}

/** `folder` names a region's network. What is null may be missing, or not be readable for now. */
export interface PlaceData
  extends Omit<TourDays, 'learnLevel'>,
    Omit<EndsLevels, 'followBulletin'> {
  /** By their paths under the site's root, for whoever reads other files of tours, or these in another way. */
  readonly files: KeptFiles<unknown>;
  /** Those of the tours' days. */
  readonly dayFiles: Pick<DayFiles, 'keepNew' | 'outdate'>;
  /**
   * A list is about to show. `heard` hears whenever the day may have something else to tell of its tours, once however
   * often it asks, and for as long as the page lives.
   */
  followDay(heard: () => void): void;
  /** As `learnLevel` of the days: where it is news, all that follow them hear of it. */
  tellLevel(...level: Parameters<TourDays['learnLevel']>): void;
  /** Of the tours that no network has. */
  readonly olderDays: TourDay;
  loadGraphRows(folder: string): Promise<GraphRows | null>;
  /** For whoever can't do without: rejects where the table may exist, and reads it anew the next time. */
  needGraphRows(folder: string): Promise<GraphRows | null>;
  loadPlace(folder: string, id: string): Promise<GraphPlaceEntry | null>;
  /** Which of a place's ids the network has, or may have while it can't be read; null for none. */
  findPlace(folder: string, ids: readonly string[]): Promise<string | null>;
  /** The tours over a connection, by their direction. Rejects while they can't be read. */
  loadConnTours(folder: string, id: string | number): Promise<unknown>;
  /** What references to photos stand for. */
  loadPhotos(folder: string): Promise<Readonly<Record<string, unknown>> | undefined>;
  /** A tile of connections. */
  loadConnections(folder: string, tile: string): Promise<unknown>;
  /** Whether any file of a network could not be read, though it may be there. */
  hasFailed(folder: string): boolean;
  /** Somebody wants what could not be read, and won't wait. */
  retry(): void;
}

/** Where a tour starts and where it leads. Its highest point may be a pass on the way to a hut. */
function endsOf({ lon, lat, start, via, dest }: GraphTourRow, { places }: GraphRows): TourEnd[] {
  const goal = places.get(dest);
  if (!goal) return [{ lon, lat, topM: null }];
  // Few passes have a height there: then all of the region counts. Forks have no row.
  const heights = [...via, dest].flatMap((id) => places.get(id)?.ele ?? []);
  const topM = heights.includes(0) ? null : Math.max(places.get(start)?.ele ?? 0, ...heights);
  return [
    { lon, lat, topM },
    { ...goal, topM },
  ];
}

export function createPlaceData({ read, readNew, nowMs, bulletin }: PlaceDataParts): PlaceData {
  const files = createKeptFiles({ read, nowMs });
  const listeners = new Set<() => void>();
  function changed(): void {
    for (const heard of listeners) heard();
  }
  const dayFiles = createDayFiles({ read: readNew, nowMs, changed });
  const tables = createKeptFiles({
    nowMs,
    async read(folder) {
      return graphRows(await readNew(addressOf('tourNetwork', folder, 'search'), {}), folder);
    },
  });
  const asked = new Map<string, Set<string>>();
  const { followBulletin, ...endsLevels } = createEndsLevels(bulletin);

  function dangerNow(folder: string, date: string, tourId: string): DangerNow {
    const rows = tables.get(folder);
    const tour = rows?.tours.get(tourId);
    if (!rows || !tour) return UNKNOWN_DANGER;
    return endsLevels.dangerAtEnds(date, tour, () => endsOf(tour, rows));
  }

  const days = createTourDays(dayFiles, dangerNow);

  function load(folder: string, file: string): Promise<unknown> {
    const url = addressOf('tourNetwork', folder, file);
    const own = asked.get(folder) ?? new Set();
    asked.set(folder, own.add(url));
    return files.load(url);
  }

  async function member(folder: string, kind: string, id: string | number): Promise<unknown> {
    return memberOf(await load(folder, `${kind}/${pageBucket(id)}`), id);
  }

  const isUnread = (folder: string, kind: string, id: string | number) =>
    files.hasFailed(addressOf('tourNetwork', folder, `${kind}/${pageBucket(id)}`));

  return {
    files,
    dayFiles,
    ...days,
    ...endsLevels,
    olderDays: createTourDay(dayFiles),
    loadGraphRows: tables.load,

    followDay(heard) {
      listeners.add(heard);
      followBulletin(heard);
    },

    tellLevel(folder, date, tourId, highest) {
      const told = () => {
        const { l, src } = days.dayRecord(folder, date, tourId) ?? {};
        return `${src} ${l}`;
      };
      const before = told();
      days.learnLevel(folder, date, tourId, highest);
      if (told() !== before) changed();
    },

    async needGraphRows(folder) {
      const rows = await tables.load(folder);
      if (!rows && tables.hasFailed(folder)) {
        tables.retry();
        throw new Error('the names of places are missing');
      }
      return rows;
    },

    async loadPlace(folder, id) {
      const entry = await member(folder, 'place', id);
      return isRecord(entry) ? { ...entry, id } : null;
    },

    async findPlace(folder, ids) {
      const entries = await Promise.all(ids.map((id) => member(folder, 'place', id)));
      const unread = ids.find((id) => isUnread(folder, 'place', id));
      return ids.find((_, i) => entries[i]) ?? unread ?? null;
    },

    async loadConnTours(folder, id) {
      const tours = await member(folder, 'conn_tours', id);
      if (isUnread(folder, 'conn_tours', id))
        throw new Error('the tours of a connection are missing');
      return tours;
    },
    loadConnections: (folder, tile) => load(folder, `conn/${tile}`),

    async loadPhotos(folder) {
      const table = await load(folder, 'media');
      return isRecord(table) ? table : undefined;
    },

    hasFailed: (folder) =>
      tables.hasFailed(folder) || [...(asked.get(folder) ?? [])].some(files.hasFailed),

    retry() {
      files.retry();
      tables.retry();
      dayFiles.retry();
    },
  };
}
