// Reads a mast's season: one file a day, shared with all other masts.

import { fmtDate } from '../core/days/dates.ts';
import { t } from '../core/language/i18n.ts';
import { pause } from '../core/net/until-answered.ts';
import type { Clock } from '../core/runtime.ts';
import { runSentence } from '../forecast/calendar.ts';
import type { DayRow, ProductEntry } from '../forecast/records.ts';
import type { StationFile } from '../map/ports/stations.ts';
import { measured, type StationDay } from './card/season-day.ts';

/** Files that are read at a time. */
const AT_A_TIME = 8;
/** Until one that did not load is asked for again. */
const AGAIN_MS = 60_000;

/** By date: each manifest makes new rows. */
export interface SeasonFiles {
  readonly files: Map<string, StationFile | null>;
  /** Dates of those that did not load. They stay until they do: a card that has its numbers keeps them. */
  readonly lost: Set<string>;
}

export interface SeasonReads extends SeasonFiles {
  /** The days that somebody looks at now, the most wanted first. */
  want(rows: readonly DayRow[]): void;
  /** What was read may have been corrected since: it stands until it has been read again. */
  renew(): void;
}

export const fileRows = (rows: readonly DayRow[]) => rows.filter(({ stations }) => stations);

export const seasonOf = (
  rows: readonly DayRow[],
  { files, lost }: SeasonFiles,
  id: string,
): StationDay[] =>
  rows.map(({ date, rel, any, stations }) => ({
    date,
    rel,
    any,
    forecast: rel > 0,
    missing: !stations || files.has(date) ? undefined : lost.has(date) ? 'lost' : 'unread',
    ...measured(files.get(date)?.stations.find((station) => station.id === id)),
  }));

/** `grown` is told after each handful. */
export function createSeasonReads(
  read: (row: DayRow) => Promise<StationFile | null>,
  grown: () => void,
  clock: Pick<Clock, 'after'>,
): SeasonReads {
  const files: SeasonReads['files'] = new Map();
  const lost: SeasonReads['lost'] = new Set();
  /** Dates of the files that need no other read. Another list with each renewal, which late answers are not put in. */
  let current = new Set<string>();
  /** Those lost ones that are not to be asked for now. */
  const resting = new Set<string>();
  let wanted: readonly DayRow[] = [];
  let isReading = false;

  async function readDay(row: DayRow): Promise<void> {
    const { date } = row;
    const asked = current;
    try {
      files.set(date, await read(row));
      asked.add(date);
      lost.delete(date);
    } catch (error) {
      if (!files.has(date)) lost.add(date);
      resting.add(date);
      // One that was never published will hardly come now.
      if ((error as { status?: number }).status === 404) return;
      void pause(clock, AGAIN_MS).then(() => {
        resting.delete(date);
        void readWanted();
      });
    }
  }

  async function readWanted(): Promise<void> {
    if (isReading) return;
    isReading = true;
    for (;;) {
      const due = wanted.filter(({ date }) => !current.has(date) && !resting.has(date));
      if (!due.length) break;
      await Promise.all(due.slice(0, AT_A_TIME).map(readDay));
      if (wanted.length) grown();
    }
    isReading = false;
  }

  return {
    files,
    lost,
    want(rows) {
      wanted = fileRows(rows);
      void readWanted();
    },
    renew() {
      current = new Set();
      resting.clear();
    },
  };
}

export interface NoteFacts {
  readonly loaded: number;
  readonly all: number;
  /** Of those that were asked for. */
  readonly lost: number;
  /** The graded forecast. */
  readonly run: ProductEntry | undefined;
  /** The day on the map, when another day's measurements stand for it, and that day. */
  readonly fallback: { readonly map: string; readonly date: string } | null;
}

export function seasonNote({ loaded, all, lost, run, fallback }: NoteFacts): string {
  if (!all) return t('No station files for this season yet.');
  const read = t(
    lost && loaded + lost >= all
      ? 'Read from {loaded} of {all} daily station files (the rest did not load); a day is graded the morning after, and blank days have no file.'
      : 'Read from {loaded} of {all} daily station files; a day is graded the morning after, and blank days have no file.',
    { loaded, all },
  );
  const note = `${read} ${t('The day on the map: {run}.', { run: runSentence(run) })}`;
  if (!fallback) return note;
  const { map, date } = fallback;
  const borrowed = t(
    'The map is on {map}, which has no station file yet, so the diamonds are {date}.',
    { map: fmtDate(map), date: fmtDate(date) },
  );
  return `${note} ${borrowed}`;
}
