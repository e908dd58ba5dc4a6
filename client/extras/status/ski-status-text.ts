// What is said of a lift or run whose resort tells whether it is open. Pure.
import { fmtDate, innsbruckToday } from '../../core/days/dates.ts';
import { siteMs } from '../../core/days/site-clock.ts';
import { hhmm, viennaDay, viennaMinutes } from '../../core/days/vienna-clock.ts';
import { t } from '../../core/language/i18n.ts';
import { isWebAddress } from '../../core/source-links.ts';
import type { SourceCredit } from '../tour-sources.ts';
import type { LiveStatus } from './live-status.ts';
import { readStamp } from './status-document.ts';

/** Vienna's time of day, with the date unless it is today's there, which the map shows. */
function whenText(day: string, minutes: number, nowMs: number, shownDay: string | null): string {
  const time = hhmm(minutes);
  const today = innsbruckToday(nowMs);
  return day === today && (shownDay ?? today) === today
    ? time
    : `${fmtDate(day, { day: 'numeric', month: 'short' })} ${time}`;
}

/** Empty for a text that bears no time. */
export function updatedText(updated: string, nowMs: number, shownDay: string | null): string {
  const stamp = readStamp(updated);
  return stamp ? whenText(stamp.day, stamp.minutes, nowMs, shownDay) : '';
}

/** The same of a moment by the device's clock, as `nowMs` is; milliseconds since 1970. */
export function momentText(deviceMs: number, nowMs: number, shownDay: string | null): string {
  const ms = siteMs(deviceMs, nowMs);
  return whenText(viennaDay(ms), viennaMinutes(ms), nowMs, shownDay);
}

function stateWords({ open, stale }: LiveStatus): string {
  if (stale) return t('unknown (feed out of date)');
  if (open === null) return t('unknown');
  return t(open ? 'open' : 'closed');
}

/** For the card: the state with its age, and whose word it is. */
export function statusCard(
  status: LiveStatus,
  nowMs: number,
  shownDay: string | null,
): { readonly row: readonly [label: string, value: string]; readonly credit: SourceCredit } {
  const { name, url, updated, savedAt, fail } = status;
  const when = updatedText(updated, nowMs, shownDay);
  const parts = [stateWords(status), when ? t('updated {when}', { when }) : t('of unknown age')];
  if (savedAt) {
    const saved = t('last known, saved {when}', { when: momentText(savedAt, nowMs, shownDay) });
    parts.push(fail ? `${saved} (${t(fail)})` : saved);
  }
  return {
    row: [t('status'), parts.join(' · ')],
    credit: {
      text: when
        ? t('Status: {name}, updated {when}', { name, when })
        : t('Status: {name}', { name }),
      href: isWebAddress(url) ? url : undefined,
    },
  };
}

/** For the bubble beside the pointer; empty where there is nothing to rely on. */
export function statusHover(status: LiveStatus | null): string {
  if (!status || status.stale || status.open === null) return '';
  if (status.savedAt) return t(status.open ? 'open when last seen' : 'closed when last seen');
  return t(status.open ? 'open' : 'closed');
}
