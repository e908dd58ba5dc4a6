// Reads the published files of the tours' networks, each once for all who ask: a region's table of places and tours,
// what is known of one place or connection, and the tours' days.
import { isRecord } from '../../core/foreign-json.ts';
import { createKeptFiles, type KeptFiles } from '../../core/net/kept-files.ts';
import { yieldTick } from '../../core/yield-tick.ts';
import { TG_ROOT } from '../../extras/graph/graph-files.ts';
import { pageBucket } from '../../tour/pages/tour-page.ts';
import { rankingFolder } from '../core/day-records.ts';
import { type DayTable, dayTable, type RankedDayEntry, withLevels } from './day-table.ts';
import { type GraphRows, graphRows } from './graph-rows.ts';
import type { GraphPlaceEntry } from './place-model.ts';

export interface PlaceDataParts {
  /** Of a path under the site's root. Rejects with the `status` of an answer that is no file. */
  readonly read: (path: string) => Promise<unknown>;
  readonly nowMs: () => number;
}

/** `folder` names a region's network. What is null may be missing, or not be readable for now. */
export interface PlaceData {
  /** By their paths under the site's root, for whoever reads other files of tours, or these in another way. */
  readonly files: KeptFiles<unknown>;
  loadGraphRows(folder: string): Promise<GraphRows | null>;
  loadPlace(folder: string, id: string): Promise<GraphPlaceEntry | null>;
  /** The tours over a connection, by their direction. */
  loadConnTours(folder: string, id: string | number): Promise<unknown>;
  /** What references to photos stand for. */
  loadPhotos(folder: string): Promise<Readonly<Record<string, unknown>> | undefined>;
  /** A tile of connections. */
  loadConnections(folder: string, tile: string): Promise<unknown>;
  /** Whether any file of a network could not be read, though it may be there. */
  hasFailed(folder: string): boolean;
  /** Somebody wants what could not be read, and won't wait. */
  retry(): void;

  /** Null without a date, and for a day that neither file knows. */
  loadDay(folder: string, date: string | null): Promise<DayTable | null>;
  /** What is there by now. `onDay` hears once of a table that was still to come. */
  requireDay(folder: string, date: string | null, onDay: () => void): DayTable | null;
  dayRecord(folder: string, date: string | null, tourId: string): RankedDayEntry | null;
  /** Somebody has opened a tour: that danger level is the highest along its line on that day. */
  learnLevel(date: string, tourId: string, level: number): void;
  /** Whether a file of the day may be there, but could not be read. */
  hasDayFailed(folder: string, date: string | null): boolean;
}

export function createPlaceData({ read, nowMs }: PlaceDataParts): PlaceData {
  const files = createKeptFiles({ read, nowMs });
  const tables = createKeptFiles({
    nowMs,
    async read(folder) {
      const table = await read(pathOf(folder, 'search'));
      await yieldTick(); // a large table has held the page up already
      return graphRows(table, folder);
    },
  });
  /** Of files that are kept anyway: made once for each pair of them. */
  const days = new Map<
    string,
    { readonly from: readonly unknown[]; readonly table: DayTable | null }
  >();
  const awaited = new Set<string>();
  /** Danger levels of opened tours, by day and tour. */
  const levels = new Map<string, number>();

  const pathOf = (folder: string, file: string) => `${TG_ROOT}/${folder}/${file}.json`;
  const asked = new Map<string, Set<string>>();

  function load(folder: string, file: string): Promise<unknown> {
    const url = pathOf(folder, file);
    const own = asked.get(folder) ?? new Set();
    asked.set(folder, own.add(url));
    return files.load(url);
  }

  async function member(folder: string, kind: string, id: string | number): Promise<unknown> {
    const bucket = await load(folder, `${kind}/${pageBucket(id)}`);
    return isRecord(bucket) && Object.hasOwn(bucket, id) ? bucket[id] : null;
  }

  const dayFiles = (folder: string, date: string) => [
    `${rankingFolder(date)}/all.json`,
    pathOf(folder, `day/${date}`),
  ];

  function dayNow(folder: string, date: string | null): DayTable | null {
    if (!folder || !date) return null;
    const from = dayFiles(folder, date).map(files.get);
    const key = `${folder}|${date}`;
    const known = days.get(key);
    if (known?.from.every((file, i) => file === from[i])) return known.table;
    const told = dayTable(from[0], from[1]);
    const table = told && withLevels(told, (id) => levels.get(`${date}|${id}`));
    days.set(key, { from, table });
    return table;
  }

  async function loadDay(folder: string, date: string | null): Promise<DayTable | null> {
    if (!folder || !date) return null;
    await Promise.all(dayFiles(folder, date).map(files.load));
    return dayNow(folder, date);
  }

  return {
    files,
    loadDay,
    loadGraphRows: tables.load,

    async loadPlace(folder, id) {
      const entry = await member(folder, 'place', id);
      return isRecord(entry) ? { ...entry, id } : null;
    },

    loadConnTours: (folder, id) => member(folder, 'conn_tours', id),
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
    },

    requireDay(folder, date, onDay) {
      const key = `${folder}|${date}`;
      const isThere = !folder || !date || dayFiles(folder, date).every((url) => files.get(url));
      if (!isThere && !awaited.has(key)) {
        const before = dayNow(folder, date);
        awaited.add(key);
        void loadDay(folder, date).then((table) => {
          awaited.delete(key);
          if (table !== before) onDay();
        });
      }
      return dayNow(folder, date);
    },

    dayRecord: (folder, date, tourId) => dayNow(folder, date)?.get(tourId) ?? null,
    learnLevel: (date, tourId, level) => void levels.set(`${date}|${tourId}`, level),
    hasDayFailed: (folder, date) =>
      date !== null && dayFiles(folder, date).some((url) => files.hasFailed(url)),
  };
}
