// What is told of a route that is known in part only.
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { fmtDeg } from '../../core/language/measures.ts';
import { isGroundKnown } from '../../route/stats/tour-time.ts';

export const HAZARDS_UNREAD = 'Not all hazards on this tour could be read.';
const GAPS = 'Stretches of this tour are missing, on the map and in its climb, time and danger.';

/** Of the steepest ground that is known. */
export function steepestText(deg: number, isGroundUnread = false): string {
  const risk = fmtDeg(deg);
  return isGroundUnread && Number.isFinite(deg) ? t('at least {risk}', { risk }) : risk;
}

/** Null where it is known. */
export function groundNote(share: number): HTMLElement | null {
  if (isGroundKnown(share)) return null;
  const text = t(
    'The ground is known along {p} % of this route only. Climb and time are missing here, and on the rest also slopes and danger.',
    { p: Math.floor(100 * share) },
  );
  return h('p', 'warnbox', text);
}

/** Null where none of it is missing. */
export const gapsNote = (hasGaps = false): HTMLElement | null =>
  hasGaps ? h('p', 'warnbox', t(GAPS)) : null;
