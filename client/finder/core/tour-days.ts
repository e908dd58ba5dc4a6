// Reads what the forecast says of the network's tours, by day. Lists, the search, pages and suggestions all ask here.
import { rankOf } from '../../bulletins/danger/level-here.ts';
import { asText, isRecord } from '../../core/foreign-json.ts';
import { addressOf } from '../../core/published.ts';
import type { HighestLevel } from '../../tour/danger/tour-danger.ts';
import { checkOf } from './day-check.ts';
import type { DayFiles } from './day-files.ts';
import { ABSENT, type DayTable, dayTable, UNRANKED } from './day-records.ts';
import {
  alongLine,
  type DangerNow,
  type TourDayRecord,
  UNKNOWN_DANGER,
  withDanger,
} from './tour-day.ts';

/** `folder` names a region's network; `date` is YYYY-MM-DD. */
export interface TourDays {
  /** Null without a date, for a day that no file knows, and while the ranking may be there but is not read. */
  loadDay(folder: string, date: string | null): Promise<DayTable | null>;
  /** What is there by now. */
  dayNow(folder: string, date: string | null): DayTable | null;
  /** As `dayNow`. `onDay` hears once of a table that was still to come. */
  requireDay(folder: string, date: string | null, onDay: () => void): DayTable | null;
  /** What rows tell: of a tour that no ranking has, the danger alone. Null without a date. */
  dayRecord(folder: string, date: string | null, tourId: string): TourDayRecord | null;
  /** Against which avalanche danger the ranking has checked the tours. */
  loadDayIndex(date: string): Promise<DayIndex | null>;
  dayIndex(date: string): DayIndex | null;
  /** Whether a file of the day, or a newer one, may be there, but could not be read. */
  hasDayFailed(folder: string, date: string | null): boolean;
  /** Somebody has opened a tour: that danger level is the highest along its line on that day. */
  learnLevel(folder: string, date: string, tourId: string, highest: HighestLevel): void;
}

export interface DayIndex {
  readonly avalanche?: { readonly status?: string };
}

interface Day {
  readonly paths: readonly [ranking: string, own: string, index: string];
  /** What the table was made from. */
  from: readonly unknown[];
  table: DayTable | null;
  /** Along the tours that somebody has opened. */
  readonly learned: Map<string, LearnedLevel>;
}

interface LearnedLevel {
  readonly highest: HighestLevel;
  /** What the bulletins had at the tour's ends then. */
  readonly atEnds: HighestLevel;
}

/** Once the bulletins have lowered the danger, the tour is told as any that nobody has opened. */
function withLearned(now: DangerNow, learned?: LearnedLevel): DangerNow {
  if (!learned) return now;
  const isLowered = now.level > 0 && rankOf(now) < rankOf(learned.atEnds);
  return isLowered ? now : alongLine(now, learned.highest);
}

/** Tells the danger as it is by now. `has` goes on telling what the day knows. */
function withDangers(
  table: DayTable,
  dangerOf: (id: string) => DangerNow,
  /** What is told of a tour that the table lacks. */
  missing: TourDayRecord | undefined,
): DayTable {
  /** Each is made once, as in the table. */
  const told = new Map<string, readonly [DangerNow, TourDayRecord | undefined]>();
  return {
    has: table.has,
    get(id) {
      const now = dangerOf(id);
      const [last, known] = told.get(id) ?? [];
      if (last === now) return known;
      const record = withDanger(table.get(id) ?? missing, now);
      told.set(id, [now, record]);
      return record;
    },
  };
}

const rankingPath = (date: string) => addressOf('ranking', `${date}/all`);
const indexPath = (date: string) => addressOf('ranking', `${date}/index`);

export function createTourDays(
  files: Pick<DayFiles, 'load' | 'get' | 'hasFailed'>,
  /** Of a tour whose line nobody has read. */
  dangerNow: (folder: string, date: string, tourId: string) => DangerNow = () => UNKNOWN_DANGER,
): TourDays {
  const days = new Map<string, Day>();
  const awaited = new Set<Day>();

  function dayOf(folder: string, date: string): Day {
    const key = `${folder}|${date}`;
    let day = days.get(key);
    if (!day) {
      const own = addressOf('tourNetwork', folder, `day/${date}`);
      const paths = [rankingPath(date), own, indexPath(date)] as const;
      day = { paths, from: [], table: null, learned: new Map() };
      days.set(key, day);
    }
    return day;
  }

  const dangerOf = (folder: string, date: string, id: string): DangerNow =>
    withLearned(dangerNow(folder, date, id), dayOf(folder, date).learned.get(id));

  function dayNow(folder: string, date: string | null): DayTable | null {
    if (!folder || !date) return null;
    const day = dayOf(folder, date);
    const [ranking, own] = day.paths.map((path) => files.get(date, path));
    const isChecked = checkOf(dayIndex(date)) !== null;
    const from = [ranking, own, isChecked];
    if (from.some((each, i) => each !== day.from[i])) {
      // Alone, a network's own day has tours that the ranking takes off the list.
      const table = ranking === undefined ? null : dayTable(ranking, own, isChecked);
      const missing = own === undefined ? undefined : ABSENT;
      const dangers = (id: string) => dangerOf(folder, date, id);
      Object.assign(day, { from, table: table && withDangers(table, dangers, missing) });
    }
    return day.table;
  }

  async function loadDay(folder: string, date: string | null): Promise<DayTable | null> {
    if (!folder || !date) return null;
    await Promise.all(dayOf(folder, date).paths.map((path) => files.load(date, path)));
    return dayNow(folder, date);
  }

  function dayIndex(date: string): DayIndex | null {
    const file = files.get(date, indexPath(date));
    if (!isRecord(file)) return null;
    const { status, source } = isRecord(file.avalanche) ? file.avalanche : {};
    return { avalanche: { status: asText(status || source) } };
  }

  return {
    dayIndex,
    async loadDayIndex(date) {
      await files.load(date, indexPath(date));
      return dayIndex(date);
    },

    loadDay,
    dayNow,

    requireDay(folder, date, onDay) {
      const before = dayNow(folder, date);
      const day = folder && date ? dayOf(folder, date) : null;
      if (day && !awaited.has(day)) {
        awaited.add(day);
        void loadDay(folder, date).then((table) => {
          awaited.delete(day);
          if (table !== before) onDay();
        });
      }
      return before;
    },

    dayRecord(folder, date, tourId) {
      if (!date) return null;
      const record = dayNow(folder, date)?.get(tourId);
      return record ?? withDanger(UNRANKED, dangerOf(folder, date, tourId));
    },

    hasDayFailed: (folder, date) =>
      date !== null && dayOf(folder, date).paths.some((path) => files.hasFailed(date, path)),

    learnLevel(folder, date, tourId, highest) {
      const atEnds = dangerNow(folder, date, tourId);
      dayOf(folder, date).learned.set(tourId, { highest, atEnds });
    },
  };
}
