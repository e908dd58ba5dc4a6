// How old a saved copy is, as people read it.
import { t } from '../language/i18n.ts';
import { fmtDate, innsbruckToday } from './dates.ts';
import { siteMs } from './site-clock.ts';
import { advanceDay, hhmm, viennaDay, viennaMinutes } from './vienna-clock.ts';

/** In Vienna's time; empty for a copy of unknown age. Both times are the device's. */
export function savedText(deviceMs: number | undefined, nowMs = Date.now()): string {
  if (!deviceMs) return '';
  const ms = siteMs(deviceMs, nowMs);
  return `${dayWord(viennaDay(ms), innsbruckToday(nowMs))} ${hhmm(viennaMinutes(ms))}`;
}

function dayWord(day: string, today: string): string {
  if (day === today) return t('today');
  if (day === advanceDay(today, -1)) return t('yesterday');
  return fmtDate(day, { day: 'numeric', month: 'short' });
}
