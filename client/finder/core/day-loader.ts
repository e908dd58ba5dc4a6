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

interface KnownFile {
  /** What the records were made from. */
  readonly index: RankDayIndex;
  readonly file: unknown;
  readonly records: Records;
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

function listedIn(index: RankDayIndex, { tours }: TileList): Records {
  const listed = listOf(tours) as readonly TileDayEntry[];
  return new Map(
    listed.map((tour) => [`${tour.r}${tour.id}`, asChecked(index, dayFromTile(tour))]),
  );
}

const isTable = (file: unknown): file is WholeDay => isRecord(file) && Array.isArray(file.fields);

const tableFile = ({ all }: RankDayIndex) => (typeof all === 'object' && all?.file) || 'all.json';

export function createTourDay(
  files: Pick<DayFiles, 'load' | 'get' | 'hasFailed'>,
  root = publishedFolder('olderRanking'),
): TourDay {
  /** Each is made once: lists ask for all of them. */
  const known = new Map<string, KnownFile>();

  const pathOf = (date: string, name: string) => `${root}/${date}/${name}`;
  const load = (date: string, name: string) => files.load(date, pathOf(date, name));

  function indexOf(date: string): RankDayIndex | null {
    const file = files.get(date, pathOf(date, 'index.json'));
    return isRecord(file) ? (file as RankDayIndex) : null;
  }

  /** Null where tiles stand in for it, undefined before that is known. */
  function tableOf(date: string, index: RankDayIndex): WholeDay | null | undefined {
    if (!index.all) return null;
    const path = pathOf(date, tableFile(index));
    const file = files.get(date, path);
    if (isTable(file)) return file;
    return file === undefined && !files.hasFailed(date, path) ? undefined : null;
  }

  function recordsOf<File extends object>(
    index: RankDayIndex,
    path: string,
    file: File,
    make: (index: RankDayIndex, file: File) => Records,
  ): Records {
    const last = known.get(path);
    if (last?.index === index && last.file === file) return last.records;
    const records = make(index, file);
    known.set(path, { index, file, records });
    return records;
  }

  async function loadDay(date: string): Promise<RankedDay | null> {
    await load(date, 'index.json');
    const index = indexOf(date);
    if (index?.all) await load(date, tableFile(index));
    return index && { index, all: Boolean(tableOf(date, index)) };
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
      const index = indexOf(date);
      const table = index && tableOf(date, index);
      if (!index || table === undefined) return undefined;
      const key = `${r}${id}`;
      if (table) {
        const path = pathOf(date, tableFile(index));
        return recordsOf(index, path, table, rankedIn).get(key) ?? null;
      }
      if (lon === undefined || lat === undefined) return undefined;
      const tile = tileKey(lon, lat);
      if (!index.tiles?.[tile]) return NOT_LISTED;
      const path = pathOf(date, `${tile}.json`);
      const list = files.get(date, path);
      if (!isRecord(list)) return undefined;
      const record = recordsOf(index, path, list as TileList, listedIn).get(key);
      // Beyond the best of a tile's list nobody knows which others are listed.
      const isWhole = Number(list.n_listed ?? 0) <= listOf(list.tours).length;
      return record ?? (isWhole ? NOT_LISTED : undefined);
    },

    index: indexOf,
  };
}
