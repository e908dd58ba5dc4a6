// How old a saved copy is, as people read it.
import { t } from '../language/i18n.ts';
import { fmtDate } from './dates.ts';
import { advanceDay, hhmm, viennaDay, viennaMinutes } from './vienna-clock.ts';

/** In Vienna's time; empty for a copy of unknown age. */
export function savedText(ms: number | undefined, now: number = Date.now()): string {
  if (!ms) return '';
  const day = viennaDay(ms);
  return `${dayWord(day, viennaDay(now))} ${hhmm(viennaMinutes(ms))}`;
}

function dayWord(day: string, today: string): string {
  if (day === today) return t('today');
  if (day === advanceDay(today, -1)) return t('yesterday');
  return fmtDate(day, { day: 'numeric', month: 'short' });
}
