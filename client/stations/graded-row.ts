// Which day's measurements stand for a day: they are published the morning after.
import type { DayRow } from '../forecast/records.ts';

/** The day itself, else the nearest earlier one, else the nearest later one, up to `maxBack` days off. */
export function gradedStationRow(
  rows: readonly DayRow[],
  index: number,
  maxBack = 10,
): DayRow | null {
  if (!rows[index]) return null;
  const steps = Array.from({ length: maxBack }, (_, i) => i + 1);
  const order = [0, ...steps.map((step) => -step), ...steps];
  return order.map((step) => rows[index + step]).find((row) => row?.stations) ?? null;
}
