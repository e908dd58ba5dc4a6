// What the date pill says of a day. Pure.

import { relLabel, runWords } from '../../core/days/calendar.ts';
import { fmtDate, leadLabel } from '../../core/days/dates.ts';
import type { DayRow } from '../../core/forecast-data.ts';
import { t } from '../../core/language/i18n.ts';

export interface PillWords {
  readonly day: string;
  readonly date: string;
  readonly status: string;
  readonly isWarning: boolean;
}

function statusOf({ rel, fine, coarse }: DayRow): string {
  const entry = fine ?? coarse;
  if (!entry) return t(rel < 0 ? 'nothing published for this day' : 'forecast being prepared');
  if (rel < 0) return t('archive');
  const run = runWords(entry);
  return entry.lead_h > 0 ? `${run} · ${leadLabel(entry.lead_h)}` : run;
}

export const pillWords = (row: DayRow): PillWords => ({
  day: relLabel(row.rel),
  date: fmtDate(row.date),
  status: statusOf(row),
  isWarning: !row.any,
});
