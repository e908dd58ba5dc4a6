// Warns where the ground under a route is known in part only.
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';

/** Of the route must lie on known ground before its numbers stand for the whole. */
const NEARLY_ALL = 0.98;
export const isGroundKnown = (share: number): boolean => share >= NEARLY_ALL;

/** Null where it is known. */
export function groundNote(share: number): HTMLElement | null {
  if (isGroundKnown(share)) return null;
  const text = t(
    'The ground is known along {p} % of this route only. Climb, slopes and danger on the rest are missing here.',
    { p: Math.floor(100 * share) },
  );
  return h('p', 'warnbox', text);
}
