// Whether nobody can say if a day has been published: the calendar is a saved one, and older than the day.
import { viennaDay } from '../../core/days/vienna-clock.ts';
import type { DayRow } from '../../forecast/records.ts';
import type { AppState } from '../../map/app-state.ts';

export function isUnheardOf(
  { any, date }: Pick<DayRow, 'any' | 'date'>,
  { offline, current }: Pick<AppState, 'offline' | 'current'>,
): boolean {
  if (any || !offline) return false;
  const madeMs = Date.parse(current?.generated ?? '');
  return Number.isNaN(madeMs) || date > viennaDay(madeMs);
}
