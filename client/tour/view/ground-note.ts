// Warns where the ground under a route is known in part only.
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { isGroundKnown } from '../../route/stats/tour-time.ts';

/** Null where it is known. */
export function groundNote(share: number): HTMLElement | null {
  if (isGroundKnown(share)) return null;
  const text = t(
    'The ground is known along {p} % of this route only. Climb and time are missing here, and on the rest also slopes and danger.',
    { p: Math.floor(100 * share) },
  );
  return h('p', 'warnbox', text);
}
