// Whether a lift of the tour runs, as its resort tells. Pure.
import { t } from '../../core/language/i18n.ts';
import type { AreaStatus, LiveStatus } from '../../extras/status/live-status.ts';
import { momentText, updatedText } from '../../extras/status/ski-status-text.ts';

export interface LiftWords {
  /** Sentences. */
  readonly text: string;
  readonly tone: 'open' | 'closed' | 'unknown';
}

/**
 * The lift's own status goes first. Only where that is missing, stale or without an open flag do
 * the later lines look for a reason in the area's state.
 */
export function liftWords(
  status: LiveStatus | null,
  area: AreaStatus | null,
  nowMs: number,
  /** What the resort tells is today's, whichever day the map shows. */
  shownDay: string | null,
): LiftWords {
  const isTold = status && !status.stale && status.open !== null;
  if (isTold) {
    const { open, savedAt, fail, updated } = status;
    const state = t(open ? 'Open' : 'Closed');
    if (savedAt) {
      const when = momentText(savedAt, nowMs, shownDay);
      const text = fail
        ? t('{state} when last seen (saved {when}; now {fail}).', { state, when, fail: t(fail) })
        : t('{state} when last seen (saved {when}).', { state, when });
      // A saved 'open' may have changed since, so its tone is 'unknown'; a saved 'closed' keeps
      // its tone, and closedOn() still tells of it.
      return { text, tone: open ? 'unknown' : 'closed' };
    }
    const when = updatedText(updated, nowMs, shownDay);
    const text = when ? t('{state} (updated {when}).', { state, when }) : `${state}.`;
    return { text, tone: open ? 'open' : 'closed' };
  }
  const unknown = (why: string): LiftWords => ({
    text: t('Open or closed: not known ({why}).', { why }),
    tone: 'unknown',
  });
  // The order decides which reason is told: a stale feed goes before a loading area, and loading
  // before a failure.
  if (status?.stale) return unknown(t("the resort's feed is out of date"));
  if (area?.loading) return { text: t('Reading whether it is open…'), tone: 'unknown' };
  if (area?.fail) return unknown(t(area.fail));
  // Only an explicit false counts: with no area, or with `mapped` undefined, the sentence without
  // a reason follows.
  if (area?.mapped === false) return unknown(t('no live status for this ski area'));
  return { text: t('Open or closed: not known.'), tone: 'unknown' };
}
