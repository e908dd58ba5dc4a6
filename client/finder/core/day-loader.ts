// Reads the oldest ranking, which knows tours by region letter and number: a table for the whole day, or else a list
// of the best tours for each tile.
import { isRecord, listOf } from '../../core/foreign-json.ts';
import { fetchJSON } from '../../core/net/fetches.ts';
import { createKeptFiles, type KeptFiles, type KeptFilesParts } from '../../core/net/kept-files.ts';
import { publishedFolder } from '../../core/published.ts';
import { tileKey } from '../../geo/overlay-tiles.ts';
import { checkOf } from './day-check.ts';
import {
  dayFromRow,
  dayFromTile,
  NOT_LISTED,
  type RankingRow,
  type TileDayEntry,
  unchecked,
} from './day-records.ts';
import type { TourDayAnswer, TourDayRecord } from './tour-day.ts';

export interface RankDayIndex {
  /** Where the table of the whole day lies, if there is one. */
  readonly all?: { readonly file?: string } | boolean | null;
  readonly tiles?: Readonly<Record<string, unknown>>;
  readonly avalanche?: { readonly status?: string };
}

interface WholeDay {
  readonly fields: readonly string[];
  readonly st?: readonly string[];
  readonly src?: readonly string[];
  readonly a?: readonly RankingRow[];
  readonly p?: readonly RankingRow[];
}

interface TileList {
  readonly tours?: readonly TileDayEntry[];
  readonly n_listed?: number;
}

interface RankedDay {
  readonly index: RankDayIndex;
  /** Whether the table of the whole day was read. */
  readonly all: boolean;
}

interface KnownDay extends RankedDay {
  /** By region letter and number. */
  readonly records: Map<string, TourDayRecord>;
  /** The tiles read, with whether their list has all that are listed. */
  readonly tiles: Map<string, boolean>;
}

interface Start {
  readonly lon: number;
  readonly lat: number;
}

export interface TourDayOptions extends Partial<Pick<KeptFilesParts<unknown>, 'nowMs' | 'online'>> {
  readonly base?: string;
  readonly fetch?: (url: string) => Promise<Response>;
  /** Files that others read too, by their addresses under `base`; else the reader keeps its own. */
  readonly files?: Pick<KeptFiles<unknown>, 'load'>;
}

export interface TourDay {
  /** Null when the day has no ranking. */
  load(date: string): Promise<RankedDay | null>;
  /** Resolves when all is known that the ranking says of these tours. */
  needTiles(date: string, tours: readonly Start[]): Promise<RankedDay | null>;
  /** From what is loaded. */
  get(date: string, r: string, id: string | number, lon?: number, lat?: number): TourDayAnswer;
  index(date: string): RankDayIndex | null;
  isAll(date: string): boolean;
}

/** As the day's index has it. */
const asChecked = (index: RankDayIndex, record: TourDayRecord) =>
  checkOf(index) ? record : unchecked(record);

function recordsOf(
  index: RankDayIndex,
  { fields, st = [], src = [], ...rows }: WholeDay,
): Map<string, TourDayRecord> {
  const records = new Map<string, TourDayRecord>();
  for (const letter of ['a', 'p'] as const) {
    for (const row of rows[letter] ?? []) {
      records.set(`${letter}${row[0]}`, asChecked(index, dayFromRow(fields, st, src, row)));
    }
  }
  return records;
}

const tableFile = ({ all }: RankDayIndex) => (typeof all === 'object' && all?.file) || 'all.json';

export function createTourDay({
  base = `./${publishedFolder('olderRanking')}/`,
  fetch: request,
  nowMs = Date.now,
  online,
  files = createKeptFiles<unknown>({
    read: (url) => fetchJSON(url, 'tours', { cache: 'no-cache', response: request?.(url) }),
    nowMs,
    online,
  }),
}: TourDayOptions = {}): TourDay {
  const root = base.endsWith('/') ? base : `${base}/`;
  const days = new Map<string, KnownDay>();

  /** What cannot be read is missing for now. */
  const fileOf = (date: string, name: string) => files.load(`${root}${date}/${name}`);

  async function load(date: string): Promise<KnownDay | null> {
    const index = (await fileOf(date, 'index.json')) as RankDayIndex | null;
    if (!isRecord(index)) return null;
    const table = index.all ? await fileOf(date, tableFile(index)) : null;
    const all = isRecord(table) && Array.isArray(table.fields);
    const known = days.get(date);
    if (known && (known.all || !all)) return known;
    const records = all ? recordsOf(index, table as unknown as WholeDay) : new Map();
    const day = { index, all, records, tiles: new Map() };
    days.set(date, day);
    return day;
  }

  async function readTile(date: string, day: KnownDay, key: string): Promise<void> {
    const list = (await fileOf(date, `${key}.json`)) as TileList | null;
    if (!list || day.tiles.has(key)) return;
    const tours = listOf(list.tours) as readonly TileDayEntry[];
    for (const tour of tours) {
      day.records.set(`${tour.r}${tour.id}`, asChecked(day.index, dayFromTile(tour)));
    }
    day.tiles.set(key, (list.n_listed ?? 0) <= tours.length);
  }

  async function needTiles(date: string, tours: readonly Start[]): Promise<RankedDay | null> {
    const day = await load(date);
    if (!day || day.all) return day;
    const wanted = new Set(tours.map(({ lon, lat }) => tileKey(lon, lat)));
    const missing = [...wanted].filter((key) => day.index.tiles?.[key] && !day.tiles.has(key));
    await Promise.all(missing.map((key) => readTile(date, day, key)));
    return day;
  }

  function get(
    date: string,
    r: string,
    id: string | number,
    lon?: number,
    lat?: number,
  ): TourDayAnswer {
    const day = days.get(date);
    if (!day) return undefined;
    const record = day.records.get(`${r}${id}`);
    if (record) return record;
    if (day.all) return null;
    if (lon === undefined || lat === undefined) return undefined;
    const key = tileKey(lon, lat);
    // Beyond the best of a tile's list nobody knows which others are listed.
    return !day.index.tiles?.[key] || day.tiles.get(key) ? NOT_LISTED : undefined;
  }

  return {
    load,
    needTiles,
    get,
    index: (date) => days.get(date)?.index ?? null,
    isAll: (date) => days.get(date)?.all ?? false,
  };
}
