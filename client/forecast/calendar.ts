// The forecast calendar: one row for each day from 1 October of the season to three days after
// today, published or not, and the words that name a row.

import { addDays, fmtDate, innsbruckToday, leadLabel, runInfo } from '../core/days/dates.ts';
import { daysBetween, isDay } from '../core/days/vienna-clock.ts';
import { number, t } from '../core/language/i18n.ts';
import type { DayRow, ForecastManifest, ProductEntry, ProductIndex } from './records.ts';

/** Days ahead of today that are always listed. */
const AHEAD_DAYS = 3;
/** The manifest may come from an address in a link, so its dates are not let grow the list at will. */
const FARTHEST_DAYS = 366;
/** Days before a date that must be corrected too: as long as the longest window of a change. */
const INGEST_BACK = 5;

const later = (a: string, b: string) => (a > b ? a : b);

/** 1 October that opens the season of the day. */
function seasonStart(iso: string): string {
  const year = Number(iso.slice(0, 4));
  return `${Number(iso.slice(5, 7)) >= 10 ? year : year - 1}-10-01`;
}

export function buildRows(current: ForecastManifest, todayIso = innsbruckToday()): DayRow[] {
  const today = isDay(current.today) ? later(todayIso, current.today) : todayIso;
  const farthest = addDays(today, FARTHEST_DAYS);
  const published = new Map(Object.entries(current.dates ?? {}).filter(([date]) => isDay(date)));
  let last = addDays(today, AHEAD_DAYS);
  for (const date of published.keys()) if (date <= farthest) last = later(last, date);

  const rows: DayRow[] = [];
  for (let date = seasonStart(today); date <= last; date = addDays(date, 1)) {
    const entry = published.get(date);
    const fine = entry?.dezorozer_30m;
    const coarse = entry?.coarse_120m;
    rows.push({
      date,
      entry,
      fine,
      coarse,
      stations: entry?.stations,
      overview: entry?.overview,
      any: Boolean(fine || coarse),
      rel: daysBetween(today, date),
      today,
      isExample: current.fixture === true,
    });
  }
  return rows;
}

/**
 * Lays the station-corrected 30 m tree at `root` over the rows. A day uses it only when the days
 * before it are corrected too, so that both days of a change come from one tree.
 */
export function overlayFine(
  rows: readonly DayRow[],
  stCurrent: ForecastManifest,
  root: string,
): DayRow[] {
  const production = new Map(rows.map((row) => [row.date, row.fine]));
  const corrected = (date: string): ProductEntry | undefined => {
    const entry = stCurrent.dates?.[date]?.dezorozer_30m;
    const own = production.get(date);
    return entry && (!own || own.run === entry.run) ? entry : undefined;
  };
  return rows.map((row) => {
    const entry = corrected(row.date);
    const fineSt = entry && { ...entry, root, ...(row.fine && { fallback: row.fine }) };
    let inTree = fineSt !== undefined;
    for (let back = 1; inTree && back <= INGEST_BACK; back++) {
      inTree = corrected(addDays(row.date, -back)) !== undefined;
    }
    const fine = inTree ? fineSt : row.fine;
    return { ...row, fineProd: row.fine, fineSt, fine, any: Boolean(fine || row.coarse) };
  });
}

/** One index of a corrected day: cells that the tree lacks keep production's field. */
export function mergeIngestIndex(
  st: ProductIndex,
  prod: ProductIndex | null | undefined,
  root: string,
  prodRoot: string,
): ProductIndex {
  const corrected = new Set(st.cells);
  if (!prod) return { ...st, root, cellSet: corrected, corrected };
  const missing = prod.cells.filter((cell) => !corrected.has(cell));
  const cells = [...st.cells, ...missing].sort();
  return {
    ...st,
    root,
    cells,
    n_cells: cells.length,
    cellSet: new Set(cells),
    cellRoot: new Map(missing.map((cell) => [cell, prodRoot])),
    corrected,
    standsIn: st.standsIn || prod.standsIn,
    bytes: { ...prod.bytes, ...st.bytes },
    ...((st.stats || prod.stats) && { stats: { ...prod.stats, ...st.stats } }),
  };
}

/** The base row of a change, reading the same tree as the day itself. */
export function pairRow(base: DayRow | undefined, day: DayRow | undefined): DayRow | undefined {
  if (!base || !day || !('fineProd' in base)) return base;
  const fine = day.fine?.root ? base.fineSt : base.fineProd;
  return fine === base.fine ? base : { ...base, fine, any: Boolean(fine || base.coarse) };
}

/** The row to open: the wanted day, else today, else the latest day before it with something. */
export function pickDayIndex(
  rows: readonly DayRow[],
  todayIso = innsbruckToday(),
  want?: string | null,
): number {
  const wanted = want ? rows.findIndex((row) => row.date === want) : -1;
  if (wanted >= 0) return wanted;
  const latest = rows.findLastIndex((row) => row.date <= todayIso && row.any);
  if (latest >= 0) return latest;
  const first = rows.findIndex((row) => row.any);
  return first >= 0
    ? first
    : Math.max(
        0,
        rows.findIndex((row) => row.date === todayIso),
      );
}

export function relLabel(rel: number): string {
  switch (rel) {
    case 0:
      return t('Today');
    case 1:
      return t('Tomorrow');
    case 2:
      return t('Overmorrow');
    case -1:
      return t('Yesterday');
  }
  const n = number(Math.abs(rel));
  return rel > 0 ? t('in {n} days', { n }) : t('{n} days ago', { n });
}

export const dayLabel = ({ rel, isExample }: Pick<DayRow, 'rel' | 'isExample'>) =>
  isExample ? t('Example, last winter') : relLabel(rel);

/** Beside numbers of the day's snow. */
export const snowDate = ({ date, isExample }: Pick<DayRow, 'date' | 'isExample'>) =>
  isExample ? t('Example, last winter') : fmtDate(date);

export function groupOf({
  rel,
  isExample,
}: Pick<DayRow, 'rel' | 'isExample'>): 'example' | 'forecast' | 'today' | 'archive' {
  if (isExample) return 'example';
  if (rel === 0) return 'today';
  return rel > 0 ? 'forecast' : 'archive';
}

export const rowTitle = (row: DayRow) => `${dayLabel(row)} · ${fmtDate(row.date)}`;

export function runWords(entry: ProductEntry): string {
  const { label, utc } = runInfo(entry.run);
  return utc ? `${label} (${utc})` : label;
}

export function runSentence(entry: ProductEntry | null | undefined): string {
  return entry ? `${runWords(entry)} · ${leadLabel(entry.lead_h)}` : t('not published');
}

/** A day's depth is that of its end. */
export const bySentence = ({ date, isExample }: Pick<DayRow, 'date' | 'isExample'>) =>
  isExample ? t('last winter') : t('by {day} night', { day: fmtDate(date, { weekday: 'long' }) });

/** Whether a day is published, and its files are there as far as anybody knows. */
export const hasForecast = (
  row: DayRow | null | undefined,
  { badDays }: { readonly badDays: ReadonlySet<string> },
): row is DayRow => row?.any === true && !badDays.has(row.date);

/** Of a day that has none. */
export function gapSentence({ rel }: Pick<DayRow, 'rel'>): string {
  if (rel < 0) return t('No forecast for this day');
  const soon = ["Today's forecast is being prepared", "Tomorrow's forecast is being prepared"];
  return t(soon[rel] ?? "This day's forecast is being prepared");
}

/** `isUnheard`: nobody can say whether it is published. */
export function rowSubtitle(row: DayRow, isUnheard = false): string {
  const entry = row.fine ?? row.coarse;
  const day = fmtDate(row.date, { weekday: 'long', day: 'numeric', month: 'long' });
  if (isUnheard) return `${day} · ${t('no connection')}`;
  if (!entry) return `${day} · ${row.rel < 0 ? t('nothing published') : t('being prepared')}`;
  if (row.rel < 0) return day;
  const words = [day, runWords(entry)];
  if (entry.lead_h > 0) words.push(leadLabel(entry.lead_h));
  return words.join(' · ');
}
