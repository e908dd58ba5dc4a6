// What the date pill says of a day. Pure.

import { fmtDate, leadLabel } from '../../core/days/dates.ts';
import { t } from '../../core/language/i18n.ts';
import { dayLabel, runWords } from '../../forecast/calendar.ts';
import type { DayRow } from '../../forecast/records.ts';

export interface PillWords {
  readonly day: string;
  /** Beside the day's name; "" where it stands below. */
  readonly date: string;
  readonly status: string;
  readonly isWarning: boolean;
}

/** What the calendar does not know of a day: whether there is one, or that its files are missing. */
export type DayGap = 'unheard' | 'missing' | null;

function statusOf({ rel, fine, coarse }: DayRow, gap: DayGap): string {
  const entry = gap === 'missing' ? undefined : (fine ?? coarse);
  if (gap === 'unheard') return t('no connection');
  if (!entry) return t(rel < 0 ? 'nothing published for this day' : 'forecast being prepared');
  if (rel < 0) return t('archive');
  const run = runWords(entry);
  return entry.lead_h > 0 ? `${run} · ${leadLabel(entry.lead_h)}` : run;
}

export function pillWords(row: DayRow, gap: DayGap = null): PillWords {
  const [day, date] = [dayLabel(row), fmtDate(row.date)];
  if (row.isExample) return { day, date: '', status: date, isWarning: true };
  return { day, date, status: statusOf(row, gap), isWarning: !row.any || gap !== null };
}
