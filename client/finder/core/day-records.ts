// Reads the row of each published ranking into the one record of a tour's day. Pure.
import { isRecord } from '../../core/foreign-json.ts';
import type { AvalancheSource, TourDayAnswer, TourDayRecord } from './tour-day.ts';

/** A tour's values in the order of the ranking's columns. */
export type RankingRow = readonly unknown[];

/** A tour by its lasting id, named as in the network's own file of a day. What nobody knows is null or absent. */
export interface GraphDayEntry {
  /** "listed", or why the ranking leaves it out; absent in the network's own file, which has listed tours only. */
  readonly st?: string | null;
  readonly score?: number | null;
  readonly avy_level?: number | null;
  readonly avy_core_m?: number | null;
  readonly avy_src?: string | null;
  readonly avy_text?: string | null;
  /** New snow of one, three and five days. */
  readonly new_cm?: number | null;
  readonly new3_cm?: number | null;
  readonly new5_cm?: number | null;
  readonly loss5_cm?: number | null;
  /** The mean along the tour. */
  readonly depth_cm?: number | null;
  readonly base?: unknown;
  /** How far the skis are carried from the start. */
  readonly carry_m?: number | null;
  /** Snow along the descent against the regional average. */
  readonly vs_region_cm?: number | null;
  readonly way_down?: unknown;
  /** The ranking's own sentence. */
  readonly way_down_why?: string | null;
}

/** Columns of the newest ranking that the network's own file calls otherwise. */
const NAMES: Readonly<Record<string, keyof GraphDayEntry>> = {
  avy_lvl: 'avy_level',
  new1_cm: 'new_cm',
};

/** A tour among the best of its tile in the oldest ranking. */
export interface TileDayEntry {
  readonly r: string;
  readonly id: number;
  readonly score?: number;
  readonly sn?: {
    readonly new1_cm?: number;
    readonly new3_cm?: number;
    readonly loss3_cm?: number;
    readonly dmean_cm?: number;
    readonly ge30?: unknown;
  };
  readonly av?: {
    readonly l?: number;
    readonly cm?: number;
    readonly s?: string;
    readonly x?: string;
  };
  readonly sm?: unknown;
  readonly t?: { readonly sun?: number };
  readonly wx?: unknown;
  readonly sg?: unknown;
}

const UNLISTED = { listed: false, score: 0, src: 'none' } as const;

/** The ranking's word for a tour on the day's list. */
const LISTED = 'listed';
export const ABSENT: TourDayRecord = { ...UNLISTED, why: '', absent: true };
/** Of a tour that no ranking has judged: nothing speaks against it, or for it. */
export const UNRANKED: TourDayRecord = { ...UNLISTED, listed: true, unscored: true, why: '' };
/** For rankings that tell of listed tours only. */
export const NOT_LISTED: TourDayRecord = { ...UNLISTED, why: "not on today's list" };

const sourceOf = (word: unknown): AvalancheSource =>
  word === 'bulletin' || word === 'estimate' ? word : 'none';

const finite = (value: unknown): number | null =>
  Number.isFinite(value) ? (value as number) : null;

/** Rankings write 0 or less where they know none, which would pass for less than the lowest. */
const dangerLevel = (value: number | null | undefined): number | null =>
  value && value > 0 ? value : null;

/** What is known of one tour, value by value: objects for the rows of a whole day would take longer than all else. */
type Told = <Name extends keyof GraphDayEntry>(name: Name) => GraphDayEntry[Name];

/** Whatever levels its records have: nobody has compared the tours of that day with them. */
export const unchecked = (record: TourDayRecord): TourDayRecord => ({
  ...record,
  checkedBy: 'none',
});

function recordOf(told: Told): TourDayRecord {
  const state = told('st');
  const listed = state === undefined || state === LISTED;
  const score = finite(told('score'));
  return {
    score: (listed && score) || 0,
    unscored: listed && score === null,
    listed,
    why: listed ? '' : state || 'not listed',
    l: dangerLevel(told('avy_level')),
    cm: told('avy_core_m') ?? null,
    src: sourceOf(told('avy_src')),
    note: told('way_down_why') ?? told('avy_text') ?? '',
    new1: told('new_cm') ?? null,
    new3: told('new3_cm') ?? null,
    new5: told('new5_cm') ?? null,
    loss5: told('loss5_cm'),
    dmean: told('depth_cm') ?? null,
    base: told('base'),
    carry: finite(told('carry_m')),
    vs: finite(told('vs_region_cm')),
    wayDown: told('way_down') ?? null,
    graph: true,
  };
}

function rowReader(fields: readonly string[]): (row: RankingRow) => Told {
  const columns = new Map(fields.map((name, i) => [NAMES[name] ?? name, i]));
  return (row) => (name) => {
    const column = columns.get(name);
    return (column === undefined ? null : (row[column] ?? null)) as never;
  };
}

export const dayFromV3Row = (
  fields: readonly string[] | null | undefined,
  row: RankingRow | null | undefined,
): TourDayRecord => (fields && row ? recordOf(rowReader(fields)(row)) : ABSENT);

/** `fileLoaded` tells whether the day's file has come. */
export function dayFromGraph(
  entry: GraphDayEntry | null | undefined,
  fileLoaded = true,
): TourDayAnswer {
  if (!fileLoaded) return undefined;
  return entry ? recordOf((name) => entry[name]) : ABSENT;
}

/** A day of the network's tours, by their lasting ids. */
export interface DayTable {
  /** Undefined for a tour that the day doesn't know. */
  get(id: string): TourDayRecord | undefined;
  has(id: string): boolean;
}

/** The newest ranking, which has every tour; null for what is none. */
function parseV3Day(file: unknown): ((id: string) => Told | null) | null {
  const { fields, tours } = isRecord(file) ? file : {};
  if (!Array.isArray(fields) || !isRecord(tours)) return null;
  const read = rowReader(fields);
  return (id) => {
    const row = Object.hasOwn(tours, id) ? tours[id] : null;
    return Array.isArray(row) ? read(row) : null;
  };
}

/** Of the newest ranking, and over it the network's own file of the day. Null when neither holds a table. */
export function dayTable(ranking: unknown, graphDay: unknown, isChecked = true): DayTable | null {
  const ranked = parseV3Day(ranking);
  const own = isRecord(graphDay) ? graphDay : null;
  if (!ranked && !own) return null;
  /** Each is made once: every change of a filter asks for all of them. */
  const records = new Map<string, TourDayRecord | undefined>();

  function read(id: string): TourDayRecord | undefined {
    const row = ranked?.(id);
    const entry: GraphDayEntry | null =
      own && Object.hasOwn(own, id) && isRecord(own[id]) ? own[id] : null;
    if (!entry && !row) return undefined;
    const record = recordOf((name) => entry?.[name] ?? row?.(name));
    return isChecked ? record : unchecked(record);
  }

  function get(id: string): TourDayRecord | undefined {
    let record = records.get(id);
    if (!record && !records.has(id)) {
      record = read(id);
      records.set(id, record);
    }
    return record;
  }
  return { get, has: (id) => get(id) !== undefined };
}

/** A row of a whole day in the oldest ranking. `why` and `src` are the words that its codes stand for. */
export function dayFromRow(
  fields: readonly string[],
  why: readonly string[],
  src: readonly string[],
  row: RankingRow,
): TourDayRecord {
  const at = <Value>(name: string) => row[fields.indexOf(name)] as Value | undefined;
  const code = at<number>('st');
  const sunPercent = at<number>('sun');
  return {
    score: finite(at('score')) ?? 0,
    listed: code === 0,
    why: code ? (why[code] ?? 'not listed') : '',
    l: dangerLevel(at('l')),
    cm: at('cm'),
    src: sourceOf(src[at<number>('src') ?? -1]),
    new1: at('new1'),
    new3: at('new3'),
    loss3: at('loss3'),
    dmean: at('dmean'),
    ge30: at('ge30'),
    sm: at('sm') ?? null,
    sun: sunPercent !== undefined && sunPercent >= 0 ? sunPercent / 100 : null,
  };
}

export function dayFromTile({ sn = {}, av = {}, t, ...entry }: TileDayEntry): TourDayRecord {
  return {
    score: finite(entry.score) ?? 0,
    listed: true,
    why: '',
    l: dangerLevel(av.l),
    cm: av.cm,
    src: sourceOf(av.s),
    note: av.x ?? '',
    new1: sn.new1_cm,
    new3: sn.new3_cm,
    loss3: sn.loss3_cm,
    dmean: sn.dmean_cm,
    ge30: sn.ge30,
    sm: entry.sm ?? null,
    sun: t?.sun ?? null,
    t: t ?? null,
    wx: entry.wx ?? null,
    sg: entry.sg,
  };
}
