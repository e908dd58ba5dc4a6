// Reads a row of each published ranking into the one record of a tour's day. Pure.
import type { TourId } from './finder-tour.ts';
import type { AvalancheSource, TourDayAnswer, TourDayRecord } from './tour-day.ts';

/** Where the newest ranking of a day lies, under the site's root. */
export const rankingFolder = (date: string): string => `tour_rank_v3/${date}`;

/** A tour's values in the order of the ranking's columns. */
export type RankingRow = readonly unknown[];

/** The newest ranking: every tour, listed or not, by its lasting id. */
export interface RankingTable {
  readonly fields: readonly string[];
  readonly tours: Readonly<Record<string, RankingRow>>;
}

/** A tour in the network's own file of a day, which has listed tours only. What nobody knows is null or absent. */
export interface GraphDayEntry {
  readonly score?: number | null;
  readonly avy_level?: number | null;
  readonly avy_src?: string | null;
  readonly avy_text?: string;
  /** New snow of one, three and five days. */
  readonly new_cm?: number | null;
  readonly new3_cm?: number | null;
  readonly new5_cm?: number | null;
  /** The mean along the tour. */
  readonly depth_cm?: number | null;
  /** How far the skis are carried from the start. */
  readonly carry_m?: number | null;
  /** Snow along the descent against the regional average. */
  readonly vs_region_cm?: number | null;
  readonly way_down?: unknown;
}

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

const ABSENT: TourDayRecord = { ...UNLISTED, why: '', absent: true };
/** For rankings that tell of listed tours only. */
export const NOT_LISTED: TourDayRecord = { ...UNLISTED, why: "not on today's list" };

const sourceOf = (word: unknown): AvalancheSource =>
  word === 'bulletin' || word === 'estimate' ? word : 'none';

const finite = (value: unknown): number | null =>
  Number.isFinite(value) ? (value as number) : null;

export function dayFromV3Row(
  fields: readonly string[] | null | undefined,
  row: RankingRow | null | undefined,
): TourDayRecord {
  if (!fields || !row) return ABSENT;
  const at = <Value>(name: string) => (row[fields.indexOf(name)] ?? null) as Value | null;
  const state = at<string>('st');
  const listed = state === 'listed';
  return {
    score: (listed && finite(at('score'))) || 0,
    listed,
    why: listed ? '' : state || 'not listed',
    l: at('avy_lvl'),
    cm: at('avy_core_m'),
    src: sourceOf(at('avy_src')),
    note: at<string>('way_down_why') ?? '',
    new1: at('new1_cm'),
    new3: at('new3_cm'),
    new5: at('new5_cm'),
    loss5: at('loss5_cm'),
    dmean: at('depth_cm'),
    base: at('base'),
    carry: finite(at('carry_m')),
    vs: finite(at('vs_region_cm')),
    wayDown: at('way_down'),
    graph: true,
  };
}

/** Reads each row once: every change of a filter asks for all of them. */
export function readRanking({ fields, tours }: RankingTable): (tid: TourId) => TourDayRecord {
  const records = new Map<TourId, TourDayRecord>();
  return (tid) => {
    let record = records.get(tid);
    if (!record) {
      record = dayFromV3Row(fields, Object.hasOwn(tours, tid) ? tours[tid] : null);
      records.set(tid, record);
    }
    return record;
  };
}

/** `fileLoaded` tells whether the day's file has come. */
export function dayFromGraph(entry: GraphDayEntry | null | undefined): TourDayRecord;
export function dayFromGraph(
  entry: GraphDayEntry | null | undefined,
  fileLoaded: boolean,
): TourDayAnswer;
export function dayFromGraph(
  entry: GraphDayEntry | null | undefined,
  fileLoaded = true,
): TourDayAnswer {
  if (!fileLoaded) return undefined;
  if (!entry) return ABSENT;
  return {
    score: finite(entry.score) ?? 0,
    listed: true,
    why: '',
    l: entry.avy_level ?? null,
    cm: null,
    src: sourceOf(entry.avy_src),
    note: entry.avy_text ?? '',
    new1: entry.new_cm ?? null,
    new3: entry.new3_cm ?? null,
    new5: entry.new5_cm ?? null,
    dmean: entry.depth_cm ?? null,
    carry: finite(entry.carry_m),
    vs: finite(entry.vs_region_cm),
    wayDown: entry.way_down ?? null,
    graph: true,
  };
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
    l: at('l'),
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
    l: av.l,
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
