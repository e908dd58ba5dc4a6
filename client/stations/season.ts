// Reads a mast's season: one file a day, shared with all other masts.

import { fmtDate } from '../core/days/dates.ts';
import { t } from '../core/language/i18n.ts';
import { pause } from '../core/net/until-answered.ts';
import type { Clock } from '../core/runtime.ts';
import { runSentence } from '../forecast/calendar.ts';
import type { DayRow, ProductEntry } from '../forecast/records.ts';
import type { StationFile } from '../map/ports/stations.ts';
import { measured, type StationDay } from './card/season-day.ts';

/** Files that are read at a time: a season in spring has two hundred. */
const AT_A_TIME = 8;
/** Until those that did not load are asked for again. */
const AGAIN_MS = 60_000;

/** By date: each manifest makes new rows. */
export type SeasonFiles = Map<string, StationFile>;

export const fileRows = (rows: readonly DayRow[]) => rows.filter(({ stations }) => stations);

export const seasonOf = (rows: readonly DayRow[], files: SeasonFiles, id: string): StationDay[] =>
  rows.map((row) => ({
    date: row.date,
    rel: row.rel,
    any: row.any,
    forecast: row.rel > 0,
    isUnread: Boolean(row.stations) && !files.has(row.date),
    ...measured(files.get(row.date)?.stations.find((station) => station.id === id)),
  }));

/**
 * Files that do not load are left out until they do. The days around `shown` come first: they are in view. `grown` is
 * told after each handful, and stops the reading by answering false.
 */
export async function readSeason(
  rows: readonly DayRow[],
  shown: string,
  read: (row: DayRow) => Promise<StationFile | null>,
  grown: (files: SeasonFiles, isWhole: boolean) => boolean,
  clock: Pick<Clock, 'after'>,
): Promise<void> {
  const files: SeasonFiles = new Map();
  const away = ({ date }: DayRow) => Math.abs(Date.parse(date) - Date.parse(shown));
  const waiting = fileRows(rows).toSorted((a, b) => away(a) - away(b));
  const lost: DayRow[] = [];
  /** Stays so while the lost ones are read again: a card that has its numbers keeps them. */
  let isWhole = false;
  do {
    await Promise.all(
      waiting.splice(0, AT_A_TIME).map(async (row) => {
        try {
          const file = await read(row);
          if (file) files.set(row.date, file);
        } catch (error) {
          // One that was never published will hardly come now.
          if ((error as { status?: number }).status !== 404) lost.push(row);
        }
      }),
    );
    isWhole ||= !waiting.length;
    if (!grown(files, isWhole)) return;
    if (!waiting.length && lost.length) {
      await pause(clock, AGAIN_MS);
      waiting.push(...lost.splice(0));
    }
  } while (waiting.length);
}

export interface NoteFacts {
  readonly loaded: number;
  readonly all: number;
  /** The graded forecast. */
  readonly run: ProductEntry | undefined;
  /** The day on the map, when another day's measurements stand for it, and that day. */
  readonly fallback: { readonly map: string; readonly date: string } | null;
}

export function seasonNote({ loaded, all, run, fallback }: NoteFacts): string {
  if (!all) return t('No station files for this season yet.');
  const read = t(
    loaded < all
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
