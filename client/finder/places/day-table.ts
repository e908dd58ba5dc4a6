// What the forecast says of all tours of a region on one day: the newest ranking's table, and over it the network's
// own file of the day. Pure.
import { isRecord } from '../../core/foreign-json.ts';
import type { GraphDayEntry } from '../core/day-records.ts';

/** With what the ranking adds. */
export interface RankedDayEntry extends GraphDayEntry {
  readonly listed?: boolean;
  /** Why it isn't listed. */
  readonly why?: string | null;
}

/** By the tour's id in the network. */
type Entries = ReadonlyMap<string, RankedDayEntry>;

export type DayTable = Pick<Entries, 'get' | 'has'>;

const finite = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) ? value : null;

const COLUMNS = [
  ...['st', 'score', 'new1_cm', 'new3_cm', 'new5_cm', 'depth_cm'],
  ...['carry_m', 'vs_region_cm', 'avy_lvl', 'avy_src'],
];

/** Null for what is no ranking. */
export function parseV3Day(file: unknown): Entries | null {
  const { fields, tours } = isRecord(file) ? file : {};
  if (!Array.isArray(fields) || !isRecord(tours)) return null;
  const table = new Map<string, RankedDayEntry>();
  const [st, score, new1, new3, new5, depth, carry, region, level, source] = COLUMNS.map((name) =>
    fields.indexOf(name),
  );
  for (const [id, row] of Object.entries(tours)) {
    if (!Array.isArray(row)) continue;
    const state: unknown = row[st];
    const listed = state === 'listed';
    table.set(id, {
      listed,
      score: listed ? finite(row[score]) : null,
      why: listed || typeof state !== 'string' ? null : state,
      new_cm: finite(row[new1]),
      new3_cm: finite(row[new3]),
      new5_cm: finite(row[new5]),
      depth_cm: finite(row[depth]),
      carry_m: finite(row[carry]),
      vs_region_cm: finite(row[region]),
      avy_level: finite(row[level]),
      avy_src: String(row[source] ?? 'none'),
    });
  }
  return table;
}

/** Null when neither file holds a table. */
export function dayTable(ranking: unknown, graphDay: unknown): Entries | null {
  const ranked = parseV3Day(ranking);
  if (!isRecord(graphDay)) return ranked;
  const table = new Map(ranked);
  for (const [id, entry] of Object.entries(graphDay)) {
    if (isRecord(entry)) table.set(id, Object.assign(table.get(id) ?? {}, entry));
  }
  return table;
}

/** No tour is told safer than its own line is, where that is known. `has` goes on telling what the day knows. */
export const withLevels = (
  table: DayTable,
  levelAlong: (tourId: string) => number | undefined,
): DayTable => ({
  has: (id) => table.has(id),
  get(id) {
    const entry = table.get(id);
    const level = levelAlong(id) ?? 0;
    return level > (entry?.avy_level ?? 0) ? { ...entry, avy_level: level } : entry;
  },
});

/** Of a row of tours, what the best one of them has; null when the day knows none. */
export function bestEntry(
  tours: readonly { readonly id: string }[],
  day: DayTable | null,
): RankedDayEntry | null {
  let best: RankedDayEntry | null = null;
  for (const { id } of tours) {
    const entry = day?.get(id);
    if (entry && (!best || scoreOf(entry) > scoreOf(best))) best = entry;
  }
  return best;
}

/** Those without a score come last. */
export const scoreOf = (entry: RankedDayEntry | null): number =>
  finite(entry?.score) ?? Number.NEGATIVE_INFINITY;
