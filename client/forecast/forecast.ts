// The published snow: its days, which cells they have, and the snow of each, read once for all who ask.
import { pairRow } from './calendar.ts';
import { createFields, type FieldReads } from './fields.ts';
import { createIndexes, type IndexReads } from './indexes.ts';
import type { DayRow } from './records.ts';
import type { ForecastState } from './state.ts';

export type Forecast = ReturnType<typeof createForecast>;

export function createForecast(
  S: ForecastState & { readonly since: number },
  reads: IndexReads & FieldReads,
) {
  return {
    /** The shown day; null before the first. */
    row: (): DayRow | null => S.rows[S.dateIdx] ?? null,

    /** The day that a change is counted from: exactly so many days before, published or not. */
    prevRowOf: (index = S.dateIdx, days = S.since): DayRow | null =>
      pairRow(S.rows[index - days], S.rows[index]) ?? null,

    /** By its place in the calendar. What is still being read for the old one is dropped. */
    showRow(index: number): void {
      S.dateIdx = index;
      S.dateGen++;
    },

    /** Whether the server lacks the files of a day that is listed. Answers whether that is news. */
    noteFiles(date: string, areMissing: boolean): boolean {
      if (S.badDays.has(date) === areMissing) return false;
      if (areMissing) S.badDays.add(date);
      else S.badDays.delete(date);
      return true;
    },

    ...createIndexes(S, reads),
    ...createFields(S, reads),
  };
}
