// Reads the oldest ranking, which knows tours by region letter and number: a table for the whole day, or else a list
// of the best tours for each tile.
import { isRecord, listOf } from '../../core/foreign-json.ts';
import { publishedFolder } from '../../core/published.ts';
import { tileKey } from '../../geo/overlay-tiles.ts';
import { checkOf } from './day-check.ts';
import type { DayFiles } from './day-files.ts';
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

/** By region letter and number. */
type Records = ReadonlyMap<string, TourDayRecord>;

interface TileDay {
  readonly records: Records;
  /** It has all that are listed, and not the best alone. */
  readonly isWhole: boolean;
}

/** What some files say, made once: lists ask for thousands of tours. */
interface KnownDay {
  readonly edition: number;
  readonly index: RankDayIndex;
  /** Of the whole day: null where tiles stand in for it, undefined before that is known. */
  readonly records: Records | null | undefined;
  readonly tiles: Map<string, TileDay | null>;
}

interface Start {
  readonly lon: number;
  readonly lat: number;
}

export interface TourDay {
  /** Null when the day has no ranking. */
  load(date: string): Promise<RankedDay | null>;
  /** Resolves when all is known that the ranking says of these tours. */
  needTiles(date: string, tours: readonly Start[]): Promise<RankedDay | null>;
  /** From what is loaded. */
  get(date: string, r: string, id: string | number, lon?: number, lat?: number): TourDayAnswer;
  index(date: string): RankDayIndex | null;
  /** Whether any file of the day that was asked for may be there, but could not be read. */
  hasFailed(date: string): boolean;
}

/** As the day's index has it. */
const asChecked = (index: RankDayIndex, record: TourDayRecord) =>
  checkOf(index) ? record : unchecked(record);

function rankedIn(index: RankDayIndex, { fields, st = [], src = [], ...rows }: WholeDay): Records {
  const records = new Map<string, TourDayRecord>();
  for (const letter of ['a', 'p'] as const) {
    for (const row of rows[letter] ?? []) {
      records.set(`${letter}${row[0]}`, asChecked(index, dayFromRow(fields, st, src, row)));
    }
  }
  return records;
}

function listedIn(index: RankDayIndex, { tours, n_listed = 0 }: TileList): TileDay {
  const listed = listOf(tours) as readonly TileDayEntry[];
  const records = new Map(
    listed.map((tour) => [`${tour.r}${tour.id}`, asChecked(index, dayFromTile(tour))]),
  );
  return { records, isWhole: n_listed <= listed.length };
}

const isTable = (file: unknown): file is WholeDay => isRecord(file) && Array.isArray(file.fields);

const tableFile = ({ all }: RankDayIndex) => (typeof all === 'object' && all?.file) || 'all.json';

export function createTourDay(
  files: Pick<DayFiles, 'load' | 'get' | 'hasFailed' | 'edition'>,
  root = publishedFolder('olderRanking'),
): TourDay {
  const days = new Map<string, KnownDay>();

  const pathOf = (date: string, name: string) => `${root}/${date}/${name}`;
  const asked = new Set<string>();

  function load(date: string, name: string): Promise<unknown> {
    const path = pathOf(date, name);
    asked.add(path);
    return files.load(date, path);
  }

  function recordsOf(date: string, index: RankDayIndex): KnownDay['records'] {
    if (!index.all) return null;
    const path = pathOf(date, tableFile(index));
    const file = files.get(date, path);
    if (isTable(file)) return rankedIn(index, file);
    return file === undefined && !files.hasFailed(date, path) ? undefined : null;
  }

  function dayNow(date: string): KnownDay | null {
    const edition = files.edition(date);
    const last = days.get(date);
    if (last?.edition === edition) return last;
    const file = files.get(date, pathOf(date, 'index.json'));
    if (!isRecord(file)) return null;
    const index = file as RankDayIndex;
    const day = { edition, index, records: recordsOf(date, index), tiles: new Map() };
    days.set(date, day);
    return day;
  }

  function tileNow(date: string, { index, tiles }: KnownDay, key: string): TileDay | null {
    let tile = tiles.get(key);
    if (tile === undefined) {
      const file = files.get(date, pathOf(date, `${key}.json`));
      tile = isRecord(file) ? listedIn(index, file as TileList) : null;
      tiles.set(key, tile);
    }
    return tile;
  }

  async function loadDay(date: string): Promise<RankedDay | null> {
    await load(date, 'index.json');
    const all = dayNow(date)?.index.all;
    if (all) await load(date, tableFile({ all }));
    const day = dayNow(date);
    return day && { index: day.index, all: Boolean(day.records) };
  }

  return {
    load: loadDay,

    async needTiles(date, tours) {
      const day = await loadDay(date);
      if (!day || day.all) return day;
      const wanted = new Set(tours.map(({ lon, lat }) => tileKey(lon, lat)));
      const listed = [...wanted].filter((key) => day.index.tiles?.[key]);
      await Promise.all(listed.map((key) => load(date, `${key}.json`)));
      return day;
    },

    get(date, r, id, lon, lat) {
      const day = dayNow(date);
      if (day?.records) return day.records.get(`${r}${id}`) ?? null;
      if (day?.records === undefined || lon === undefined || lat === undefined) return undefined;
      const { tiles } = day.index;
      if (!tiles) return undefined; // the table of the whole day is missing, and nothing stands in for it
      const key = tileKey(lon, lat);
      if (!tiles[key]) return NOT_LISTED;
      const tile = tileNow(date, day, key);
      // Beyond the best of a tile's list nobody knows which others are listed.
      return tile?.records.get(`${r}${id}`) ?? (tile?.isWhole ? NOT_LISTED : undefined);
    },

    index: (date) => dayNow(date)?.index ?? null,
    hasFailed: (date) => [...asked].some((path) => files.hasFailed(date, path)),
  };
}
