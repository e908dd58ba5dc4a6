// The day's conditions of the tours that the network knows: from the ranking of all tours, or else from each
// region's own file. Both know tours by their lasting id.
import { isRecord } from '../../core/foreign-json.ts';
import type { KeptFiles } from '../../core/net/kept-files.ts';
import { TG_ROOT } from '../../extras/graph/graph-files.ts';
import {
  dayFromGraph,
  type GraphDayEntry,
  type RankingTable,
  rankingFolder,
  readRanking,
} from '../../finder/core/day-records.ts';
import type { FinderTour } from '../../finder/core/finder-tour.ts';
import type { TourDayAnswer } from '../../finder/core/tour-day.ts';

export interface GraphDay {
  /** Resolves when all is there that can be had. */
  load(date: string, regions: readonly string[]): Promise<void>;
  /** How many days its new snow sums up. */
  snowDays(date: string): 3 | 5;
  /** Whether anything tells of the day. */
  has(date: string): boolean;
  /** Whether a file of the day may be there, but could not be read. */
  hasFailed(date: string): boolean;
  /** Somebody wants what could not be read, and won't wait. */
  retry(): void;
  index(date: string): { readonly avalanche: { readonly status: string } } | null;
  /** From what is loaded. */
  get(date: string, tour: Pick<FinderTour, 'tid' | 'region'>): TourDayAnswer;
}

const isRanking = (file: unknown): file is RankingTable =>
  isRecord(file) && Array.isArray(file.fields) && isRecord(file.tours);

export function createGraphDay({
  files,
  folderOf,
}: {
  /** By their paths under the site's root. */
  readonly files: KeptFiles<unknown>;
  /** Where a range's network lies. */
  readonly folderOf: (region: string) => string | null;
}): GraphDay {
  const rankingUrl = (date: string) => `${rankingFolder(date)}/all.json`;
  const indexUrl = (date: string) => `${rankingFolder(date)}/index.json`;
  const regionUrl = (date: string, region: string) =>
    `${TG_ROOT}/${folderOf(region)}/day/${date}.json`;
  /** Of each day, the ranges that were asked for. */
  const asked = new Map<string, Set<string>>();

  const ranking = (date: string): RankingTable | null => {
    const file = files.get(rankingUrl(date));
    return isRanking(file) ? file : null;
  };
  /** Of each day with a ranking. */
  const ranked = new Map<string, ReturnType<typeof readRanking>>();

  return {
    async load(date, regions) {
      const known = asked.get(date) ?? new Set();
      asked.set(date, known);
      await Promise.all([files.load(indexUrl(date)), files.load(rankingUrl(date))]);
      const table = ranking(date);
      if (table) {
        if (!ranked.has(date)) ranked.set(date, readRanking(table));
        return;
      }
      for (const region of regions) known.add(region);
      await Promise.all(regions.map((region) => files.load(regionUrl(date, region))));
    },

    snowDays: (date) => (ranking(date)?.fields.includes('new3_cm') ? 3 : 5),

    has: (date) =>
      ranking(date) !== null ||
      [...(asked.get(date) ?? [])].some((region) => files.get(regionUrl(date, region))),

    hasFailed: (date) =>
      [
        indexUrl(date),
        rankingUrl(date),
        ...[...(asked.get(date) ?? [])].map((region) => regionUrl(date, region)),
      ].some(files.hasFailed),

    retry: files.retry,

    index(date) {
      const file = files.get(indexUrl(date));
      if (!isRecord(file)) return null;
      const { status, source } = isRecord(file.avalanche) ? file.avalanche : {};
      return { avalanche: { status: String(status || source || '') } };
    },

    get(date, { tid, region }) {
      const recordOf = ranked.get(date);
      if (recordOf) return recordOf(tid);
      if (files.get(rankingUrl(date)) === undefined) return undefined;
      const id = String(tid);
      const url = regionUrl(date, region);
      const day = files.get(url);
      if (day === undefined || files.hasFailed(url)) return undefined;
      // A day without any ranking lists nobody, so nobody is missing from its list.
      if (!isRecord(day)) return null;
      return dayFromGraph(Object.hasOwn(day, id) ? (day[id] as GraphDayEntry) : null);
    },
  };
}
